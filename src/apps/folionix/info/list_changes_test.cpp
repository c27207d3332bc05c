// What becomes of a choice from a list of values that others change meanwhile.
#include <gmock/gmock.h>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_test_support.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/fields/plug_in_fields.h"
#include "services/preferences/field_list.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/controls.h"

namespace {

using namespace info_testing;
using record_field_uid::kStatus;

constexpr int32_t kCancelButton = 2;
constexpr int32_t kMessageText = 5;

TEST(ListChanges, AValueIsStoredOnlyWhileItMeansWhatWasChosen) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  {
    records_testing::OpenCatalog catalog(path);
    require(addPlugInFields(catalog.catalog));
    catalog.add("a");
    catalog.collection->close();
  }
  InfoDesk desk({path});
  CInfoContents& contents = desk.contents();
  const tRecordRec record = contents.GetCollectionData().GetRecordAt(0).value();
  const uint8_t language = oiuGetModuleDefaultLanguage();
  CInterfacePtr<IStringListTable> list;
  desk.show({0});
  require(SUCCEEDED(contents.GetShownItems().catalogs()[0]->layout->getStringListTable(kStatus, nullptr, list.out())));
  int32_t draft = 0;
  int32_t approved = 0;
  require(SUCCEEDED(list->appendString(language, u"Draft", &draft)) &&
          SUCCEEDED(list->appendString(language, u"Approved", &approved)));
  contents.ReloadValues();

  const auto choose = [&](const CXString& text) {
    auto& popup = dynamic_cast<CUI_PopupMenu&>(*contents.FindRow(kStatus)->GetEditor());
    int16_t item = popup.CountItemsInMenu();
    while (item > 0 && popup.GetMenuItemText_Unicode(item) != text) --item;
    popup.SetControlVal(item, false);
    return item > 0;
  };
  const auto stored = [&] {
    ShownItems items(contents.GetCollectionData(), LayoutKind::kRecords);
    items.assign({record});
    return std::get<StringListValue>(items.only()->read(kStatus, BaseType::kStringList).value_or(StringListValue()));
  };
  const auto isRefused = [&] {
    int questions = 0;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      ++questions;
      clickItem(dialog, kDialogOK);
    });
    return !contents.SaveChanges() && questions == 1 && !contents.IsModified();
  };

  ASSERT_TRUE(choose("Approved"));
  require(SUCCEEDED(list->setString(approved, language, u"Rejected")));
  EXPECT_TRUE(isRefused());
  EXPECT_EQ(stored(), StringListValue());
  EXPECT_FALSE(choose("Approved"));

  ASSERT_TRUE(choose("Rejected"));
  require(SUCCEEDED(list->removeStringByID(approved)));
  EXPECT_TRUE(isRefused());
  EXPECT_EQ(stored(), StringListValue());

  ASSERT_TRUE(choose("Draft"));
  require(SUCCEEDED(list->appendString(language, u"Approved", &approved)));
  EXPECT_TRUE(contents.SaveChanges());
  EXPECT_EQ(stored(), StringListValue{draft});

  // A template may bring a new row. The others show their lists as these are then.
  const auto entries = newListPack();
  entries->listAppendPack(packs::record("GUID"_fcc, CXString(press_field_uid::kCaptionWriter.toString()), "FTyp"_fcc,
                                        BaseType::kString, "Valu"_fcc, CXString("Ann"), "FilM"_fcc, int32_t{1}));
  CRefPtr<CPrefsFieldList> values;
  ASSERT_TRUE(CPrefsFieldList::createFieldList(desk.window->GetSession(), false, entries, values.out()));
  require(SUCCEEDED(list->removeStringByID(draft)) && SUCCEEDED(list->appendString(language, u"Urgent", &draft)));
  contents.ApplyMetadataTemplate(*values);
  ASSERT_TRUE(contents.FindRow(press_field_uid::kCaptionWriter));
  ASSERT_TRUE(choose("Approved"));
  EXPECT_TRUE(contents.SaveChanges());
  EXPECT_EQ(stored(), StringListValue{approved});

  // Whoever is asked about a new value hears which one it is.
  ASSERT_TRUE(choose("(none)"));
  ShownItems others(contents.GetCollectionData(), LayoutKind::kRecords);
  others.assign({record});
  require(SUCCEEDED(list->appendString(language, u"Late", &approved)) &&
          others.only()->write(kStatus, StringListValue{approved}) && others.only()->store());
  CXString question;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    question = dialog.GetItemText(kMessageText);
    clickItem(dialog, kCancelButton);
  });
  EXPECT_FALSE(contents.SaveChanges());
  EXPECT_THAT(question.toUtf8(), testing::HasSubstr("Late"));
  EXPECT_EQ(stored(), StringListValue{approved});
}

TEST(ListChanges, AValueThatOneCatalogLacksReplacesNoneOfTheOthers) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::vector<std::string> paths{folder / "First.kcf", folder / "Second.kcf"};
  for (const std::string& path : paths) {
    records_testing::OpenCatalog catalog(path);
    require(addPlugInFields(catalog.catalog));
    catalog.add("a");
    catalog.collection->close();
  }
  InfoDesk desk(paths);
  CInfoContents& contents = desk.contents();
  desk.show({0, 1});
  const ShownItems& items = contents.GetShownItems();
  const auto add = [&](size_t catalog, const CXString& text) {
    CInterfacePtr<IStringListTable> list;
    int32_t id = 0;
    require(SUCCEEDED(items.catalogs()[catalog]->layout->getStringListTable(kStatus, nullptr, list.out())) &&
            SUCCEEDED(list->appendString(oiuGetModuleDefaultLanguage(), text, &id)));
    return id;
  };
  add(0, u"Approved");
  contents.ReloadValues();
  const auto saves = [&] {
    auto& popup = dynamic_cast<CUI_PopupMenu&>(*contents.FindRow(kStatus)->GetEditor());
    int16_t item = popup.CountItemsInMenu();
    while (item > 0 && popup.GetMenuItemText_Unicode(item) != u"Approved") --item;
    popup.SetControlVal(item, false);
    const ErrorSilencer seen;
    return item > 0 && contents.SaveChanges();
  };
  const auto countStored = [&] {
    return std::ranges::count_if(items.ids(), [&](const tRecordRec& id) {
      return items.fetch(id)->read(kStatus, BaseType::kStringList).has_value();
    });
  };
  EXPECT_FALSE(saves());
  EXPECT_EQ(countStored(), 0);
  add(1, u"Approved");
  EXPECT_TRUE(saves());
  EXPECT_EQ(countStored(), 2);
}

}  // namespace
