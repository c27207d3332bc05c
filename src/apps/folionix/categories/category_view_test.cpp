#include "apps/folionix/categories/category_view.h"

#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>

#include <thread>

#include "apps/folionix/categories/category_files.h"
#include "apps/folionix/categories/category_search.h"
#include "apps/folionix/categories/category_test_support.h"
#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/records/record_drag.h"
#include "apps/folionix/shell/commands.h"
#include "base/util/scope_guard.h"
#include "framework/commander/commands.h"
#include "interfaces/catalog/catalog_properties.h"
#include "model/files/collection_spec.h"
#include "platform/system/file_system.h"
#include "services/preferences/application_preferences.h"
#include "tests/support/late_input.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using categories_testing::Catalog;
using categories_testing::FixedData;
using categories_testing::Pane;
using records_testing::require;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;
using testing::UnorderedElementsAre;

class CategoryViewTest : public GuiTest {
 protected:
  CategoryViewTest() {
    zoo.addIn("tom", "Animals:Cats");
    zoo.addIn("rex", "Animals:Dogs");
    zoo.category("Places");
    stray = zoo.add("stray");
  }

  const TempFolder folder;
  const records_testing::StartedModel model;
  Catalog zoo{folder / "Zoo.kcf"};
  int32_t stray = 0;
};

TEST_F(CategoryViewTest, BrowsesWithMouseAndKeysAndFindsTheRecordsOfACategory) {
  Pane pane(*this, {&zoo});
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Animals", " Places"));
  pane.clickArrow("Animals");
  pane.clickRow("Cats");
  pressKey("Return");
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Animals", "  Cats", "  Dogs", " Places"));
  EXPECT_THAT(pane.found(), ElementsAre("tom"));

  pressKey("Shift+Down");
  EXPECT_THAT(pane.selected(), ElementsAre("Cats", "Dogs"));
  EXPECT_EQ(pane.view->GetStatusItem()->GetText().toUtf8(), "4 categories (2 selected)");
  for (const auto& [flags, count] : {std::pair(0, 0u), std::pair(search_flag::kAllSelectedCategories, 2u)}) {
    pane.collection->findRecords(*categories::queriesForSelection(pane.outline(), flags), tQueryCombine::kReplace);
    EXPECT_EQ(pane.found().size(), count);
  }

  pane.clickArrow("Animals");
  EXPECT_THAT(pane.selected(), ElementsAre());
  typeText(u"pl");
  EXPECT_THAT(pane.selected(), ElementsAre("Places"));

  zoo.category("! Unassigned");
  pane.clickRow("!");
  pane.run(kCmd_FindCategoryRecords);
  EXPECT_THAT(pane.found(), ElementsAre("stray"));
}

TEST_F(CategoryViewTest, FollowsAWorkerAndKeepsTheSelectionOnItsCategory) {
  Pane pane(*this, {&zoo});
  pane.clickRow("Places");
  std::jthread([&] {
    for (int number = 100; number < 200; ++number) zoo.category("Box " + std::to_string(number));
  }).join();
  EXPECT_EQ(pane.rows().size(), 103u);
  pressKey("Up");
  EXPECT_THAT(pane.selected(), ElementsAre("Box 199"));
  EXPECT_GT(pane.tree().GetTopRow(), 80);

  ASSERT_EQ(zoo.tree->deleteCategory(zoo.category("Box 199")), S_OK);
  EXPECT_THAT(pane.selected(), ElementsAre());
  // This report is still on its way when the view goes.
  zoo.category("Late");
}

TEST_F(CategoryViewTest, AClickThatHadToWaitHitsWhatWasSeenThen) {
  Pane pane(*this, {&zoo});
  gui::Widget& tree = *pane.tree().GetPlatformWindow();
  const gui::Point place = pane.pointOn("Places");
  const auto see = [&] { tree.grab(); };  // Painting may wait for longer than the test.
  see();
  const auto before = momentOfClick();
  zoo.category("Birds");
  ASSERT_THAT(pane.rows(), ElementsAre("Zoo", " Animals", " Birds", " Places"));
  see();
  clickLate(tree, place, before);
  EXPECT_THAT(pane.selected(), ElementsAre("Places"));
  click(tree, place);
  EXPECT_THAT(pane.selected(), ElementsAre("Birds"));
}

TEST_F(CategoryViewTest, CreatesRenamesAndDeletesInSightOfASecondWindow) {
  Pane other(*this, {&zoo});
  Pane pane(*this, {&zoo});
  pane.clickRow("Zoo");
  pane.run(kCmd_NewCategory);
  ASSERT_TRUE(pane.tree().IsEditing());
  typeText(u"Plants");
  pressKey("Return");
  EXPECT_THAT(other.rows(), ElementsAre("Zoo", " Animals", " Places", " Plants"));
  EXPECT_EQ(pane.found().size(), 3u) << "the key that ends the edit must not start a find";

  pressKey("F2");
  typeText(u"Mistake");
  pressKey("Escape");
  EXPECT_THAT(pane.selected(), ElementsAre("Plants"));
  EXPECT_FALSE(pane.tree().IsEditing());

  pane.clickRow("Animals");
  pane.run(kCmd_DuplicateCategories);
  pressKey("Escape");
  pane.run(kCmd_ShowOriginalCategories);
  EXPECT_THAT(pane.selected(), ElementsAre("Animals"));
  pane.run(kCmd_ShowRelatedCategories);
  EXPECT_THAT(pane.selected(), ElementsAre("Animals (related)"));

  EXPECT_EQ(pane.editsNotStarted, 0);
  pane.clickRow("Zoo");
  pressKey("F2");
  pane.settle();
  pane.tree().HandleCommand(kCmd_RenameCategory);
  EXPECT_EQ(pane.editsNotStarted, 2) << "a name that is typed now is for nothing in the tree";

  pane.clickRow("Animals");
  pressKey("F2");
  typeText(u"Bea");
  pane.settle();
  const CategoryRow animals = pane.row("Animals");
  EXPECT_TRUE(CategoryEditor(pane.collection->peekPictaraSession(), animals.section)
                  .Delete(animals.key.categoryID, DeletionMode::kFromCatalog, nullptr));
  EXPECT_THAT(other.rows(), ElementsAre("Zoo", " Places", " Plants"));
  pane.settle();
  typeText(u"sts");
  pressKey("Return");
  pane.settle();
  EXPECT_FALSE(pane.tree().IsEditing());
  EXPECT_EQ(pane.refusedName, "Beasts");
}

TEST_F(CategoryViewTest, KeepsTheNameThatOthersHaveGivenWhileOneWasTyped) {
  Pane pane(*this, {&zoo});
  pane.clickRow("Animals");
  pressKey("F2");
  typeText(u"Beasts");
  const CategoryRow animals = pane.row("Animals");
  ASSERT_EQ(animals.section->GetCategories()->renameCategory(animals.key.categoryID, "Creatures"), S_OK);
  pressKey("Return");
  pane.settle();
  EXPECT_EQ(pane.refusedName, "Beasts");
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Creatures", " Places"));
}

TEST_F(CategoryViewTest, DeleteAsksFirstAndNamesStayUniqueOnRequest) {
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_EQ(zoo.catalog->getPropertiesObject(properties.out()), S_OK);
  ASSERT_EQ(properties->setKeepCategoryNamesUnique(true), S_OK);
  ASSERT_EQ(properties->save(), S_OK);
  Pane pane(*this, {&zoo});
  pane.clickRow("Places");
  EXPECT_EQ(pane.tree().IsCommandEnabled(kCmd_RemoveCategories), false);
  bool asked = false;
  const WhenDialogShows user([&](CUI_Dialog& question) {
    asked = true;
    constexpr int32_t kCancelIsFirst = 1;
    clickItem(question, kCancelIsFirst);
  });
  pressKey("Delete");
  EXPECT_TRUE(runUntil([&] { return asked && !dlgIsVisible(); }));
  CategoryEditor editor(pane.collection->peekPictaraSession(), pane.row("Zoo").section);
  EXPECT_TRUE(editor.Create(kRootCategory, "Cats") && editor.Create(kRootCategory, "Cats"));
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Animals", " Cats 1", " Cats 2", " Places"));

  pane.tree().SelectEntries(categories::findContaining(pane.outline(), "o"));
  EXPECT_THAT(pane.selected(), UnorderedElementsAre("Zoo", "Dogs"));
  EXPECT_THAT(pane.rows(), IsSupersetOf({"  Dogs"}));
}

TEST_F(CategoryViewTest, NamesRelatedCategoriesElsewhereThatGoWithADeletedOne) {
  int32_t related = 0;
  ASSERT_EQ(zoo.tree->createRelatedCategory(zoo.category("Places"), zoo.category("Animals:Dogs"), "Kennel", &related),
            S_OK);
  ASSERT_EQ(zoo.tree->createRelatedCategory(zoo.category("Animals"), zoo.category("Animals:Dogs"), "Hounds", &related),
            S_OK);
  Pane pane(*this, {&zoo});
  const CategoryRow places = pane.row("Places");
  CategoryEditor(pane.collection->peekPictaraSession(), places.section)
      .Delete(places.key.categoryID, DeletionMode::kFromView, nullptr);
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Animals")) << "It must also be named where it is hidden.";
  pane.clickRow("Animals");
  std::string asked;
  const WhenDialogShows user([&](CUI_Dialog& question) {
    for (const tDialogItemRec& item : question.GetDescription().items) {
      if (item.type == DialogItemKind::kStatic) asked += question.GetItemText(item.id).toUtf8();
    }
    constexpr int32_t kCancelIsFirst = 1;
    clickItem(question, kCancelIsFirst);
  });
  pressKey("Delete");
  EXPECT_TRUE(runUntil([&] { return !asked.empty() && !dlgIsVisible(); }));
  EXPECT_THAT(asked, AllOf(HasSubstr("Places:Kennel"), Not(HasSubstr("Dogs")), Not(HasSubstr("Hounds"))));
}

TEST_F(CategoryViewTest, DeletesNothingThatOthersPutThereWhileItAsks) {
  constexpr int32_t kOnlyButton = 1;
  constexpr int32_t kDelete = 2;
  Pane pane(*this, {&zoo});
  pane.clickRow("Places");
  const int32_t places = pane.row("Places").key.categoryID;
  const int32_t animals = pane.row("Animals").key.categoryID;
  bool isTold = false;
  std::optional<WhenDialogShows> next;
  const WhenDialogShows user([&](CUI_Dialog& question) {
    EXPECT_EQ(zoo.tree->moveCategory(animals, places), S_OK);
    next.emplace([&](CUI_Dialog& message) {
      isTold = true;
      clickItem(message, kOnlyButton);
    });
    clickItem(question, kDelete);
  });
  pressKey("Delete");
  EXPECT_TRUE(runUntil([&] { return isTold && !dlgIsVisible(); }));
  int32_t parent = 0;
  EXPECT_EQ(zoo.tree->getParent(animals, &parent), S_OK);
  EXPECT_EQ(parent, places);
}

TEST_F(CategoryViewTest, DropsMoveWithinACatalogAndCopyIntoAnother) {
  Catalog farm(folder / "Farm.kcf");
  Pane other(*this, {&farm});
  Pane pane(*this, {&zoo});
  pane.clickArrow("Animals");
  EXPECT_EQ(pane.drop(pane.drag("Animals"), "Cats"), gui::kDropNone);
  EXPECT_EQ(pane.drop(pane.drag("Dogs"), "Places"), gui::kDropMove);
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " Animals", "  Cats", " Places", "  Dogs"));

  // Both catalogs are the first of their windows, and yet not the same.
  FixedData animals = pane.drag("Animals");
  EXPECT_EQ(other.drop(animals, "Farm"), gui::kDropCopy);
  other.outline().ExpandAll();
  EXPECT_THAT(other.rows(), ElementsAre("Farm", " Animals", "  Cats"));
  EXPECT_EQ(pane.rows().size(), 5u);

  animals.bytes.front() ^= 1;
  EXPECT_EQ(other.drop(animals, "Farm"), gui::kDropNone) << "of another process";
  const FixedData ofClosedTree = Pane(*this, {&zoo}).drag("Places");
  EXPECT_EQ(other.drop(ofClosedTree, "Farm"), gui::kDropNone);
}

TEST_F(CategoryViewTest, DroppedRecordsAndFilesGoIntoTheCategory) {
  Pane pane(*this, {&zoo});
  const CategoryKey places = pane.row("Places").key;
  const std::array dragged{tRecordRec{places.catalogID, stray}};
  const FixedData records(recordDragFormat(), packRecords(dragged, pane.collection->getID()));
  const FixedData foreign(recordDragFormat(), packRecords(dragged, pane.collection->getID() + 1));
  EXPECT_EQ(pane.drop(foreign, "Places"), gui::kDropNone);
  EXPECT_EQ(pane.drop(records, "Zoo"), gui::kDropNone);
  EXPECT_EQ(pane.drop(records, "Places"), gui::kDropCopy);
  pane.clickRow("Places");
  pane.run(kCmd_FindCategoryRecords);
  EXPECT_THAT(pane.found(), ElementsAre("stray"));

  const FixedData files(gui::kFormatFiles, gui::packFileList(std::array{std::string("/pictures/a.jpg")}));
  EXPECT_EQ(pane.drop(files, "Places"), gui::kDropCopy);
  EXPECT_EQ(pane.cataloged, std::pair(std::vector<CXString>{"/pictures/a.jpg"}, places));
}

TEST_F(CategoryViewTest, TabsFollowTheMasterCategoriesOfAllCatalogs) {
  Catalog farm(folder / "Farm.kcf");
  farm.category("Words:Hay");
  Pane pane(*this, {&zoo, &farm});
  const auto rename = [&](Catalog& catalog, const CXString& from, const CXString& to) {
    const auto section = pane.row(&catalog == &zoo ? "Zoo" : "Farm").section;
    EXPECT_TRUE(CategoryEditor(pane.collection->peekPictaraSession(), section).Rename(catalog.category(from), to));
  };
  rename(zoo, "Places", "$Places");
  rename(zoo, "Animals", "$Keywords");
  EXPECT_THAT(pane.tabs(), ElementsAre("$All", "$Keywords"));
  pane.view->ShowTab("$keywords");
  EXPECT_THAT(pane.rows(), ElementsAre("Farm", "Zoo", " Cats", " Dogs"));

  zoo.category("$Keywords:Bats");
  zoo.category("Elsewhere");
  ASSERT_EQ(zoo.tree->moveCategory(zoo.category("$Places"), zoo.category("$Keywords")), S_OK);
  ASSERT_EQ(zoo.tree->moveCategory(zoo.category("$Keywords:Dogs"), kTopLevelCategory), S_OK);
  EXPECT_THAT(pane.rows(), ElementsAre("Farm", "Zoo", " $Places", " Bats", " Cats"));

  const CTreeView* tree = &pane.tree();
  rename(zoo, "$Keywords", "$Sources");
  EXPECT_THAT(pane.tabs(), ElementsAre("$All", "$Sources"));
  EXPECT_EQ(&pane.tree(), tree);

  pane.view->ShowTab("$All");
  rename(farm, "Words", "$Sources");
  pane.view->ShowTab("$Sources");
  EXPECT_THAT(pane.rows(), ElementsAre("Farm", " Hay", "Zoo", " $Places", " Bats", " Cats"));

  ASSERT_EQ(farm.tree->deleteCategory(farm.category("$Sources")), S_OK);
  rename(zoo, "$Sources", "Sources");
  EXPECT_THAT(pane.tabs(), ElementsAre("$All"));
  EXPECT_THAT(pane.rows(), ElementsAre("Farm", "Zoo", " Dogs", " Elsewhere", " Sources"));
}

TEST_F(CategoryViewTest, RestoresItsTabAndWhatWasExpandedAndHidden) {
  ASSERT_EQ(zoo.tree.as<ICategories2>()->makeMasterCategory(zoo.category("$Keywords"), true), S_OK);
  CInterfacePtr<IPack> layout;
  CCollectionSpec spec;
  Pane first(*this, {&zoo});
  first.clickArrow("Animals");
  const CategoryRow dogs = first.row("Dogs");
  CategoryEditor(first.collection->peekPictaraSession(), dogs.section)
      .Delete(dogs.key.categoryID, DeletionMode::kFromView, nullptr);
  first.view->ShowTab("$Keywords");
  ASSERT_TRUE(first.view->GetLayout(layout.out()));
  first.view->SaveState(&spec);

  Pane pane(*this, {&zoo}, layout);
  pane.view->RestoreState(spec);
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo"));
  pane.view->ShowTab("$All");
  EXPECT_THAT(pane.rows(), ElementsAre("Zoo", " $Keywords", " Animals", "  Cats", " Places"));

  pane.run(kCmd_ShowAllCategories);
  pane.view->SaveState(&spec);
  EXPECT_TRUE(spec.categoryCollection.empty()) << "categories that come later must appear too";
}

TEST_F(CategoryViewTest, TellsWhatIsHiddenInTheOrderOfTheCatalogs) {
  Catalog farm(folder / "Farm.kcf");
  CCollectionSpec spec;
  Pane first(*this, {&zoo, &farm});
  const CategoryRow places = first.row("Places");
  CategoryEditor(first.collection->peekPictaraSession(), places.section)
      .Delete(places.key.categoryID, DeletionMode::kFromView, nullptr);
  const auto shown = first.rows();
  first.view->SaveState(&spec);
  ASSERT_EQ(spec.categoryCollection.size(), 2u);
  EXPECT_FALSE(spec.categoryCollection[0].empty());
  EXPECT_TRUE(spec.categoryCollection[1].empty()) << "Farm comes first only by its name";
  Pane again(*this, {&zoo, &farm});
  again.view->RestoreState(spec);
  EXPECT_EQ(again.rows(), shown);
}

TEST_F(CategoryViewTest, NamesakesAreCopiedIntoFoldersOfTheirOwn) {
  std::vector<int32_t> ids;
  for (const char* path : {"2019:Summer", "2020:summer", "2020:Sea", "2019:Sun:Rome", "2020:Sun:Rome"}) {
    ids.push_back(zoo.category(path));
  }
  const Pane pane(*this, {&zoo});
  std::vector<CategoryKey> keys;
  for (const int32_t id : ids) keys.push_back({id, pane.outline().GetSections().front()->GetCatalogID()});
  pane.tree().SelectEntries(keys);
  std::vector<std::string> names;
  for (const auto& each : categories::foldersOfSelection(pane.outline())) names.push_back(each.name.toUtf8());
  EXPECT_THAT(names, UnorderedElementsAre("2019 Summer", "2020 summer", "Sea", "2019 Sun Rome", "2020 Sun Rome"));
}

TEST_F(CategoryViewTest, NamesakesThatAreCopiedLaterGetFoldersOfTheirOwn) {
  Catalog farm(folder / "Farm.kcf");
  const int32_t klein = zoo.category("Klein:Emma");
  const int32_t schulz = zoo.category("Schulz:Emma");
  const int32_t atFarm = farm.category("Schulz:Emma");
  const Pane pane(*this, {&zoo, &farm});
  const int32_t zooID = pane.row("Zoo").key.catalogID;
  const int32_t farmID = pane.row("Farm").key.catalogID;
  const TempFolder target;
  const auto copy = [&](const CategoryKey& key) {
    pane.tree().SelectEntries(std::array{key});
    require(categories::copySelectedAssets(pane.collection->peekPictaraSession(), pane.outline(), target.path()));
    auto names = platform::listFolder(target.path()).value();
    std::ranges::sort(names);
    return names;
  };
  EXPECT_THAT(copy({klein, zooID}), ElementsAre("Emma"));
  EXPECT_THAT(copy({schulz, zooID}), ElementsAre("Emma", "Schulz Emma"));
  EXPECT_THAT(copy({atFarm, farmID}), ElementsAre("Emma", "Farm Schulz Emma", "Schulz Emma"));
  for (const CategoryKey& again : {CategoryKey{klein, zooID}, {schulz, zooID}, {atFarm, farmID}}) {
    EXPECT_EQ(copy(again).size(), 3u);
  }
  platform::createFolders(target / "Klein");
  EXPECT_EQ(copy({zoo.category("Klein"), zooID}).size(), 4u) << "a folder that the user has made is used";

  // Sticks take no marks.
  const char* const stick = target.path().c_str();
  if (::unshare(CLONE_NEWNS) != 0 || ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
      ::mount("stick", stick, "ramfs", 0, nullptr) != 0) {
    GTEST_SKIP() << "may not mount";
  }
  const ScopeGuard unmount([&] { ::umount2(stick, MNT_DETACH); });
  EXPECT_THAT(copy({schulz, zooID}), ElementsAre("Emma"));
  for (int time = 0; time < 2; ++time) EXPECT_THAT(copy({klein, zooID}), ElementsAre("Emma", "Klein Emma"));
}

TEST(CategoryFolderName, NeverLeadsOutOfItsParent) {
  for (const auto& [name, folder] :
       {std::pair("", "_"), {".", "_"}, {"..", "__"}, {"../a\\b", ".._a_b"}, {"Who? Me: 5*", "Who_ Me_ 5_"}}) {
    EXPECT_EQ(categories::folderNameFor(name).toUtf8(), folder);
  }
}

}  // namespace
