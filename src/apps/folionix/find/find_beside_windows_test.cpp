// A find window that lies over another catalog: whose records the menus mean, and where its result is seen.
#include "apps/folionix/find/find_window.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"

namespace {

TEST(FindWindowBesideWindows, LeavesTheMenusToTheCatalogInFrontUntilItFindsInItsOwn) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const StartedModel model;
  const TestCatalog catalogs[2];
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  CApplication application({}, nullptr);
  ZT_M_Commander::SwitchTarget(&application);
  application.SetMainFrameWindow(new ZT_MDIMainWindow(&application, {20, 20}, {760, 520}, "Test"));
  std::vector<CCollectionWindow*> windows;
  for (const TestCatalog& catalog : catalogs) {
    catalog.addRecord("photo");
    catalog->closeCatalog();
    windows.push_back(application.OpenLocalCatalog(catalog.path()));
    ASSERT_TRUE(windows.back());
    windows.back()->DoMenuCommand(kCmd_SelectAll);
  }
  CFindWindow* const find = windows[0]->ShowFindWindow(LayoutKind::kRecords);
  settleEvents();
  const auto count = [&](int index) {
    return windows[index]->GetFirstRecordView()->GetCollectionData()->CountRecords();
  };
  windows[1]->BringToFront();
  settleEvents();
  find->Present();
  settleEvents();
  EXPECT_EQ(application.GetFrontCollectionWindow(), windows[1]);
  ZT_M_Commander::SendMenuCommand(kCmd_RemoveFromCollection);
  EXPECT_EQ(count(0), 1);
  EXPECT_EQ(count(1), 0);

  find->Present();
  find->FindAll();
  settleEvents();
  EXPECT_EQ(application.GetFrontCollectionWindow(), windows[0]);
  // Typed into the records, a "d" and a "Delete" would mean others than in the query.
  auto* const target = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  EXPECT_TRUE(target && target->GetContainingWindow() == find);

  for (CCollectionWindow* window : windows) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    while (!alive.expired()) application.HandleNextEvent(true);
  }
}

}  // namespace
