// What becomes of the records of slides while their presentation is edited, moved and deleted.
#include <gmock/gmock.h>

#include <filesystem>

#include "base/error/error_state.h"
#include "base/settings/prefs.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/fields/plug_in_fields.h"
#include "model/record/record_list.h"
#include "operations/operations_error.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "plugins/stores/slides/growing_deck.h"
#include "plugins/stores/slides/slide_list.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using testing::ElementsAre;
using testing::IsEmpty;

class SlideRecords : public CatalogingTest {
 protected:
  SlideRecords() {
    addPlugInFields(catalog());
    files_.write("tour.ppt", readDeflatedFile(SLIDE_FIXTURES "/tour.ppt.z"));
    age("tour.ppt", 0);
    for (const Report& each : run("tour.ppt")) ids_.push_back(each.recordID);
    EXPECT_EQ(ids_.size(), 4u);
    for (size_t i = 1; i < ids_.size(); ++i) {
      const auto slide = record(ids_[i]);
      queryInterface<IAssetInformation>(slide.get())->setString(kCaption, titleOf(ids_[i]));
      EXPECT_OK(slide->saveRecord());
    }
  }

  /// So that each change shows.
  void age(const std::string& name, int32_t minutes) const {
    EXPECT_TRUE(platform::setFileTimes(files_ / name, platform::Timestamp{1'000'000'000 + 60 * minutes}, {}));
  }

  CXString titleOf(int32_t id) const {
    const CXString all = text(record(id), slide_show_field_uid::kSlideText);
    return all.view().substr(0, all.view().find(u'\r'));
  }

  /// The captions of the slides' records beside what these have read.
  std::vector<std::string> captions() const {
    std::vector<std::string> found;
    for (size_t i = 1; i < ids_.size(); ++i) {
      found.push_back(text(record(ids_[i]), kCaption).toUtf8() + "=" + titleOf(ids_[i]).toUtf8());
    }
    return found;
  }

  std::vector<std::string> slidesIn(const std::string& name) const {
    std::vector<std::string> titles;
    const auto parser = cataloging::parserOf(env_, access(name));
    GUID type;
    for (CInterfacePtr<IAssetAccess> slide; parser && parser->Next(slide.out(), &type) == S_OK;) {
      CXString title;
      slide->GetName(&title);
      titles.push_back(title.toUtf8());
    }
    return titles;
  }

  CSelectionHelper on(std::vector<int32_t> ids, IAssetAccess* destination = nullptr) {
    chosen_ = std::move(ids);
    return {model_.session, env_,     catalog(),   collection_->peekIAssetTagCollection(),
            categories(),   &chosen_, destination, false};
  }

  /// Another program removes a slide, and numbers those that are left anew.
  void removeElsewhere(int32_t index) const {
    const std::string draft = files_ / "draft.ppt";
    ASSERT_TRUE(SlideOffice::shared().ask("remove", {files_ / "tour.ppt", index, index, draft}));
    std::filesystem::rename(draft, files_ / "tour.ppt");
    age("tour.ppt", 10);
  }

  size_t countOrphans() {
    CRecordList orphans;
    EXPECT_TRUE(CCataloger(env_, catalog(), categories())
                    .CatalogAsset(model_.session, record(ids_[0]), access("tour.ppt"), nullptr, true, &orphans,
                                  CCataloger::kNoCategory));
    int32_t catalogID = 0;
    orphans.getCatalogID(0, &catalogID);
    return static_cast<size_t>(orphans.countRecords(catalogID));
  }

  std::vector<int32_t> ids_;  ///< Of the presentation, and of "Rome", "Paris" and "Oslo".

 private:
  std::vector<int32_t> chosen_;
};

TEST_F(SlideRecords, StayWithTheirSlidesWhenAnotherProgramSaves) {
  removeElsewhere(1);
  EXPECT_EQ(countOrphans(), 1u);
  EXPECT_THAT(captions(), ElementsAre("Rome=Rome", "Paris=Paris", "Oslo=Oslo"));
  EXPECT_EQ(text(record(ids_[2]), kAssetName), u"Slide 1 of tour.ppt");
}

TEST_F(SlideRecords, KeepNoNotesThatSomebodyHasDeleted) {
  const auto notes = [&] { return text(record(ids_[0]), slide_show_field_uid::kNotesText).toUtf8(); };
  EXPECT_EQ(notes(), "Note Rome\rNote Paris\rNote Oslo");
  ASSERT_TRUE(SlideOffice::shared().ask("create", {10.0, 7.5, files_ / "tour.ppt"}));
  run("tour.ppt");
  EXPECT_EQ(notes(), "(none)");
}

/// Their records may be kept, and must not pass for those of new slides.
TEST_F(SlideRecords, StayAloneWhenTheirSlidesHaveGone) {
  std::filesystem::copy_file(files_ / "tour.ppt", files_ / "former.ppt");
  const auto slides = CPowerPoint(files_ / "former.ppt").ListSlides();
  ASSERT_TRUE(slides && slides->size() == 3);
  removeElsewhere(3);
  EXPECT_EQ(countOrphans(), 1u);
  removeElsewhere(2);
  EXPECT_EQ(run("tour.ppt").size(), 2u) << "as the whole folder would be";
  ASSERT_TRUE(CPowerPoint(files_ / "tour.ppt").CopySlide(slides->back().id, files_ / "former.ppt"));
  age("tour.ppt", 20);
  EXPECT_EQ(countOrphans(), 1u) << "the one that nobody has been asked about";
  EXPECT_THAT(captions(), ElementsAre("Rome=Rome", "Paris=Paris", "Oslo=Oslo"));
}

/// Each program has digests of its own for the pictures in a presentation.
void digestPicturesAnew(const std::string& path) {
  constexpr size_t kDigestOffset = 8;
  constexpr size_t kDigestSize = 16;
  std::string bytes = platform::readFile(path).value();
  int count = 0;
  for (size_t entry = bytes.find("\x07\xF0"); entry != bytes.npos; entry = bytes.find("\x07\xF0", entry + 1)) {
    const std::string_view length = std::string_view(bytes).substr(entry + 2, 4);
    if (length != std::string_view("\x24\0\0\0", 4)) continue;
    for (size_t i = 0; i < kDigestSize; ++i) bytes.at(entry + kDigestOffset + i) ^= '\x5A';
    ++count;
  }
  EXPECT_EQ(count, 4);
  EXPECT_TRUE(platform::replaceFile(path, bytes));
}

TEST_F(SlideRecords, KnowSlidesWithoutTextByTheirPictures) {
  const std::string deck = files_ / "photos.ppt";
  GrowingDeck photos(deck);
  ASSERT_TRUE(CPowerPoint(deck).CreatePresentation());
  // They begin alike, as screenshots of one program do.
  const auto bars = makePicture("-size 160x160 xc:white +noise Random", "png");
  const std::string same = files_.write("bars.png", std::string(bars.begin(), bars.end()));
  for (const std::string name : {"red.png", "blue.jpg", "white.jpg", "green.png"}) {
    const size_t dot = name.find('.');
    const std::string below = " -size 160x20 xc:" + name.substr(0, dot) + " -geometry +0+140 -composite";
    const auto picture = makePicture(same + below, name.substr(dot + 1));
    ASSERT_TRUE(
        photos.InsertPictureSlide({.picture = files_.write(name, std::string(picture.begin(), picture.end()))}));
  }
  ASSERT_TRUE(photos.save());
  digestPicturesAnew(deck);
  const auto before = listSlides(access("photos.ppt"));
  ASSERT_TRUE(before && before->size() == 4);
  const auto placesIn = [&](const char* name) {
    std::vector<int32_t> places;
    const auto present = listSlides(access(name));
    for (const ListedSlide& each : *before) {
      places.push_back(present ? findSlide(*present, each.slide, *before).value_or(CSlide()).index : -1);
    }
    return places;
  };
  const int32_t none = CSlide().index;
  ASSERT_TRUE(SlideOffice::shared().ask("remove", {deck, 1, 1, files_ / "two.ppt"}));
  EXPECT_THAT(placesIn("two.ppt"), ElementsAre(none, 1, 2, 3)) << "removed by another program";
  ASSERT_TRUE(CPowerPoint(deck).DeleteSlide(before->back().slide.id));
  EXPECT_THAT(placesIn("photos.ppt"), ElementsAre(1, 2, 3, none));
}

TEST_F(SlideRecords, StayWithAPresentationThatHasMoved) {
  std::filesystem::create_directory(files_ / "stick");
  std::filesystem::rename(files_ / "tour.ppt", files_ / "stick/talk.ppt");
  ASSERT_TRUE(
      CCataloger(env_, catalog(), categories()).UpdateAssetRef(record(ids_[0]), access("stick/talk.ppt"), false));
  for (const int32_t minutes : {0, 20}) {
    age("stick/talk.ppt", minutes);
    std::vector<int32_t> met;
    for (const Report& each : run("stick/talk.ppt")) met.push_back(each.recordID);
    EXPECT_EQ(met.size(), 4u);
    EXPECT_THAT(met, testing::Each(testing::AnyOf(0, testing::Le(ids_.back())))) << "no new ones";
  }
  EXPECT_EQ(text(record(ids_[1]), kAssetName), u"Slide 1 of talk.ppt");
  EXPECT_THAT(captions(), ElementsAre("Rome=Rome", "Paris=Paris", "Oslo=Oslo"));
}

TEST_F(SlideRecords, GoAlongWithTheirPresentation) {
  std::filesystem::create_directory(files_ / "to");
  ASSERT_TRUE(on({ids_[2], ids_[0], ids_[1], ids_[3]}, access("to")).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_EQ(slidesIn("to/tour.ppt").size(), 3u);
  EXPECT_THAT(platform::listFolder(files_ / "to").value(), ElementsAre("tour.ppt"));
  EXPECT_FALSE(std::filesystem::exists(files_ / "tour.ppt"));

  // Alone, a slide leaves it.
  std::filesystem::create_directory(files_ / "out");
  ASSERT_TRUE(on({ids_[2]}, access("out")).MoveSelectedAssets(false, nullptr));
  EXPECT_EQ(slidesIn("to/tour.ppt").size(), 2u);
  EXPECT_EQ(platform::listFolder(files_ / "out").value().size(), 1u);

  ASSERT_TRUE(on({ids_[1], ids_[3], ids_[0]}).DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_THAT(platform::listFolder(files_ / "to").value(), IsEmpty());
  const ErrorSilencer quiet;
  for (const int32_t id : {ids_[0], ids_[1], ids_[3]}) {
    CInterfacePtr<IAssetTag> tag;
    EXPECT_FALSE(collection_->getAssetTagByID(id, tag.out())) << id;
  }
}

/// It would take the first slide only.
TEST_F(SlideRecords, StayWithAPresentationThatIsMovedIntoAnotherOne) {
  files_.write("other.ppt", readDeflatedFile(SLIDE_FIXTURES "/swapped.ppt.z"));
  CInterfacePtr<IAssetAccess> slide;
  CInterfacePtr<IAssetAccess> other;
  GUID type;
  ASSERT_EQ(cataloging::parserOf(env_, access("other.ppt"))->Next(slide.out(), &type), S_OK);
  ASSERT_EQ(slide->GetContainer(other.out()), S_OK);
  const ErrorKeeper keeper;
  on({ids_[0]}, other).MoveSelectedAssets(false, nullptr);
  EXPECT_TRUE(isPendingError(SelectionError::kGoesInPart));
  uerIgnoreError();
  EXPECT_EQ(slidesIn("tour.ppt").size(), 3u);
  EXPECT_EQ(slidesIn("other.ppt").size(), 3u);
}

TEST_F(SlideRecords, DeleteOnlySlidesThatTheyHaveShown) {
  ASSERT_TRUE(on({ids_[1], ids_[2]}).DeleteSelectedAssetTagsAndAssets());
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_EQ(slidesIn("tour.ppt").size(), 1u);

  files_.write("tour.ppt", readDeflatedFile(SLIDE_FIXTURES "/swapped.ppt.z"));
  age("tour.ppt", 30);
  const ErrorKeeper keeper;
  on({ids_[3]}).DeleteSelectedAssetTagsAndAssets();
  EXPECT_TRUE(isPendingError(SelectionError::kChangedSinceCataloged));
  uerIgnoreError();
  EXPECT_EQ(slidesIn("tour.ppt").size(), 3u);
}

/// A question may stand for long between the two.
TEST_F(SlideRecords, TakeOutTheirSlideAfterAnotherProgramHasSaved) {
  const auto paris = cataloging::accessOf(env_, record(ids_[2]));
  ASSERT_TRUE(paris);
  removeElsewhere(1);
  files_.write("taken.ppt", "");
  ASSERT_EQ(access("taken.ppt")->CopyFrom(paris), S_OK);
  const auto texts = [&](const char* name) {
    std::vector<int32_t> digests;
    const auto slides = listSlides(access(name));
    for (const ListedSlide& each : slides ? *slides : SlideList()) digests.push_back(each.text);
    return digests;
  };
  const auto before = texts("tour.ppt");
  ASSERT_EQ(before.size(), 2u);
  EXPECT_THAT(texts("taken.ppt"), ElementsAre(before[0]));
  ASSERT_EQ(paris->Delete(), S_OK);
  EXPECT_THAT(texts("tour.ppt"), ElementsAre(before[1]));
}

TEST_F(SlideRecords, StayWithoutLibreOffice) {
  files_.write("tour.ppt", readDeflatedFile(SLIDE_FIXTURES "/swapped.ppt.z"));
  CPrefs().setPrefString("LibreOfficeProgram", files_ / "missing");
  EXPECT_EQ(countOrphans(), 0u);
}

}  // namespace
