// Labels and ratings of records from catalogs with different lists.
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/shell/commands.h"
#include "interfaces/database/string_list_table.h"
#include "tests/support/test_resources.h"

namespace {

using namespace info_testing;
using records_testing::OpenCatalog;

constexpr uint8_t kAnyLanguage = 0;
constexpr int32_t kBuiltInLabels = 8;
// The text that the list holds for the label shown as Red in the menu. The test reads the lists
// directly and therefore compares with this.
constexpr char kRed[] = "-34453";

// Creates a catalog with one record and appends the given texts behind those that its label and
// rating lists already have.
void make(const std::string& path, const std::vector<CXString>& labels, const std::vector<CXString>& ratings) {
  OpenCatalog catalog(path);
  const auto append = [&](const GUID& field, const std::vector<CXString>& texts) {
    CInterfacePtr<IStringListTable> list;
    require(SUCCEEDED(catalog.layout->getStringListTable(field, nullptr, list.out())));
    for (const CXString& text : texts) {
      int32_t id = 0;
      require(SUCCEEDED(list->appendString(kAnyLanguage, text, &id)));
    }
  };
  append(record_field_uid::kLabel, labels);
  append(record_field_uid::kRating, ratings);
  catalog.add("a");
  catalog.collection->close();
}

/// Has another label come first, as in a catalog whose labels people have chosen themselves.
void insertFirstLabel(const std::string& path, const CXString& label) {
  const OpenCatalog catalog(path, /*create=*/false);
  CInterfacePtr<IStringListTable> list;
  int32_t id = 0;
  require(SUCCEEDED(catalog.layout->getStringListTable(record_field_uid::kLabel, nullptr, list.out())) &&
          SUCCEEDED(list->insertStringAt(kAnyLanguage, label, 0, &id)));
  catalog.collection->close();
}

// Sets labels and ratings by menu command on two records whose catalogs order their lists
// differently. Each command must give both records the same text, whatever its place or ID in
// either list.
TEST(Marks, MeanTheSameInEveryCatalog) {
  // Qt reads this variable when the application object is created, so it is set first. The 0
  // leaves a platform that the environment already names as it is.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const TempFolder folder;
  make(folder / "a.kcf", {u"Urgent"}, {});
  make(folder / "b.kcf", {u"Private", u"Urgent"}, {u"0"});
  // Now the first catalog has Private before the built-in labels and the second has it behind
  // them, so one position means different labels in the two.
  insertFirstLabel(folder / "a.kcf", u"Private");
  InfoDesk desk({folder / "a.kcf", folder / "b.kcf"});
  desk.show({0, 1});
  CRecordView& view = *desk.window->GetCurrentRecordView();
  const CCollectionData& data = desk.contents().GetCollectionData();
  const auto marks = [&](const GUID& field) {
    std::vector<std::string> texts;
    for (const tRecordRec& record : data.GetSelectedRecords()) {
      int32_t id = 0;
      data.GetAssetTag(record).as<IAssetInformation>()->getStringListValue(field, &id);
      // An ID counts only within the list of the record's own catalog, so each one is looked up
      // there.
      const auto list = data.GetValueList(field, record.catalogID);
      texts.push_back(std::ranges::find(list, id, &tValueListEntry::id)->text.toUtf8());
    }
    return texts;
  };
  // Private is item 1, the eight built-in labels follow as 2 to 9, and Urgent is item 8 + 2 = 10.
  for (const auto& [label, number] : {std::pair("Private", 1), {"Urgent", kBuiltInLabels + 2}}) {
    EXPECT_EQ(CXString(labelMenuItems(data).at(number).text), label);
    view.HandleCommand(kCmd_LabelFirst + number);
    EXPECT_EQ(marks(record_field_uid::kLabel), (std::vector<std::string>{label, label}));
  }
  // The list of one catalog begins with another label, so the same colours have other places there.
  EXPECT_EQ(CXString(labelMenuItems(data).at(2).text), "Red");
  view.HandleCommand(kCmd_LabelFirst + 2);
  EXPECT_EQ(marks(record_field_uid::kLabel), (std::vector<std::string>{kRed, kRed}));
  // The second catalog has one rating more than the first, yet both records must end up with the
  // same one.
  view.HandleCommand(kCmd_RatingFirst + 4);
  EXPECT_EQ(marks(record_field_uid::kRating), (std::vector<std::string>{"4", "4"}));

  // Somebody else adds a label while the menu is open.
  const int32_t first = data.GetCatalogIDs().front();
  CXString name;
  CInterfacePtr<IStringListTable> labels;
  ASSERT_TRUE(
      SUCCEEDED(data.GetSuperCollection()->getStringEnum(first, record_field_uid::kLabel, &name, labels.out())));
  // Building the items here stands for opening the menu, so it has to come before the insertion
  // below.
  EXPECT_EQ(CXString(labelMenuItems(data).at(1).text), "Private");
  int32_t id = 0;
  ASSERT_TRUE(SUCCEEDED(labels->insertStringAt(kAnyLanguage, u"Rejected", 0, &id)));
  // The list of the first catalog now begins with Rejected, but item 1 must still mean Private, as
  // the menu showed it.
  view.HandleCommand(kCmd_LabelFirst + 1);
  EXPECT_EQ(marks(record_field_uid::kLabel), (std::vector<std::string>{"Private", "Private"}));
}

}  // namespace
