/*
 * Tests collection windows on local catalog files, from the errors of files that can't be opened
 * to the widths of the panels. Each test starts a model and makes its own catalogs. Where a window
 * is needed, the test closes its catalog first, and windowOn opens the same file again through the
 * shell. Some windows close by themselves or through DoClose, and the program then runs until a
 * weak pointer to them has expired; others belong to a unique_ptr and go with the test.
 */
#include "apps/folionix/shell/collection_window.h"

#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/generic_sub_view.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/system/file.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"
#include "ui/views/split_view.h"

namespace {

using shell::ShellError;

// A panel that writes down what it is told of the selection, as count and first name: "0:" with
// nothing selected, "2:first" with both records.
class NameView final : public CGenericSubView {
 public:
  explicit NameView(ZT_View* superview) : CGenericSubView(superview, "NAME"_fcc, {200, 200}) {}

  std::string shown;

 private:
  bool UpdateContents() override {
    shown = std::to_string(selectionCount_) + ':' + firstName_.toUtf8();
    return true;
  }
};

// Each step runs only if the one before it succeeded, and null means that one failed. The caller
// has to see to the end of the window, by closing or by owning it.
CCollectionWindow* windowOn(const TestCatalog& catalog, TestProgram& program) {
  auto* window = new CCollectionWindow(&program.application);
  CRefPtr<CMultiCatalogCollection> collection;
  const bool opened = CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
                      collection->addCatalogCollection(shell::openCatalogFile(catalog.path())) &&
                      window->OpenCollection(collection, nullptr);
  return opened ? window : nullptr;
}

TEST(CatalogFiles, SayWhatIsWrongWithAFile) {
  const StartedModel model;
  const TestCatalog held;
  held->closeCatalog();
  auto holder = platform::File::open(held.path(), platform::FileAccess::kRead);
  // Stays locked until the test ends, as `holder` lives that long. The test's own catalog was
  // closed before, so this lock is what makes the last case report a file in use.
  ASSERT_TRUE(holder.tryLock(platform::FileLock::kExclusive));

  const std::pair<std::string, ShellError> cases[] = {
      {held.folder() / "Missing.kcf", ShellError::kFileMissing},
      {held.folder().write("Text.kcf", "text"), ShellError::kNotACatalog},
      {held.folder().write("Empty.kcf", ""), ShellError::kNotACatalog},
      {held.path(), ShellError::kCatalogInUse},
  };
  for (const auto& [path, error] : cases) {
    const ErrorKeeper keep;
    EXPECT_FALSE(shell::openCatalogFile(path)) << path;
    EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(error)) << path;
    // Clears the error of this case, so that the next one can't pass or fail because of it.
    uerResetError_func();
  }
}

TEST(CollectionWindow, ItsSubViewsFollowTheSelectionAndClosingFreesTheCatalog) {
  const StartedModel model;
  const TestCatalog catalog;
  catalog.addRecord("first");
  catalog.addRecord("second");
  catalog->closeCatalog();
  TestProgram program;
  CCollectionWindow* window = windowOn(catalog, program);
  ASSERT_TRUE(window);

  auto* view = new NameView(window->GetSplitView());
  ASSERT_TRUE(view->initialize());
  window->GetSplitView()->AddSubView(view, true);
  EXPECT_EQ(view->GetViewSetName(), window->GetCurrentRecordView()->GetCurrentViewSetName());
  EXPECT_TRUE(view->Update());
  EXPECT_EQ(view->shown, "0:");
  // Nothing has changed since the last update, so there is nothing to do. The selection below
  // makes the next one work again.
  EXPECT_FALSE(view->Update());
  window->DoMenuCommand(kCmd_SelectAll);
  EXPECT_TRUE(view->Update());
  EXPECT_EQ(view->shown, "2:first");

  // Taken before DoClose, as the window itself can't be asked afterwards whether it still exists.
  const auto alive = window->GetWeakPointer();
  window->DoClose();
  ASSERT_TRUE(program.runUntil([&] { return alive.expired(); }));
  // The file is let go once the window is gone, and not merely hidden from view.
  EXPECT_FALSE(platform::isFileHeld(catalog.path()));
}

TEST(CollectionWindow, LeavesACatalogThatClosesByItself) {
  const StartedModel model;
  const TestCatalog catalog;
  catalog.addRecord("first");
  catalog->closeCatalog();
  TestProgram program;
  CCollectionWindow* window = windowOn(catalog, program);
  // Both answers are no at first, so the yes further down is due to the closing in between.
  ASSERT_TRUE(window && !window->HearsOfClosing() && !window->HasLostCatalogs());

  const auto alive = window->GetWeakPointer();
  // Closes the database underneath the window, without the window having a part in it.
  shell::databaseOf(window->GetCatalogAt(0))->closeCatalog();
  std::optional<CXString> lostEdits;
  EXPECT_TRUE(window->HearsOfClosing() && window->HasLostCatalogs());
  // Nothing was being edited, so lostEdits stays empty. With its one catalog gone, the window then
  // closes by itself.
  EXPECT_TRUE(window->LeaveClosedCatalogs(&lostEdits) && !lostEdits);
  EXPECT_TRUE(program.runUntil([&] { return alive.expired(); }));
}

TEST(CollectionWindow, SortsTheRecordsOfAnAddedCatalogAmongItsOwn) {
  const StartedModel model;
  const TestCatalog first;
  const TestCatalog second;
  for (const char* name : {"a", "c"}) first.addRecord(name);
  for (const char* name : {"b", "d"}) second.addRecord(name);
  first->closeCatalog();
  second->closeCatalog();
  TestProgram program;
  const std::unique_ptr<CCollectionWindow> window(windowOn(first, program));
  ASSERT_TRUE(window);
  // Sorted before the second catalog comes, so its records have to find their places in an order
  // that is already there. Merely appended, they would not give "dcba".
  window->DoMenuCommand(kCmd_SortDescending);
  ASSERT_TRUE(window->AddCatalogCollection(shell::openCatalogFile(second.path())));

  constexpr int32_t kNameField = 1;
  CRecordListView& list = *window->GetFirstRecordView()->GetRecordList();
  std::string names;
  for (int32_t index = 0; index < list.GetItemCount(); ++index) {
    names += list.GetShownRecord(index)->values[kNameField].text.toUtf8();
  }
  EXPECT_EQ(names, "dcba");
}

TEST(CollectionWindow, SqueezedPanelsGetTheirWidthsBack) {
  const StartedModel model;
  const TestCatalog catalog;
  catalog->closeCatalog();
  TestProgram program;
  const std::unique_ptr<CCollectionWindow> window(windowOn(catalog, program));
  ASSERT_TRUE(window);
  CUI_SplitView& row = *window->GetSplitView();
  const auto widthsOf = [](const CCollectionWindow& shown) {
    // Lets pending events run first, as the panels get their final widths through them.
    settleEvents();
    std::vector<int32_t> all;
    for (const CUI_BaseView* panel : shown.GetSplitView()->GetListOfSubViews()) all.push_back(panel->Width());
    return all;
  };
  const auto widths = [&] { return widthsOf(*window); };
  window->SetWindowState(gui::WindowState::kNormal);
  const ZT_Size size(800, 400);
  window->SetSize(size);
  const auto before = widths();

  window->DoMenuCommand(kCmd_ToggleRelatedRecords);
  // One more panel in the row takes room from the first. Once it is hidden and the size is set
  // again, the widths must be those from before.
  EXPECT_LT(widths().front(), before.front());
  window->DoMenuCommand(kCmd_ToggleRelatedRecords);
  window->SetSize(size);
  EXPECT_EQ(widths(), before);
  // Squeezes the row to its least width. The second window is made in this state, so it has to
  // take over the widths the panels had before and not the squeezed ones.
  window->SetSize({row.GetMinSize().Width(), size.Height()});
  CCollectionWindow* const later = window->DuplicateWindow();
  window->SetSize(size);
  EXPECT_EQ(widths(), before);
  ASSERT_TRUE(later);
  later->SetSize(size);
  EXPECT_EQ(widthsOf(*later), before);
}

}  // namespace
