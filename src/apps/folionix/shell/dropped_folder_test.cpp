// Where a folder goes that is dropped on the main window, beside the catalog in it.
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/catalog/catalog_collection.h"
#include "platform/system/file_system.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"

namespace {

// Opens a real main window with one catalog, hands it a drop of a folder as the window system
// would, and expects the folder's single file to become the only record of that catalog.
TEST(DroppedFolder, GoesIntoTheCatalogInFront) {
  // The 0 leaves a platform alone that the environment already names.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const StartedModel model;
  const TestCatalog catalog;
  // The window is to open the catalog from its path, so it is closed here first.
  catalog->closeCatalog();
  const TempFolder pictures;
  pictures.write("a.txt", "a");
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  CApplication application({}, nullptr);
  ZT_M_Commander::SwitchTarget(&application);
  application.SetMainFrameWindow(new ZT_MDIMainWindow(&application, {20, 20}, {760, 520}, "Test"));
  CCollectionWindow* const window = application.OpenLocalCatalog(catalog.path());
  ASSERT_TRUE(window);

  const std::vector<std::string> dropped{pictures.path()};
  application.HandleMDIFrameWinProcMessage({.code = gui::MessageCode::kDropFiles, .files = dropped});
  const CCollectionData& data = *window->GetFirstRecordView()->GetCollectionData();
  // Ends both loops below after two minutes, so that a hang becomes a failed expectation.
  bool isLate = false;
  gui::Timer limit([&isLate] { isLate = true; });
  limit.startOnce(std::chrono::minutes(2));
  while (!isLate && (data.CountRecords() == 0 || window->IsCataloging())) application.HandleNextEvent(true);
  EXPECT_EQ(data.CountRecords(), 1);
  // The drop must not have made a default catalog instead.
  EXPECT_TRUE(platform::isMissing(shell::defaultCatalogPath().toUtf8()));

  // Closing takes further events, so the weak pointer tells when the window is gone.
  const auto alive = window->GetWeakPointer();
  window->DoClose();
  while (!isLate && !alive.expired()) application.HandleNextEvent(true);
}

}  // namespace
