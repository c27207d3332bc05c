// What goes on in a window while it works, and what it leaves behind when it closes.
#include <fstream>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/preview/preview_test_support.h"
#include "apps/folionix/shell/cataloging_job.h"
#include "apps/folionix/shell/commands.h"
#include "model/catalog/catalog.h"
#include "model/files/collection_file.h"
#include "operations/references/xml_asset_ref.h"
#include "platform/system/file_system.h"
#include "tests/support/test_resources.h"

namespace {

// Makes the bytes of a PNG file. The tests pick sizes that let them tell pictures apart by the
// width the catalog records.
std::vector<uint8_t> plainPicture(int width, int height) {
  return makePicture(quadrantArguments(width, height), "png");
}

// The rig brings the program, a window called owner and the helpers that add and catalog files;
// this class adds what is needed to open and close further windows.
class WorkingWindow : public testing::Test, public PreviewRig {
 protected:
  // Reads the width from the record and not from the picture file, so it changes only when
  // cataloging has written the record anew. The index counts in the order of the view.
  int32_t widthOf(int32_t index) const {
    int32_t width = 0;
    data()
        .GetAssetTag(data().GetRecordAt(index).value())
        .as<IAssetInformation>()
        ->getLong(record_field_uid::kHorizontalPixels, &width);
    return width;
  }

  // The weak pointer has to be taken before DoClose, as the window may not be touched afterwards.
  // The program then runs until the window object is gone, so true also means that the pointer
  // passed in is dead.
  bool close(CCollectionWindow* window) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    return program.runUntil([&] { return alive.expired(); });
  }

  // The file is set before the collection is opened, so that the window already knows it while
  // OpenCollection runs. Null means that the collection could not be opened.
  CCollectionWindow* open(CMultiCatalogCollection* collection, const CCollectionSpec* spec, const CXString& file = {}) {
    auto* window = new CCollectionWindow(&program.application);
    window->SetCollectionFile(file);
    return window->OpenCollection(collection, spec) ? window : nullptr;
  }
};

TEST_F(WorkingWindow, CatalogAgainLeavesItToTheUser) {
  // Enough files that the job is still at work when the commands after it arrive; the check of
  // IsCataloging below relies on that.
  constexpr int32_t kFiles = 40;
  const auto before = plainPicture(40, 20);
  const auto after = plainPicture(60, 30);
  std::vector<std::string> paths;
  // Names run from 100.png to 139.png. With equally many digits, their order as text is also their
  // order as numbers.
  for (int32_t file = 0; file < kFiles; ++file) paths.push_back(addFile(std::to_string(100 + file) + ".png", before));
  catalogFiles();
  // Makes sure of the old width, so that the 60 found at the end can only come from the second
  // cataloging.
  ASSERT_EQ(widthOf(kFiles - 1), 40);
  for (const std::string& path : paths) {
    // Writes over the file that is already cataloged. The stream is a temporary, so the file is
    // complete and closed before the next one is written and before any command runs.
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(after.data()), std::ssize(after));
  }

  owner->DoMenuCommand(kCmd_SelectAll);
  owner->DoMenuCommand(kCmd_RecatalogRecords);
  // Takes the selection away from under the running job. It must have settled at its start which
  // records it works on, or the later ones would keep their width of 40.
  owner->DoMenuCommand(kCmd_DeselectAll);
  EXPECT_EQ(data().CountSelected(), 0);
  EXPECT_TRUE(owner->IsCataloging());
  ASSERT_TRUE(program.runUntil([&] { return !owner->IsCataloging(); }));
  EXPECT_EQ(widthOf(0), 60);
  EXPECT_EQ(widthOf(kFiles - 1), 60);
  // Cataloging again renews the records that are there; added ones would make this 80.
  EXPECT_EQ(data().CountTotalRecords(), kFiles);
}

TEST_F(WorkingWindow, WhatItCatalogsJoinsASearchWithoutBelongingToIt) {
  addFile("red.png", plainPicture(40, 20));
  catalogFiles();
  // Whoever has found everything goes on to see everything.
  ASSERT_TRUE(records().QuickSearch("red"));
  owner->CatalogPaths({addFile("blue.png", plainPicture(60, 30))});
  std::vector<tRecordRec> shown;
  // Waits for both, the end of the job and a second found record. That one is blue.png, which
  // joins although a search for "red" does not match it.
  ASSERT_TRUE(program.runUntil(
      [&] { return !owner->IsCataloging() && owner->GetCollection()->getFoundRecords(&shown) && shown.size() == 2; }));
  // Relies on record numbers that rise: of the two, the higher belongs to blue.png, which was
  // cataloged last.
  const std::vector<tRecordRec> joined{std::ranges::max(shown, {}, &tRecordRec::recordID)};
  // Asked about both records, noLongerFound names just the one that the search would not bring
  // back. Asked about that one alone, it names nothing.
  EXPECT_EQ(owner->GetCollection()->noLongerFound(shown), joined) << "whoever deletes all would lose it unawares";
  EXPECT_TRUE(owner->GetCollection()->noLongerFound(joined).empty()) << "whoever picks it would be warned in vain";
}

TEST_F(WorkingWindow, CompactsNoCatalogInWhichAnotherWindowIsCataloging) {
  constexpr int32_t kFiles = 40;
  const auto picture = plainPicture(40, 20);
  std::vector<CXString> paths;
  for (int32_t file = 0; file < kFiles; ++file) paths.push_back(addFile(std::to_string(file) + ".png", picture));
  CCollectionWindow* other = owner->DuplicateWindow();
  ASSERT_TRUE(other);
  other->CatalogPaths(std::move(paths));
  // Agrees to a dialog that the compact command may show. It has to stay in scope until the
  // command has run.
  const WhenDialogShows agreement([](CUI_Dialog& dialog) { clickItem(dialog, kDialogOK); });
  // Without a job still running in the other window, the command below would meet no conflict and
  // the test would show nothing.
  ASSERT_TRUE(other->IsCataloging());
  owner->DoMenuCommand(kCmd_CompactCatalog);
  ASSERT_TRUE(program.runUntil([&] { return !other->IsCataloging(); }));
  // Counted in the first window although the second cataloged the files, so all 40 records have
  // reached the catalog they share, despite the command in between.
  EXPECT_EQ(data().CountTotalRecords(), kFiles);
  EXPECT_TRUE(close(other));
}

TEST_F(WorkingWindow, ASavedCollectionKeepsItsChangesButNotASearch) {
  for (const char* name : {"a.png", "b.png", "c.png"}) addFile(name, plainPicture(8, 8));
  catalogFiles();
  const TempFolder folder;
  const CXString file = folder / "Best.kfe";
  CCollectionSpec spec;
  ASSERT_TRUE(owner->GetCollectionSpec(&spec) && CCollectionFileMCC::SaveUnicode(&spec, owner->GetCollection(), file));

  // Loads the specification and the collection afresh each time, so a new window knows of its
  // predecessor only what is in the file or the catalogs.
  const auto openFile = [&] {
    CCollectionSpec saved;
    CRefPtr<CMultiCatalogCollection> collection;
    return CCollectionFileMCC::LoadUnicode(file, &saved, collection.out(), nullptr) ? open(collection, &saved, file)
                                                                                    : nullptr;
  };
  const auto countIn = [](const CCollectionWindow& window) {
    return window.GetFirstRecordView()->GetCollectionData()->CountRecords();
  };
  CCollectionWindow* window = openFile();
  ASSERT_TRUE(window);
  CRecordView& records = *window->GetFirstRecordView();
  // Selects one record, which the command then takes out of the collection: 3 become 2, and d.png
  // makes them 3 again.
  records.GetCollectionData()->GetSelection()->setSelection(true, 0, 1);
  window->DoMenuCommand(kCmd_RemoveFromCollection);
  ASSERT_EQ(countIn(*window), 2);
  window->CatalogPaths({CXString(addFile("d.png", plainPicture(8, 8)))});
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  EXPECT_EQ(countIn(*window), 3);
  ASSERT_TRUE(close(window));

  window = openFile();
  ASSERT_TRUE(window);
  EXPECT_EQ(countIn(*window), 3);
  // Narrows the window to one record. If the search went into the file on closing, the next
  // opening would show 1 instead of 3.
  ASSERT_TRUE(window->GetFirstRecordView()->QuickSearch("b.png"));
  EXPECT_EQ(countIn(*window), 1);
  ASSERT_TRUE(close(window));
  window = openFile();
  ASSERT_TRUE(window);
  EXPECT_EQ(countIn(*window), 3);
  ASSERT_TRUE(close(window));
}

TEST_F(WorkingWindow, ASavedCollectionTakesInWhatIsDroppedOnItButNotWhatAFolderBrings) {
  const std::string known = addFile("a.png", plainPicture(8, 8));
  addFile("b.png", plainPicture(8, 8));
  catalogFiles();
  const TempFolder folder;
  const CXString file = folder / "Best.kfe";
  // Empties the result first, so that a collection without records is saved while its catalog
  // holds a.png and b.png.
  ASSERT_TRUE(owner->GetCollection()->findNoRecords() &&
              CCollectionFileMCC::SaveUnicode(nullptr, owner->GetCollection(), file));
  // As it opens when it has just been saved from a window on catalogs.
  const CCollectionSpec saved;
  CRefPtr<CMultiCatalogCollection> collection;
  // keepFound carries the empty result over to the clone, so the new window starts with 0 of 2
  // records.
  ASSERT_TRUE(owner->GetCollection()->clone(collection.out(), /*keepFound=*/true, {}));
  CCollectionWindow* window = open(collection, &saved, file);
  ASSERT_TRUE(window);
  CCollectionData& shown = *window->GetFirstRecordView()->GetCollectionData();
  ASSERT_EQ(shown.CountRecords(), 0);

  // This file is cataloged already. Dropping it therefore adds nothing to the catalog, but its
  // record joins the collection.
  window->DropFiles({known});
  ASSERT_TRUE(program.runUntil([&] { return shown.CountRecords() == 1 && !window->IsCataloging(); }));

  const TempFolder watched;
  const auto picture = plainPicture(9, 9);
  watched.write("new.png", std::string(picture.begin(), picture.end()));
  CAppEnv* env = nullptr;
  CInterfacePtr<IAssetAccess> access;
  CInterfacePtr<IAssetAccessCollection> contents;
  int32_t catalogID = 0;
  ASSERT_TRUE(window->GetSession()->getAppEnv({}, &env) && window->GetCatalogAt(0, &catalogID));
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(watched.path(), access.out()));
  ASSERT_TRUE(duGetIAssetAccessCollection(access, contents.out()));
  // Catalogs the folder's contents directly, without a user who chose them. The catalog grows from
  // 2 to 3 records, while the collection stays at 1.
  ASSERT_TRUE(window->CatalogAssetCollection(contents, {}, {}, catalogID, CCollectionWindow::kNoCategory));
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  EXPECT_EQ(shown.CountTotalRecords(), 3);
  EXPECT_EQ(shown.CountRecords(), 1);
  // Of a folder that people choose, only new files join, and the others must not look as if they did.
  window->CatalogPaths({CXString(watched.path())});
  ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  EXPECT_EQ(shown.CountRecords(), 1);
  // The menu also serves those who only look at the collection while they catalog what has come.
  const std::pair<const char*, int32_t> answers[] = {{"c.png", kDialogCancel}, {"d.png", kDialogOK}};
  for (const auto& [name, answer] : answers) {
    const std::string path = addFile(name, plainPicture(8, 8));
    // Lives until the end of the round, so the answer is at hand whether the question comes at
    // once or while the job runs.
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(answer); });
    window->CatalogChosen({CXString(path)});
    ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
    // Both files get into the catalog, which then has 3 + 2 = 5 records. Cancel keeps c.png out of
    // the collection, and OK lets d.png join as its second.
    EXPECT_EQ(shown.CountRecords(), answer == kDialogOK ? 2 : 1);
  }
  EXPECT_EQ(shown.CountTotalRecords(), 5);
  // An export with one field and one record. It is imported twice below, and each import makes a
  // record of its own: 5 + 2 = 7.
  folder.write("list.kre", "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\r%Data\re.png\r");
  for (const int32_t answer : {kDialogCancel, kDialogOK}) {
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(answer); });
    window->ImportChosen(shell::DocumentKind::kRecordExport, folder / "list.kre");
    // Needs no waiting, unlike cataloging: the import is done when ImportChosen returns.
    EXPECT_EQ(shown.CountRecords(), answer == kDialogOK ? 3 : 2);
  }
  EXPECT_EQ(shown.CountTotalRecords(), 7);
  ASSERT_TRUE(close(window));
}

TEST_F(WorkingWindow, ACollectionThatCouldNotBeReachedGetsItsNewRecordsWithTheNextRun) {
  const TempFolder photos;
  const auto picture = plainPicture(8, 8);
  for (const char* name : {"a.png", "b.png"}) photos.write(name, std::string(picture.begin(), picture.end()));
  CatalogingOrder order{.paths = {CXString(photos.path())}};
  ASSERT_TRUE(owner->GetCatalogAt(0, &order.catalogID) &&
              owner->GetCollection()->getCatalogCollectionByCatalogID(order.catalogID, order.target.out()) &&
              owner->GetCollection()->findNoRecords() &&
              CMultiCatalogCollection::createLocalMultiCatalogCollection(order.collection.out()));
  // A closed collection can't take in records, while the target catalog of the same order still
  // can.
  order.collection->close();
  // A failed ASSERT leaves just this lambda and not the test. What the job could not finish comes
  // back in the order and goes into the next run.
  const auto runAndTakeBack = [&] {
    CatalogingJob job(order);
    ASSERT_TRUE(job.begin(nullptr, [] {}));
    ASSERT_TRUE(program.runUntil([&] { return job.isDone(); }));
    order = job.takeBack();
  };
  runAndTakeBack();
  // Both records were made but could not join the collection, so the order remembers them.
  EXPECT_EQ(order.madeBefore.size(), 2u);
  order.collection = owner->GetCollection();
  // The files are cataloged by now. The two records reach the emptied result through madeBefore,
  // which is empty once they have joined.
  runAndTakeBack();
  EXPECT_TRUE(order.madeBefore.empty());
  EXPECT_EQ(data().CountRecords(), 2);
}

TEST_F(WorkingWindow, ACatalogRemembersItsOpenCategories) {
  const auto treeOf = [](const CCollectionWindow& window) -> CategoryOutline& {
    return window.GetCategoryView()->GetCurrentTree()->GetOutline();
  };
  addFile("a.png", plainPicture(8, 8));
  catalogFiles();
  treeOf(*owner).ExpandAll();
  const int32_t rows = treeOf(*owner).CountRows();
  treeOf(*owner).CollapseAll();
  // If collapsing hid no rows, the comparison at the end would hold even for a tree that remembers
  // nothing.
  ASSERT_LT(treeOf(*owner).CountRows(), rows);
  owner->GetCategoryView()->GetCurrentTree()->HandleCommand(kCmd_ExpandAllCategories);

  CRefPtr<CMultiCatalogCollection> again;
  // Cloned before the window closes, as owner may not be used after that. The new window can then
  // have its open categories only from what outlives the old one.
  ASSERT_TRUE(owner->GetCollection()->clone(again.out(), true, {}));
  ASSERT_TRUE(close(owner));
  const CCollectionWindow* window = open(again, nullptr);
  ASSERT_TRUE(window);
  EXPECT_EQ(treeOf(*window).CountRows(), rows);
}

}  // namespace
