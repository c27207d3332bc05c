#include <gmock/gmock.h>

#include <random>

#include "apps/folionix/categories/category_search.h"
#include "apps/folionix/categories/category_test_support.h"
#include "apps/folionix/records/record_drag.h"
#include "base/values/id_list_access.h"
#include "framework/commander/commands.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/table.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/notify/update_source.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"

namespace {

using categories_testing::Catalog;
using categories_testing::FixedData;
using categories_testing::Pane;
using records_testing::require;
using testing::ElementsAre;

class CategoryDrops : public GuiTest {
 protected:
  CategoryDrops() {
    tom = zoo.addIn("tom", "Animals:Cats");
    zoo.category("Animals:Dogs");
    zoo.category("Places");
  }

  static FixedData dragged(const Pane& pane, const std::vector<CategoryKey>& keys) {
    pane.tree().SelectEntries(keys);
    FixedData data(gui::registerDataFormat("Cat6"), {});
    require(SUCCEEDED(pane.tree().GetIDataObject()->GetData(data.format, &data.bytes)));
    return data;
  }
  static FixedData dragged(const Pane& pane, std::span<const int32_t> ids) {
    std::vector<tRecordRec> records;
    for (const int32_t id : ids) records.push_back({pane.row("Zoo").key.catalogID, id});
    return {recordDragFormat(), packRecords(records, pane.collection->getID())};
  }
  std::vector<int32_t> recordsIn(const Pane& pane, const CategoryKey& category) const {
    pane.outline().selection().clear();
    pane.outline().selection().add(category);
    require(pane.collection->findRecords(*categories::queriesForSelection(pane.outline(), 0), tQueryCombine::kReplace));
    CInterfacePtr<IUnsortedIDList> pairs;
    int32_t count = 0;
    require(pane.collection->countRecords(&count));
    if (count == 0) return {};
    require(SUCCEEDED(pane.collection->peekIAssetTagSuperCollection()->getCatalogRecordIDs(0, 2 * count, pairs.out())));
    std::vector<int32_t> ids;
    const auto values = id_lists::read(pairs).value();
    for (size_t i = 1; i < values.size(); i += 2) ids.push_back(values[i]);
    std::ranges::sort(ids);
    return ids;
  }

  const TempFolder folder;
  const records_testing::StartedModel model;
  Catalog zoo{folder / "Zoo.kcf"};
  int32_t tom = 0;
};

TEST_F(CategoryDrops, ABranchKeepsItsShapeAndArrivesOnce) {
  Catalog farm(folder / "Farm.kcf");
  Pane other(*this, {&farm});
  Pane pane(*this, {&zoo});
  pane.outline().ExpandAll();
  const FixedData branch = dragged(pane, {pane.row("Cats").key, pane.row("Animals").key});
  EXPECT_EQ(other.drop(branch, "Farm"), gui::kDropCopy);
  other.outline().ExpandAll();
  EXPECT_THAT(other.rows(), ElementsAre("Farm", " Animals", "  Cats", "  Dogs"));
  EXPECT_EQ(pane.drop(branch, "Places"), gui::kDropMove);
  pane.outline().ExpandAll();
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Places", "  Animals", "   Cats", "   Dogs"));
}

TEST_F(CategoryDrops, ABranchArrivesWholeWhereItsNamesAreTaken) {
  Catalog farm(folder / "Farm.kcf");
  farm.category("Cats");
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_EQ(farm.catalog->getPropertiesObject(properties.out()), S_OK);
  ASSERT_EQ(properties->setKeepCategoryNamesUnique(true), S_OK);
  ASSERT_EQ(properties->save(), S_OK);
  Pane other(*this, {&farm});
  Pane pane(*this, {&zoo});
  EXPECT_EQ(other.drop(pane.drag("Animals"), "Farm"), gui::kDropCopy);
  other.outline().ExpandAll();
  EXPECT_THAT(other.rows(), ElementsAre("Farm", " Animals", "  Cats 1", "  Dogs", " Cats"));
}

TEST_F(CategoryDrops, MasterCategoriesOfTwoCatalogsBecomeOne) {
  Catalog farm(folder / "Farm.kcf");
  for (Catalog* catalog : {&zoo, &farm}) {
    const int32_t master = catalog->category("$Categories");
    ASSERT_EQ(catalog->tree.as<ICategories2>()->makeMasterCategory(master, true), S_OK);
  }
  zoo.category("$Categories:Italy:Rome");
  zoo.category("$Categories:Norway");
  farm.category("$Categories:Italy:Siena");
  Pane other(*this, {&farm});
  Pane pane(*this, {&zoo});
  for (int time = 0; time < 2; ++time) EXPECT_EQ(other.drop(pane.drag("$Categories"), "Farm"), gui::kDropCopy);
  other.outline().ExpandAll();
  EXPECT_THAT(other.rows(), ElementsAre("Farm", " $Categories", "  Italy", "   Rome", "   Siena", "  Norway"));
}

TEST_F(CategoryDrops, RelatedCategoriesStandForTheCopiesOfTheirOriginals) {
  const int32_t cats = zoo.category("Animals:Cats");
  const int32_t places = zoo.category("Places");
  const auto relate = [&](const CXString& name, int32_t originalID) {
    int32_t id = 0;
    require(SUCCEEDED(zoo.tree->createRelatedCategory(places, originalID, name, &id)));
  };
  relate("Cats at home", cats);
  relate("Known there", zoo.category("Known"));
  relate("Unknown there", zoo.category("Unknown"));
  Catalog farm(folder / "Farm.kcf");
  const int32_t known = farm.category("Known");
  farm.category("Other:Unknown");
  Pane other(*this, {&farm});
  Pane pane(*this, {&zoo});
  pane.outline().ExpandAll();
  EXPECT_EQ(other.drop(dragged(pane, {pane.row("Places").key, pane.row("Animals").key}), "Farm"), gui::kDropCopy);
  other.outline().ExpandAll();
  const auto originalOf = [&](const char* name) {
    int32_t id = 0;
    bool related = false;
    require(SUCCEEDED(farm.tree->getAliasOriginal(other.row(name).key.categoryID, &id, &related)));
    return related ? id : 0;
  };
  EXPECT_EQ(originalOf("Cats at home"), farm.category("Animals:Cats"));
  EXPECT_EQ(originalOf("Known there"), known);
  EXPECT_EQ(originalOf("Unknown there"), 0);
}

TEST_F(CategoryDrops, RecordsGoIntoTheMarkedCategoryPastThoseThatHaveGone) {
  Pane pane(*this, {&zoo});
  const int32_t gone = zoo.add("gone");
  const FixedData records = dragged(pane, std::array{gone, tom});
  require(SUCCEEDED(zoo.tag(gone)->deleteRecord()));
  const CategoryKey places = pane.row("Places").key;
  const gui::DragState state{pane.tree().GetPlatformWindow()->toScreen(pane.pointOn("Places")), 0, gui::kDropCopy};
  pane.tree().GetDropTarget()->dragEnter(records, state);
  zoo.category("New folder");
  Pane::settle();
  EXPECT_EQ(pane.tree().GetDropTarget()->drop(records, state), gui::kDropCopy);
  EXPECT_EQ(recordsIn(pane, places), std::vector{tom});
}

/// Else the rest of the records would be left out without a word.
TEST_F(CategoryDrops, TheWindowStaysOpenUntilAllRecordsHaveTheirCategory) {
  struct Listener final : ComObject<INotifyTableRecords> {
    HRESULT recordAdded(int32_t) override { return S_OK; }
    HRESULT recordUpdated(int32_t) override {
      mayClose |= !CSelectionHelper::IsSelectionHelperRunning();
      ++updates;
      return S_OK;
    }
    HRESULT recordDeleted(int32_t) override { return S_OK; }
    int updates = 0;
    bool mayClose = false;
  };
  Pane pane(*this, {&zoo});
  CInterfacePtr<ITable> records;
  ASSERT_OK(zoo.database->getTable(table_name::kAssetRecords, records.out()));
  const auto listener = makeObject<Listener>();
  const auto source = records.as<IUpdateSource>();
  ASSERT_OK(source->addListener(INotifyTableRecords::kIID, listener));
  EXPECT_EQ(pane.drop(dragged(pane, std::array{tom, zoo.add("kim")}), "Places"), gui::kDropCopy);
  source->removeListener(listener);
  EXPECT_EQ(listener->updates, 2);
  EXPECT_FALSE(listener->mayClose);
  EXPECT_FALSE(CSelectionHelper::IsSelectionHelperRunning());
}

TEST_F(CategoryDrops, TheTreeKeepsCutCopyAndPasteToItself) {
  Pane pane(*this, {&zoo});
  for (const int32_t command : {kCmd_Cut, kCmd_Copy, kCmd_Paste}) {
    EXPECT_EQ(pane.tree().IsCommandEnabled(command), false);
    EXPECT_EQ(pane.tree().DoMenuCommand(command), kCommandHandled);
    EXPECT_FALSE(pane.view->HandleCommand(command)) << "the records may want it when they have the keyboard";
  }
}

TEST_F(CategoryDrops, AClickThatSlipsIsNoDrag) {
  Pane pane(*this, {&zoo});
  pane.tree().SelectEntries(std::array{pane.row("Animals").key, pane.row("Places").key});
  const ZT_Rect animals = pane.tree().GetTextRect(pane.row("Animals"));
  const ZT_Point press(animals.left() + 6, animals.bottom() - 2);
  dragMouse(*pane.tree().GetPlatformWindow(), press, press + ZT_Point(1, 5));
  EXPECT_THAT(pane.selected(), ElementsAre("Animals"));
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Animals", " Places"));
}

TEST_F(CategoryDrops, ADragWithinTheTreeLeavesOthersTheFoldersThatTheyStillCopy) {
  Pane pane(*this, {&zoo});
  pane.tree().SelectEntries(std::array{pane.row("Places").key});
  gui::DataBytes files;
  ASSERT_TRUE(SUCCEEDED(pane.tree().GetIDataObject()->GetData(gui::kFormatFiles, &files)));
  dragMouse(*pane.tree().GetPlatformWindow(), pane.pointOn("Places"), pane.pointOn("Animals"));
  ASSERT_TRUE(runUntil([&] { return pane.tree().WasDragStarted(); }));
  EXPECT_TRUE(platform::isFolder(gui::unpackFileList(files).at(0)));
}

TEST_F(CategoryDrops, AClickThatBringsTheKeyboardBackRenamesNothing) {
  Pane pane(*this, {&zoo});
  const auto wait = [&] {
    bool over = false;
    gui::Timer timer([&] { over = true; });
    timer.startOnce(std::chrono::milliseconds(1500));
    return runUntil([&] { return over || pane.tree().IsEditing(); }) && pane.tree().IsEditing();
  };
  // Unlike clickRow, this lets go while the tree waits for a drag.
  const auto clickPlaces = [&] {
    dragMouse(*pane.tree().GetPlatformWindow(), pane.pointOn("Places"), pane.pointOn("Places"));
    Pane::settle();
  };
  clickPlaces();
  ZT_M_Commander::SwitchTarget(pane.window);
  clickPlaces();
  EXPECT_FALSE(wait());
  clickPlaces();
  EXPECT_TRUE(wait());
}

/// What belongs where, by the rules that people know.
struct Model {
  struct Category {
    int32_t parent = kTopLevelCategory;
    int32_t original = 0;
  };

  bool isBelow(int32_t id, int32_t above) const {
    while (id != kTopLevelCategory && id != above) id = categories.at(id).parent;
    return id == above;
  }
  int32_t originalOf(int32_t id) const { return categories.at(id).original ? categories.at(id).original : id; }
  void erase(int32_t id) {
    std::vector<int32_t> dependents;
    for (const auto& [other, category] : categories) {
      if (category.parent == id || category.original == id) dependents.push_back(other);
    }
    for (const int32_t other : dependents) {
      if (categories.contains(other)) erase(other);
    }
    categories.erase(id);
    records.erase(id);
  }

  std::map<int32_t, Category> categories;
  std::map<int32_t, std::set<int32_t>> records;  ///< By original.
};

TEST_F(CategoryDrops, RandomWorkLeavesEachRecordWhereItBelongs) {
  constexpr size_t kMostRowsInSight = 9;
  Pane pane(*this, {&zoo});
  for (const char* name : {"Animals", "Places"}) require(SUCCEEDED(zoo.tree->deleteCategory(zoo.category(name))));
  std::vector<int32_t> records;
  for (int number = 0; number < 12; ++number) records.push_back(zoo.add(CXString(number)));
  const int32_t catalogID = pane.row("Zoo").key.catalogID;
  Model expected;
  std::mt19937 random(7);
  const auto anyCategory = [&] {
    return std::next(expected.categories.begin(), random() % expected.categories.size())->first;
  };
  const auto anyRecord = [&] { return records[random() % records.size()]; };
  const auto nameOf = [&](int32_t id) { return pane.outline().Describe({id, catalogID})->name; };

  for (int step = 0; step < 300; ++step) {
    SCOPED_TRACE(step);
    pane.outline().ExpandAll();
    pane.tree().Refresh();
    CategoryEditor editor(pane.collection->peekPictaraSession(), pane.row("Zoo").section);
    const CXString newName = CXString::formatted("c%04d", step);
    const uint32_t choice = random() % 20;
    if (expected.categories.size() < 3) {
      const auto id = editor.Create(kRootCategory, newName);
      ASSERT_TRUE(id);
      expected.categories[*id] = {};
      continue;
    }
    const int32_t one = anyCategory();
    if (expected.categories.size() >= kMostRowsInSight || choice < 1) {
      ASSERT_TRUE(editor.Delete(one, DeletionMode::kFromCatalog, nullptr));
      expected.erase(one);
    } else if (choice < 5) {
      const auto id = editor.Duplicate(one);
      ASSERT_TRUE(id && editor.Rename(*id, newName));
      expected.categories[*id] = {expected.categories[one].parent, expected.originalOf(one)};
    } else if (choice < 10) {
      const std::set<int32_t> moved{anyCategory(), anyCategory()};
      std::vector<CategoryKey> keys;
      for (const int32_t id : moved) keys.push_back({id, catalogID});
      const bool possible = expected.categories[one].original == 0 &&
                            std::ranges::none_of(moved, [&](int32_t id) { return expected.isBelow(one, id); });
      EXPECT_EQ(pane.drop(dragged(pane, keys), nameOf(one)), possible ? gui::kDropMove : gui::kDropNone);
      for (const int32_t id : moved) {
        const bool goesAlong =
            std::ranges::any_of(moved, [&](int32_t other) { return other != id && expected.isBelow(id, other); });
        if (possible && !goesAlong) expected.categories[id].parent = one;
      }
    } else if (choice < 16) {
      const std::set<int32_t> some{anyRecord(), anyRecord()};
      EXPECT_EQ(pane.drop(dragged(pane, std::vector(some.begin(), some.end())), nameOf(one)), gui::kDropCopy);
      expected.records[expected.originalOf(one)].insert(some.begin(), some.end());
    } else {
      // As cataloging, imports and Java programs do, which store the category that they are given.
      const int32_t record = anyRecord();
      const auto tag = zoo.tag(record);
      const auto assigned = tag.as<IAssetTagCategories>();
      const bool adds = choice < 18;
      ASSERT_OK(adds ? assigned->addCategory(one) : assigned->removeCategory(expected.originalOf(one)));
      ASSERT_OK(tag->saveRecord());
      auto& members = expected.records[expected.originalOf(one)];
      adds ? void(members.insert(record)) : void(members.erase(record));
    }
    for (const auto& [id, category] : expected.categories) {
      int32_t parent = 0;
      ASSERT_OK(zoo.tree->getParent(id, &parent));
      ASSERT_EQ(parent, category.parent);
      const auto& wanted = expected.records[expected.originalOf(id)];
      ASSERT_EQ(recordsIn(pane, {id, catalogID}), std::vector(wanted.begin(), wanted.end()));
    }
  }
}

}  // namespace
