// What one edit does to several records, of which some have changed or are of another catalog.
#include <list>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/info/tabbed_list_item.h"
#include "apps/folionix/info/value_text.h"
#include "cataloging/assets/audio_field.h"
#include "cataloging/run/record_templates.h"
#include "framework/text/text_field.h"
#include "model/fields/field_def.h"
#include "services/preferences/field_list.h"
#include "tests/support/test_resources.h"
#include "ui/buttons/image_button.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using cataloging::TextFill;
using records_testing::OpenCatalog;
using testing::ElementsAre;

constexpr int32_t kReplace = 1;
constexpr int32_t kCancel = 2;
constexpr int32_t kLeave = 3;
/// Of texts that differ.
constexpr int32_t kAddAfter = 1;
constexpr int32_t kReplaceAll = 3;

class ManyRecords : public testing::Test {
 protected:
  ManyRecords() { setenv("QT_QPA_PLATFORM", "offscreen", 0); }

  std::string makeCatalog(const char* name, int32_t records, const std::function<void(OpenCatalog&)>& prepare = {}) {
    OpenCatalog catalog(folder_ / name);
    if (prepare) prepare(catalog);
    for (int32_t index = 0; index < records; ++index) {
      catalog.add(CXString::fromNumber(index),
                  [](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setString(kCaption, u"old"); });
    }
    catalog.collection->close();
    return folder_ / name;
  }
  void openAndShow(const std::vector<std::string>& catalogs, const std::vector<int32_t>& positions) {
    desk_.emplace(catalogs);
    desk_->show(positions);
  }

  CInfoItem& row(const GUID& field) const { return *desk_->contents().FindRow(field); }
  void enter(const CXString& caption) const {
    dynamic_cast<ZT_TextField_SingleLine&>(*row(kCaption).GetEditor()).SetText_Unicode(caption);
  }
  /// With the same answer to each of so many questions.
  void save(int32_t answer, bool succeeds, int32_t questions = 1) const {
    std::list<WhenDialogShows> user;
    const std::function<void(CUI_Dialog&)> reply = [&](CUI_Dialog& dialog) {
      clickItem(dialog, answer);
      if (--questions > 0) user.emplace_back(reply);
    };
    if (questions > 0) user.emplace_back(reply);
    EXPECT_EQ(desk_->contents().SaveChanges(), succeeds);
    EXPECT_EQ(questions, 0);
  }

  ShownItem stored(int32_t position) const {
    ShownItems items(desk_->contents().GetCollectionData(), LayoutKind::kRecords);
    items.assign({desk_->contents().GetCollectionData().GetRecordAt(position).value()});
    return items.only().value();
  }
  void othersEnter(int32_t position, const CXString& caption) const {
    const ShownItem item = stored(position);
    EXPECT_TRUE(item.write(kCaption, caption) && item.store());
  }
  std::vector<std::string> captions() const {
    std::vector<std::string> texts;
    for (int32_t position = 0; position < desk_->contents().GetCollectionData().CountRecords(); ++position) {
      const auto value = stored(position).read(kCaption, BaseType::kString);
      texts.push_back(std::get<CXString>(value.value_or(CXString("-"))).toUtf8());
    }
    return texts;
  }

  const records_testing::StartedModel model_;
  const TempFolder folder_;
  std::optional<InfoDesk> desk_;
};

TEST_F(ManyRecords, WhoeverLeavesTheTextOfOneStillChangesTheOthers) {
  openAndShow({makeCatalog("A.kcf", 5)}, {0, 1, 2, 3, 4});
  enter("mine");
  othersEnter(1, "theirs");
  othersEnter(3, "theirs");
  save(kLeave, true);
  EXPECT_THAT(captions(), ElementsAre("mine", "theirs", "mine", "theirs", "mine"));
  EXPECT_FALSE(desk_->contents().IsModified());
  EXPECT_TRUE(row(kCaption).ValuesDiffer());
}

TEST_F(ManyRecords, ATextIsNotAddedWhereItStandsAlready) {
  openAndShow({makeCatalog("A.kcf", 3)}, {});
  othersEnter(1, "other");
  desk_->show({0, 1, 2});
  enter("old");
  save(kAddAfter, true);
  EXPECT_THAT(captions(), ElementsAre("old", "other\rold", "old"));
  // Nor where it was added before, to some of them.
  desk_->show({0, 1, 2});
  enter("old");
  save(kAddAfter, true);
  EXPECT_THAT(captions(), ElementsAre("old", "other\rold", "old"));
}

TEST_F(ManyRecords, KeepTheirKeywordsWhenTheirCaptionsAreReplaced) {
  openAndShow({makeCatalog("A.kcf", 2)}, {});
  othersEnter(1, "other");
  for (const int32_t position : {0, 1}) {
    const ShownItem item = stored(position);
    ASSERT_TRUE(item.write(kKeywords, CXString::fromNumber(position)) && item.store());
  }
  desk_->show({0, 1});
  enter("mine");
  dynamic_cast<ZT_TextField_SingleLine&>(*row(kKeywords).GetEditor()).SetText_Unicode(u"boat");
  std::list<WhenDialogShows> user;
  user.emplace_back([&](CUI_Dialog& ofCaptions) {
    clickItem(ofCaptions, kReplaceAll);
    user.emplace_back([](CUI_Dialog& ofKeywords) { clickItem(ofKeywords, kAddAfter); });
  });
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_THAT(captions(), ElementsAre("mine", "mine"));
  EXPECT_EQ(stored(1).read(kKeywords, BaseType::kString), FieldValue(CXString("1\rboat")));
}

TEST_F(ManyRecords, ATemplateAddsToTheirCaptionsAlsoWhereItsOtherTextsReplaceTheirs) {
  openAndShow({makeCatalog("A.kcf", 2)}, {});
  othersEnter(1, "other");
  const ShownItem first = stored(0);
  ASSERT_TRUE(first.write(kDescription, CXString("former")) && first.store());
  desk_->show({0, 1});
  const auto entries = newListPack();
  for (const auto& [field, text, fill] :
       {std::tuple{kCaption, u"Huber", TextFill::kAppend}, {kDescription, u"lent", TextFill::kReplace}}) {
    entries->listAppendPack(packs::record("GUID"_fcc, CXString(field.toString()), "FTyp"_fcc, BaseType::kString,
                                          "Valu"_fcc, CXString(text), "FilM"_fcc, fill));
  }
  CRefPtr<CPrefsFieldList> values;
  ASSERT_TRUE(CPrefsFieldList::createFieldList(desk_->window->GetSession(), false, entries, values.out()));
  desk_->contents().ApplyMetadataTemplate(*values);
  save(kReplaceAll, true);
  EXPECT_THAT(captions(), ElementsAre("old\rHuber", "other\rHuber"));
  for (const int32_t position : {0, 1}) {
    EXPECT_TRUE(stored(position).read(kDescription, BaseType::kString) == FieldValue(CXString("lent")));
  }

  // So do two of them in a row, and each only once.
  othersEnter(1, "another");
  desk_->show({0, 1});
  const auto other = newListPack();
  other->listAppendPack(packs::record("GUID"_fcc, CXString(kCaption.toString()), "FTyp"_fcc, BaseType::kString,
                                      "Valu"_fcc, CXString("1910"), "FilM"_fcc, TextFill::kAppend));
  CRefPtr<CPrefsFieldList> year;
  ASSERT_TRUE(CPrefsFieldList::createFieldList(desk_->window->GetSession(), false, other, year.out()));
  for (const auto& list : {values, values, year, year}) desk_->contents().ApplyMetadataTemplate(*list);
  save(kReplaceAll, true, 0);
  EXPECT_THAT(captions(), ElementsAre("old\rHuber\rHuber\r1910", "another\rHuber\r1910"));

  // What somebody makes of it is his own, and so is the answer where it goes.
  desk_->contents().ApplyMetadataTemplate(*values);
  enter("Huber, 1910");
  save(kReplaceAll, true);
  EXPECT_THAT(captions(), ElementsAre("Huber, 1910", "Huber, 1910"));
}

TEST_F(ManyRecords, ATemplateReplacesDifferentChoicesOnlyIfTheUserSaysSo) {
  const auto takeSeveral = [](OpenCatalog& catalog) {
    CFieldDef field;
    ASSERT_TRUE(field.initialize(nullptr, catalog.catalog, LayoutKind::kRecords, kLabel));
    field.setValueInterpretation(info::kSeveralValues);
    ASSERT_TRUE(field.Save());
  };
  const std::string several = makeCatalog("Several.kcf", 3, takeSeveral);
  const std::string usual = makeCatalog("A.kcf", 3);
  for (const auto& [catalog, field] : {std::pair{usual, kLabel}, {usual, kRating}, {several, kLabel}}) {
    openAndShow({catalog}, {});
    const auto choices = desk_->contents().GetCollectionData().GetValueList(field);
    const auto choose = [&](int32_t position, size_t entry) {
      const ShownItem item = stored(position);
      EXPECT_TRUE(item.write(field, StringListValue{choices.at(entry).id}) && item.store());
    };
    const auto entries = newListPack();
    entries->listAppendPack(packs::record("GUID"_fcc, CXString(field.toString()), "FTyp"_fcc, BaseType::kStringList,
                                          "Valu"_fcc, choices.at(0).id));
    CRefPtr<CPrefsFieldList> values;
    ASSERT_TRUE(CPrefsFieldList::createFieldList(desk_->window->GetSession(), false, entries, values.out()));
    int32_t questions = 0;
    const auto isTakenAfter = [&](int32_t answer) {
      const WhenDialogShows user([&](CUI_Dialog& dialog) {
        ++questions;
        clickItem(dialog, answer);
      });
      desk_->contents().ApplyMetadataTemplate(*values);
      return row(field).IsModified();
    };

    choose(1, 0);
    desk_->show({0, 1, 2});
    EXPECT_TRUE(isTakenAfter(kCancel));
    EXPECT_EQ(questions, 0) << "Nothing else was there.";
    desk_->contents().ResetModified();

    choose(2, 1);
    desk_->contents().ApplyPendingChanges();
    desk_->show({0, 1, 2});
    EXPECT_FALSE(isTakenAfter(kCancel));
    EXPECT_TRUE(isTakenAfter(kReplace));
    EXPECT_EQ(questions, 2);
    desk_->contents().ResetModified();

    // Somebody has removed the template's choice from the list.
    constexpr int32_t kRemoved = 999;
    const auto gone = newListPack();
    gone->listAppendPack(
        packs::record("GUID"_fcc, CXString(field.toString()), "FTyp"_fcc, BaseType::kStringList, "Valu"_fcc, kRemoved));
    ASSERT_TRUE(CPrefsFieldList::createFieldList(desk_->window->GetSession(), false, gone, values.out()));
    desk_->show({1});
    EXPECT_FALSE(isTakenAfter(kReplace));
  }
}

TEST_F(ManyRecords, ASaveThatGoesOnAsksAboutWhatOthersHaveEnteredMeanwhile) {
  openAndShow({makeCatalog("A.kcf", 4)}, {0, 1, 2, 3});
  enter("mine");
  othersEnter(2, "theirs");
  save(kCancel, false);
  ASSERT_THAT(captions(), ElementsAre("mine", "mine", "theirs", "old"));
  othersEnter(0, "newer");
  save(kCancel, false);
  EXPECT_THAT(captions(), ElementsAre("newer", "mine", "theirs", "old"));
  // What the first save has entered is nobody else's.
  enter("better");
  save(kReplace, true, 2);
  EXPECT_THAT(captions(), ElementsAre("better", "better", "better", "better"));
}

TEST_F(ManyRecords, TheQuestionSaysHowManyAChangeIsFor) {
  constexpr int32_t kMessage = 5;
  openAndShow({makeCatalog("A.kcf", 12)}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11});
  enter("mine");
  std::string question;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    question = dialog.GetItemText(kMessage).toUtf8();
    clickItem(dialog, kCancel);
  });
  EXPECT_FALSE(desk_->contents().ConfirmSaveChanges());
  EXPECT_NE(question.find(" 12 "), std::string::npos) << question;
}

TEST_F(ManyRecords, ATextThatIsCorrectedAfterACancelledSaveIsAddedOnce) {
  openAndShow({makeCatalog("A.kcf", 3)}, {0, 1, 2});
  othersEnter(2, "other");
  desk_->contents().ApplyPendingChanges();
  ASSERT_TRUE(row(kCaption).ValuesDiffer());
  const auto addToFirst = [&](const CXString& text, SaveMode mode, bool repeated) {
    enter(text);
    const ShownItem item = stored(0);
    EXPECT_TRUE(row(kCaption).SaveValue(item, {.mode = mode, .repeated = repeated}) && item.store());
  };
  addToFirst("tpyo", SaveMode::kAfter, false);
  EXPECT_EQ(captions()[0], "old\rtpyo");
  addToFirst("typo", SaveMode::kBefore, true);
  EXPECT_EQ(captions()[0], "typo\rold");
  addToFirst("type", SaveMode::kAfter, true);
  EXPECT_EQ(captions()[0], "old\rtype");
}

TEST_F(ManyRecords, AFieldOfThatNameIsAnotherOneWhenItHoldsNumbers) {
  constexpr GUID kNumber = "11111111-7D08-45B6-B693-5417F5B8F54A"_guid;
  const std::string texts = makeCatalog("A.kcf", 1);
  const std::string numbers = makeCatalog("B.kcf", 0, [&](OpenCatalog& catalog) {
    CXString name;
    require(SUCCEEDED(catalog.layout->getFieldName(kCaption, 0, &name, nullptr)) &&
            SUCCEEDED(catalog.layout->deleteField(kCaption)) &&
            SUCCEEDED(catalog.layout->createField(kNumber, u"Number", {BaseType::kInteger, {}})) &&
            SUCCEEDED(catalog.layout->setFieldName(kNumber, 0, name)));
    CFieldDef definition;
    require(definition.initialize(nullptr, catalog.catalog, LayoutKind::kRecords, kNumber));
    definition.SetIsEditable(true);
    require(definition.Save());
    catalog.add("number", [&](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setLong(kNumber, 42); });
  });
  openAndShow({texts, numbers}, {0, 1});
  const int32_t position = stored(0).read(kCaption, BaseType::kString) ? 1 : 0;
  enter("mine");
  bool isTold = false;
  std::list<WhenDialogShows> user;
  user.emplace_back([&](CUI_Dialog& question) {
    clickItem(question, kReplaceAll);
    user.emplace_back([&](CUI_Dialog& warning) {
      isTold = true;
      clickItem(warning, kDialogOK);
    });
  });
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_TRUE(isTold) << "that one has not got the text";
  EXPECT_EQ(stored(position).read(kNumber, BaseType::kInteger), FieldValue(42));
  EXPECT_EQ(captions()[1 - position], "mine");
}

TEST_F(ManyRecords, ACategoryThatOthersDeleteKeepsNoTextFromBeingSaved) {
  openAndShow({makeCatalog("A.kcf", 2)}, {0, 1});
  const ShownItem record = stored(0);
  ICategories& categories = *record.catalog().categories.get();
  int32_t category = 0;
  ASSERT_EQ(categories.createCategory(kTopLevelCategory, "Boats", &category), S_OK);
  settleEvents();
  CTreeView& tree = *desk_->window->GetCategoryView()->GetCurrentTree();
  tree.SelectEntries(std::array{CategoryKey{category, record.id().catalogID}});
  dynamic_cast<info::TabbedListItem&>(row(kCategories)).Drop(tree.GetIDataObject());
  ASSERT_TRUE(row(kCategories).IsModified());
  enter("mine");
  ASSERT_EQ(categories.deleteCategory(category), S_OK);
  save(kCancel, true, 0);
  EXPECT_THAT(captions(), ElementsAre("mine", "mine"));
}

TEST_F(ManyRecords, LoseTheirSoundsOnlyWhenTheUserSaysSo) {
  openAndShow({makeCatalog("A.kcf", 2)}, {});
  Pack samples = Pack::record();
  samples.putBytes("DATA"_fcc, std::vector<uint8_t>(8, 1));
  CAudioField sound;
  ASSERT_TRUE(sound.setData(samples.bytes()));
  for (const int32_t position : {0, 1}) {
    const ShownItem item = stored(position);
    ASSERT_TRUE(item.write(kAnnotation, sound.getData()) && item.store());
  }
  desk_->show({0, 1});
  // Deleting is as good as recording, which takes a microphone.
  ZT_Message pressed(dynamic_cast<CUI_ImageButton*>(row(kAnnotation).GetTabStops().back()), kMessageType_Control, 0);
  row(kAnnotation).ListenForMessage(pressed);
  ASSERT_TRUE(row(kAnnotation).IsModified());
  save(kCancel, false);
  EXPECT_TRUE(stored(1).read(kAnnotation, BaseType::kAudio));
  save(kReplace, true);
  EXPECT_FALSE(stored(1).read(kAnnotation, BaseType::kAudio));
}

}  // namespace
