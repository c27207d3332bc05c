// On a presentation of LibreOffice with the slides "Rome", "Paris" and "Oslo", and on the same one after another
// program has exchanged the first and the last.
#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

#include "base/error/error_state.h"
#include "base/settings/prefs.h"
#include "base/text/number_text.h"
#include "base/values/stream_access.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/descriptive_data.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/session/app_env.h"
#include "platform/system/opening_rule.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"
#include "plugins/stores/slides/growing_deck.h"
#include "plugins/stores/slides/processor.h"
#include "plugins/stores/slides/slide_filter.h"
#include "plugins/stores/slides/slide_ids.h"
#include "plugins/stores/slides/slide_pixmap.h"
#include "services/values/asset_collections.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/tagged_record.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using AssetPtr = CInterfacePtr<IAssetAccess>;

std::string original() { return readDeflatedFile(SLIDE_FIXTURES "/tour.ppt.z"); }
std::string exchanged() { return readDeflatedFile(SLIDE_FIXTURES "/swapped.ppt.z"); }

class SlideDecks : public testing::Test {
 protected:
  AssetPtr file(const std::string& name) const { return cataloging::accessFromString(env_, folder_ / name); }

  std::vector<AssetPtr> slidesOf(const std::string& name) const { return slidesIn(file(name)); }

  std::vector<AssetPtr> slidesIn(IAssetAccess* deck) const {
    std::vector<AssetPtr> slides;
    const auto parser = cataloging::parserOf(env_, deck);
    GUID type;
    for (AssetPtr slide; parser && parser->Next(slide.out(), &type) == S_OK;) slides.push_back(slide);
    return slides;
  }

  /// The first line of each slide.
  std::vector<std::string> titlesIn(const std::string& name) const {
    std::vector<std::string> titles;
    for (const AssetPtr& slide : slidesOf(name)) titles.push_back(titleOf(slide));
    return titles;
  }

  std::string titleOf(IAssetAccess* slide) const {
    const std::string text = readWith(filter_, slide)->texts[slide_show_field_uid::kSlideText].toUtf8();
    return text.substr(0, text.find('\r'));
  }

  AssetPtr loaded(const std::vector<uint8_t>& reference) const {
    return cataloging::accessOf(cataloging::loadAsset(env_, reference));
  }

  const StartedModel model_;
  CAppEnv* const env_ = cataloging::environmentOf(model_.session, {});
  const TempFolder folder_;
  const CInterfacePtr<IFilter> filter_ = loadFilter(CLSID_SlideFilter);
};

TEST_F(SlideDecks, ReferencesFindTheirSlidesWhereverTheyMove) {
  folder_.write("tour.ppt", original());
  std::vector<std::vector<uint8_t>> references;
  for (const AssetPtr& slide : slidesOf("tour.ppt")) {
    references.push_back(*cataloging::saveAsset(cataloging::assetOf(env_, slide)));
  }
  ASSERT_EQ(references.size(), 3u);

  folder_.write("tour.ppt", exchanged());
  EXPECT_THAT(titlesIn("tour.ppt"), ElementsAre("Oslo", "Paris", "Rome"));
  const AssetPtr paris = loaded(references[1]);
  const AssetPtr rome = loaded(references[0]);
  CXString name;
  ASSERT_OK(rome->GetName(&name));
  EXPECT_EQ(name, u"Slide 3 of tour.ppt");
  EXPECT_EQ(titleOf(paris), "Paris");

  ASSERT_OK(paris->Delete());
  EXPECT_THAT(titlesIn("tour.ppt"), ElementsAre("Oslo", "Rome"));
  EXPECT_EQ(titleOf(loaded(references[0])), "Rome");
  EXPECT_EQ(titleOf(loaded(references[2])), "Oslo");
  EXPECT_FALSE(loaded(references[1]));
  bool same = false;
  EXPECT_OK(rome->IsSameAsset(loaded(references[0]), &same));
  EXPECT_TRUE(same);
  EXPECT_OK(rome->IsSameAsset(loaded(references[2]), &same));
  EXPECT_FALSE(same);
}

TEST_F(SlideDecks, ASlideIsAPresentationOfItsOwn) {
  folder_.write("tour.ppt", original());
  const auto slides = slidesOf("tour.ppt");
  ASSERT_EQ(slides.size(), 3u);
  EXPECT_EQ(readWith(filter_, slides[1])->texts[slide_show_field_uid::kNotesText], u"Note Paris");
  const auto data = streams::readAll(filter::openData(slides[1]));
  ASSERT_TRUE(data);
  const std::string name = "Malm\xF6.ppt";  // Not UTF-8.
  folder_.write(name, std::string(data->begin(), data->end()));
  const auto record = readWith(filter_, file(name));
  EXPECT_EQ(record->texts[slide_show_field_uid::kSlideText], u"Paris\r\nSeine\rLouvre\r\nMetro");
  EXPECT_EQ(record->texts[slide_show_field_uid::kNotesText], u"Note Paris");
  EXPECT_NEAR(record->numbers[record_field_uid::kWidth], 28 / 2.54, 0.01);
  EXPECT_EQ(ReadPixels(record->pictures[record_field_uid::kThumbnail]).width, 256u);
  EXPECT_EQ(folder_.read("tour.ppt"), original());

  ASSERT_OK(slidesOf(name)[0]->Delete());
  EXPECT_TRUE(slidesOf(name).empty());
  auto left = CMSPowerPointReader::Open(*CStructStorage::Open(openFileStream(folder_ / name)));
  ASSERT_TRUE(left);
  EXPECT_EQ(left->GetSlideIDs().size(), 1u);  // What other programs show.
  EXPECT_EQ(left->GetShapeText() + left->GetNotesText(UINT32_MAX), u"");
}

TEST_F(SlideDecks, ASlideIsDescribedByItsWholePresentation) {
  folder_.write("tour.ppt", original());
  const AssetPtr paris = slidesOf("tour.ppt")[1];
  CInterfacePtr<IDataStream> stream;
  ASSERT_OK(paris.as<IDescriptiveData>()->OpenDescriptiveData(stream.out()));
  const auto data = streams::readAll(stream);
  ASSERT_TRUE(data);
  EXPECT_EQ(std::string(data->begin(), data->end()), original());

  CPrefs().setPrefString("LibreOfficeProgram", folder_ / "missing");  // So the slide has no data of its own.
  const auto record = makeObject<TaggedRecord>();
  ASSERT_OK(env_->filterMgr->GetAssetInformation(paris, record));
  EXPECT_EQ(record->texts[record_field_uid::kFileFormat], u"PowerPoint Slide");
  EXPECT_FALSE(record->texts[record_field_uid::kFonts].isEmpty());
}

TEST_F(SlideDecks, AreDrawnOnlyFromFilesThatMayBeOpened) {
  folder_.write("tour.ppt", original());
  const std::string link = folder_ / "link.ppt";
  ASSERT_EQ(symlink("tour.ppt", link.c_str()), 0);
  for (const bool mayOpen : {true, false}) {
    const platform::OpeningRule rule([&](const std::string&, const std::string&) { return mayOpen; });
    EXPECT_EQ(RenderSlideToPixmap(CPowerPoint(link), 1) != nullptr, mayOpen);
  }
}

TEST_F(SlideDecks, TextShrinksWithASlideThatGoesIntoASmallerPresentation) {
  folder_.write("tour.ppt", original());
  const CPowerPoint tour(folder_ / "tour.ppt");
  const CPowerPoint small(folder_ / "small.ppt");
  ASSERT_TRUE(SlideOffice::shared().ask("create", {5.0, 3.75, folder_ / "small.ppt"}));
  CSlide copy;
  ASSERT_TRUE(small.CopySlide(tour.ListSlides()->at(1).id, folder_ / "tour.ppt", &copy));
  const ReadPixels drawn(RenderSlideToPixmap(tour, 2));
  const ReadPixels copied(RenderSlideToPixmap(small, copy.index));
  ASSERT_GT(copied.bytes.size(), drawn.bytes.size());  // There is room below.
  size_t different = 0;
  for (size_t i = 0; i < drawn.bytes.size(); ++i) different += std::abs(drawn.bytes[i] - copied.bytes[i]) > 64;
  EXPECT_LT(different, drawn.bytes.size() / 150);
}

TEST_F(SlideDecks, CopiedSlidesKeepTheirCommentsAndTheLooksOfTheirMaster) {
  folder_.write("red.ppt", readDeflatedFile(SLIDE_FIXTURES "/heading.ppt.z"));  // The master makes its heading red.
  folder_.write("tour.ppt", original());
  GrowingDeck deck(folder_ / "tour.ppt");
  for (int32_t count = 0; count < 2; ++count) ASSERT_TRUE(deck.CopySlide(0, folder_ / "red.ppt"));
  ASSERT_TRUE(deck.save());
  const ReadPixels red(RenderSlideToPixmap(CPowerPoint(folder_ / "red.ppt"), 1));
  for (const int32_t index : {4, 5}) {
    const ReadPixels copy(RenderSlideToPixmap(CPowerPoint(folder_ / "tour.ppt"), index));
    EXPECT_LE(largestDifference(copy.bytes, red.bytes), 8);
  }
  EXPECT_TRUE(folder_.read("tour.ppt").find(std::string_view("W\0h\0y\0?\0", 8)) != std::string::npos);
}

TEST_F(SlideDecks, PicturesSlidesAndPresentationsBecomeOneDeck) {
  folder_.write("tour.ppt", original());
  CAssetCollection& assets = *makeObject<CAssetCollection>().detach();
  const auto owner = CInterfacePtr<CAssetCollection>::adopt(&assets);
  for (const char* color : {"red", "blue"}) {
    const auto picture = makePicture("-size 40x30 xc:" + std::string(color), "png");
    folder_.write(color + std::string(".png"), std::string(picture.begin(), picture.end()));
    assets.addAsset(file(color + std::string(".png")));
  }
  const AssetPtr oslo = slidesOf("tour.ppt")[2];
  EXPECT_TRUE(filter::openData(oslo));  // LibreOffice once crashed on copies of slides that it had just written.
  assets.addAsset(oslo);
  assets.addAsset(file("tour.ppt"));

  CInterfacePtr<IPlugInModule> processor;
  ASSERT_OK(env_->assetStoreMgr->GetModule(CLSID_SlideProcessor, processor.out()));
  const auto packaging = processor.as<IAssetPackaging>();
  const auto build = [&](const char* text) {
    CPowerPointProcParams parameters = CPowerPointProcParams::fromText(text);
    const auto pack = newRecordPack();
    EXPECT_TRUE(parameters.save(pack));
    AssetPtr deck;
    return packaging->PackAssets(&assets, pack.as<IPackSDK>(), file("."), false, nullptr, nullptr, deck.out());
  };
  ASSERT_OK(build("FileName=all.pdf PPT"));
  EXPECT_THAT(titlesIn("all.ppt"), ElementsAre("", "", "Oslo", "Rome", "Paris", "Oslo"));
  const auto pixels = [&](size_t slide) {
    return ReadPixels(readWith(filter_, slidesOf("all.ppt")[slide])->pictures[record_field_uid::kThumbnail]);
  };
  EXPECT_LE(largestDifference(pixels(1).at(128, 96), std::vector<uint8_t>{0, 0, 255}), 8);

  EXPECT_FAILS(build("FileName=all"), SlideError::kDeckRefused);
  EXPECT_EQ(slidesOf("all.ppt").size(), 9u);  // What came before the refused presentation.

  // The other program has left the class of the document out.
  folder_.write("more.ppt", exchanged());
  ASSERT_OK(build("FileName=more PPT"));
  EXPECT_EQ(slidesOf("more.ppt").size(), 9u);
}

TEST_F(SlideDecks, NewSlidesJoinWhatTheFileHoldsWhenTheyAreSaved) {
  folder_.write("tour.ppt", original());
  folder_.write("more.ppt", original());
  const auto picture = makePicture("-size 40x30 xc:red", "png");
  folder_.write("red.png", std::string(picture.begin(), picture.end()));
  GrowingDeck deck(folder_ / "tour.ppt");
  ASSERT_TRUE(deck.InsertPictureSlide({.picture = folder_ / "red.png"}));
  ASSERT_TRUE(deck.CopySlide(0, folder_ / "more.ppt"));
  EXPECT_EQ(folder_.read("tour.ppt"), original());

  folder_.write("tour.ppt", exchanged());  // LibreOffice has the old one open.
  ASSERT_TRUE(deck.save());
  EXPECT_THAT(titlesIn("tour.ppt"), ElementsAre("Oslo", "Paris", "Rome", "", "Rome"));
}

TEST_F(SlideDecks, LinksAndShowsFollowTheirSlides) {
  // On the slide "Contents" a shape and a text lead to "Oslo", behind "Rome" and "Paris". A show has that slide alone.
  const std::string linked = readDeflatedFile(SLIDE_FIXTURES "/linked.ppt.z");
  const auto followed = [this](const std::string& name) {
    auto reader = CMSPowerPointReader::Open(*CStructStorage::Open(openFileStream(folder_ / name)));
    std::vector<std::string> titles;
    const auto add = [&](int32_t id) { titles.push_back(reader->GetShapeText(id).toUtf8()); };
    for (const auto& link : reader->GetSlideLinks()) add(text::parseInteger(CXString(link.text).toUtf8()));
    for (const auto& slide : reader->GetSlideIDsOfShows()) add(slide.id);
    return titles;
  };
  folder_.write("linked.ppt", linked);
  ASSERT_OK(slidesOf("linked.ppt").at(1)->Delete());
  EXPECT_THAT(followed("linked.ppt"), ElementsAre("Oslo", "Oslo", "Oslo"));
  folder_.write("again.ppt", folder_.read("linked.ppt"));  // LibreOffice has the other one open.
  ASSERT_OK(slidesOf("again.ppt").at(1)->Delete());
  EXPECT_THAT(followed("again.ppt"), ElementsAre("Oslo", "Oslo", "Oslo"));

  folder_.write("tour.ppt", exchanged());
  folder_.write("linked.ppt", linked);
  GrowingDeck deck(folder_ / "tour.ppt");
  for (const int32_t id : {256, 258, 259}) ASSERT_TRUE(deck.CopySlide(id, folder_ / "linked.ppt"));
  ASSERT_TRUE(deck.save());
  EXPECT_THAT(titlesIn("tour.ppt"), ElementsAre("Oslo", "Paris", "Rome", "Contents", "Paris", "Oslo"));
  EXPECT_THAT(followed("tour.ppt"), ElementsAre("Oslo", "Oslo"));
}

TEST_F(SlideDecks, LinksOfShapesOutOfTheDeckStay) {
  // On its first slide one shape leads to "Budget.xls", beside the deck, and another to a website.
  std::string deck = readDeflatedFile(SLIDE_FIXTURES "/outside.ppt.z");
  folder_.write("tour.ppt", original());
  for (const char* name : {"once.ppt", "twice.ppt"}) {  // LibreOffice has the former one open.
    folder_.write(name, deck);
    ASSERT_TRUE(CPowerPoint(folder_ / name).CopySlide(256, folder_ / "tour.ppt"));
    deck = folder_.read(name);
    for (const std::string_view link : {"Budget.xls", "http://example.org/"}) {
      std::string record("\x10\x00\xBA\x0F", 4);
      record += {static_cast<char>(2 * link.size()), 0, 0, 0};
      for (const char letter : link) record += {letter, 0};
      EXPECT_NE(deck.find(record), std::string::npos) << name << ' ' << link;
    }
  }
}

TEST_F(SlideDecks, ABatchWritesItsDeckOnceAndKeepsWhatCouldBeAdded) {
  const auto processor = makeObject<CPowerPointProcessor>();
  ASSERT_OK(processor->Initialize(env_->assetStoreMgr, makeObject<MemoryOptions>()));
  const auto picture = makePicture("-size 40x30 xc:red", "png");
  folder_.write("red.png", std::string(picture.begin(), picture.end()));
  folder_.write("bad.png", "no picture");
  CInterfacePtr<IConversionBatch> batch;
  ASSERT_OK(processor->NewBatch(batch.out()));
  const auto add = [&, folder = file(".")](const char* name) {
    AssetPtr deck;
    return batch->ConvertInto(file(name), nullptr, "FileName=all", folder, deck.out());
  };
  EXPECT_FAILS(add("bad.png"), SlideError::kNotConverted);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "all.ppt"));
  EXPECT_OK(add("red.png"));
  EXPECT_FAILS(add("bad.png"), SlideError::kNotConverted);
  const auto letter = makePicture("-size 40x30 xc:red xc:blue", "tiff");
  folder_.write("letter.tif", std::string(letter.begin(), letter.end()));
  {
    const ErrorCollector collecting;
    CInterfacePtr<IOrvidErrorList> remarks;
    int32_t count = 0;
    EXPECT_OK(add("letter.tif"));
    ASSERT_TRUE(uerGetCollectedErrors(remarks.out()));
    remarks->getCount(&count);
    EXPECT_EQ(count, 1) << "the second page is missing";
    uerResetError_func();
  }
  EXPECT_TRUE(slidesOf("all.ppt").empty());
  folder_.write("red.xmp", "<x/>");
  EXPECT_OK(add("red.xmp"));
  ASSERT_OK(batch->Finish());
  EXPECT_EQ(slidesOf("all.ppt").size(), 2u);

  ASSERT_OK(processor->NewBatch(batch.out()));
  EXPECT_OK(add("red.xmp"));
  EXPECT_FAILS(batch->Finish(), SlideError::kNotConverted);
}

TEST_F(SlideDecks, ATextNamesItsDeckWhateverTheUserHasChosenLast) {
  const auto options = makeObject<MemoryOptions>();
  CPowerPointProcParams::fromText("FileName=last").storeAsDefaults(options);
  const auto processor = makeObject<CPowerPointProcessor>();
  ASSERT_OK(processor->Initialize(env_->assetStoreMgr, options));
  folder_.write("tour.ppt", original());
  AssetPtr deck;
  ASSERT_OK(processor->ConvertInto(file("tour.ppt"), nullptr, "FileName=named PPT", file("."), deck.out()));
  EXPECT_EQ(folder_.read("named.ppt"), original());

  for (const std::string name : {"Sales.Q1", "Sales.Q2"}) {
    const CXString parameters = "FileName=" + name + " PPT";
    ASSERT_OK(processor->ConvertInto(file("tour.ppt"), nullptr, parameters, file("."), deck.out()));
    EXPECT_EQ(folder_.read(name + ".ppt"), original());
  }

  // What the dialog writes for no name.
  for (const char* made : {"_noname.ppt", "_noname1.ppt"}) {
    ASSERT_OK(processor->ConvertInto(file("tour.ppt"), nullptr, "FileName=_noname.ppt PPT", file("."), deck.out()));
    EXPECT_EQ(folder_.read(made), original());
  }
}

TEST_F(SlideDecks, AChangeThatCannotBePutBackIsKept) {
  auto slides = slidesIn(memoryAsset(u"tour.ppt", bytesOf(original())));  // It takes no copies.
  ASSERT_EQ(slides.size(), 3u);
  EXPECT_FAILS(slides[0]->Delete(), SlideError::kNotWrittenBack);
  CXString kept;
  ASSERT_OK(slides[0].as<IPowerPointAssetAccess>()->GetPresentationPath(&kept));
  slides.clear();
  EXPECT_EQ(CPowerPoint(kept).GetSlideCount(), 2);
}

TEST_F(SlideDecks, StayAsTheyAreWhereSoundsOrFilmsWouldGetLost) {
  // What LibreOffice has noted of the show becomes a list of one sound or film.
  const auto deckWith = [](std::string_view object) {
    constexpr std::string_view kShow("\x01\x00\x01\x04\x50\x00\x00\x00", 8);
    constexpr std::string_view kList("\x0F\x00\x09\x04\x50\x00\x00\x00", 8);
    std::string deck = original();
    return deck.replace(deck.find(kShow), kList.size() + object.size(), std::string(kList) + std::string(object));
  };
  const auto filmAt = [](std::string_view start) {
    std::string film("\x0F\x00\x07\x10\x48\x00\x00\x00\x0F\x00\x05\x10\x40\x00\x00\x00\x00\x00\xBA\x0F\x38\x00\x00\x00",
                     24);
    for (const char letter : start) film += {letter, '\0'};
    return film;
  };
  const std::string noisy = deckWith({"\x0F\x00\x0F\x10\x48\x00\x00\x00", 8});
  for (const char* link : {"C:\\Rome.avi", "Rome.avi"}) {
    EXPECT_TRUE(hasMediaOfPowerPoint(newMemoryStream(bytesOf(deckWith(filmAt(link)))))) << link;
  }
  EXPECT_FALSE(hasMediaOfPowerPoint(newMemoryStream(bytesOf(deckWith(filmAt("file:///Rome.avi"))))))
      << "LibreOffice finds it";
  folder_.write("noisy.ppt", noisy);
  folder_.write("tour.ppt", original());

  EXPECT_FAILS(slidesOf("noisy.ppt").at(0)->Delete(), SlideError::kHasMedia);
  const auto processor = makeObject<CPowerPointProcessor>();
  ASSERT_OK(processor->Initialize(env_->assetStoreMgr, makeObject<MemoryOptions>()));
  AssetPtr deck;
  EXPECT_FAILS(processor->ConvertInto(file("tour.ppt"), nullptr, "FileName=noisy PPT", file("."), deck.out()),
               SlideError::kHasMedia);
  EXPECT_EQ(folder_.read("noisy.ppt"), noisy);
}

TEST_F(SlideDecks, DamagedAndForeignFilesHaveNoSlides) {
  folder_.write("cut.ppt", original().substr(0, 100'000));
  std::string encrypted = original();
  encrypted.replace(encrypted.find("\x5F\xC0\x91\xE3"), 4, "\xDF\xC4\xD1\xF3");
  folder_.write("encrypted.ppt", encrypted);
  for (const char* name : {"cut.ppt", "encrypted.ppt"}) {
    EXPECT_TRUE(slidesOf(name).empty());
    EXPECT_TRUE(isPendingError(SlideError::kNotListed)) << name;
    uerIgnoreError();
  }
  folder_.write("text.ppt", "Rome, Paris and Oslo.");
  EXPECT_TRUE(slidesOf("text.ppt").empty());
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(readWith(filter_, file("text.ppt")));

  folder_.write("tour.ppt", original());
  const CPowerPoint tour(folder_ / "tour.ppt");
  EXPECT_FAILS(toResult(tour.CopySlide(256, folder_ / "cut.ppt")), SlideError::kNotCopied);
  EXPECT_EQ(folder_.read("tour.ppt"), original());
}

TEST_F(SlideDecks, WithoutLibreOfficeAPresentationIsAFile) {
  folder_.write("tour.ppt", original());
  const auto slide = slidesOf("tour.ppt")[0];
  const auto reference = *cataloging::saveAsset(cataloging::assetOf(env_, slide));
  CPrefs().setPrefString("LibreOfficeProgram", folder_ / "missing");
  EXPECT_TRUE(slidesOf("tour.ppt").empty());
  const auto record = readWith(filter_, file("tour.ppt"));
  EXPECT_EQ(record->texts, (std::map<GUID, CXString>{{record_field_uid::kFileFormat, u"PowerPoint Presentation"}}));
  EXPECT_EQ(pendingErrorCode(), 0);

  EXPECT_FAILS(slide->Delete(), SlideError::kNoLibreOffice);
  EXPECT_FALSE(loaded(reference));
  EXPECT_TRUE(isPendingError(SlideError::kNoLibreOffice));
}

TEST_F(SlideDecks, AreShownByTheStarterOfLibreOffice) {
  folder_.write("libsdlo.so", "");
  for (const char* name : {"soffice", "soffice.bin"}) {
    const auto program = folder_.write(name, "#!/bin/sh\ncd \"${0%/*}\" && echo \"$0 $*\" >new && mv new shown\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  }
  CPrefs().setPrefString("LibreOfficeProgram", folder_ / "soffice.bin");
  folder_.write("50% #1.ppt", original());
  ASSERT_OK(slidesOf("50% #1.ppt")[1]->Reveal());
  for (int i = 0; i < 1000 && !std::filesystem::exists(folder_ / "shown"); ++i) std::this_thread::sleep_for(10ms);
  EXPECT_EQ(folder_.read("shown"), folder_ / "soffice --view file://" + (folder_ / "50%25%20%231.ppt#Slide%202\n"));
}

TEST(SlideParameters, SurviveTheirText) {
  const std::pair<const char*, const char*> cases[] = {
      {"FileName=\"My Deck\" ScaleU", "FileName=\"My Deck\" ScaleU"},
      {"ppt filename=Deck FirstPage scaled ImgHor=2 ImgVer=1",
       "FileName=\"Deck\" PPT FirstPage ScaleD ImgHor=2 ImgVer=1"},
      {"FileName=Deck ImgLeft=5% ImgTop=0.0004", "FileName=\"Deck\" ImgLeft=0.050"},
      {"FileName=Deck ImgLeft=2cm ImgTop=0.1", "FileName=\"Deck\" ImgTop=0.100 ImgLeft=2.000"},
      {"FileName=Deck ImgRight=1.5in", "FileName=\"Deck\" ImgRight=1.500in"},
      {"FileName=Deck What=ever PixConv={Format=JPEG JPEGQuality=5} ImgPreProc",
       "FileName=\"Deck\" ImgPreProc PixConv={Format=JPEG JPEGQuality=5}"},
      {"PPT", ""},
      {"FileName=\"open", "FileName=\"open\""},
      {"FileName=5\"-Disks PPT", "FileName=\"5-Disks\" PPT"},
  };
  for (const auto& [text, expected] : cases) {
    EXPECT_EQ(CPowerPointProcParams::fromText(text).toText().toUtf8(), expected) << text;
  }
}

TEST(PictureSlides, GiveThePictureItsPlace) {
  struct Case {
    tPictureSlideParams parameters;
    SlideSize picture;
    std::array<double, 4> place;
  };
  const Case cases[] = {
      {{}, {4, 3}, {3, 2.25, 4, 3}},
      {{}, {20, 10}, {0, 1.25, 10, 5}},
      {{.scaleUp = true}, {4, 3}, {0, 0, 10, 7.5}},
      {{.left = 1, .right = 3}, {4, 3}, {2, 2.25, 4, 3}},
      {{.horizontal = 2, .vertical = 1, .right = 0.1, .top = 0.2, .relativeMargins = true}, {4, 3}, {5, 1.5, 4, 3}},
      {{.scaleDown = false, .horizontal = 1, .left = 2}, {16, 6}, {2, 2.25, 8, 3}},
      {{.left = 6, .right = 6}, {4, 3}, {3, 2.25, 4, 3}},
  };
  for (const Case& each : cases) {
    const auto place = each.parameters.fit({10, 7.5}, each.picture);
    const std::array found{place.left, place.top, place.width, place.height};
    EXPECT_THAT(found, testing::Pointwise(testing::DoubleNear(1e-9), each.place)) << &each - cases;
  }
}

}  // namespace
