// A window that waits for its server, which has gone without a word, and work in another one meanwhile.
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error_state.h"
#include "framework/windows/mdi_main_window.h"
#include "model/catalog/catalog.h"
#include "services/classes_error.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"

namespace {

class WaitingWindow : public ServedCollection {};

TEST_F(WaitingWindow, KeepsNoErrorsOfOthersFromTheUser) {
  folder_.write("plans/team.txt", "everybody's");
  makeCatalog("Team", "plans");
  run({"add", folder_ / "Own.kcf", folder_ / "plans"});
  ASSERT_NO_FATAL_FAILURE(start());
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  const records_testing::StartedModel model;
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  CApplication application({}, nullptr);
  ZT_M_Commander::SwitchTarget(&application);
  application.SetMainFrameWindow(new ZT_MDIMainWindow(&application, {20, 20}, {760, 520}, "Test"));
  CCollectionWindow* const own = application.OpenLocalCatalog(folder_ / "Own.kcf");
  CRefPtr<CServer> server;
  auto* const served = new CCollectionWindow(&application);
  ASSERT_TRUE(own && served->OpenCollection(connect(address_, &server), nullptr));

  const auto fullDisk = static_cast<int32_t>(Error::kDiskFull);
  server_->signal(SIGKILL);
  while (!served->IsCutOff()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  served->BringToFront();
  EXPECT_FALSE(application.WantsErrorShown(fullDisk));
  own->BringToFront();
  EXPECT_TRUE(application.WantsErrorShown(fullDisk));
  EXPECT_FALSE(application.WantsErrorShown(static_cast<int32_t>(ClassesError::kCollectionNotOpen)));

  // Whoever looks for its catalogs all the time leaves no error that would hide the next one.
  const ErrorKeeper keeper;
  uerIgnoreError();
  EXPECT_FALSE(served->GetCatalogAt(0));
  EXPECT_EQ(pendingErrorCode(), 0);

  for (CCollectionWindow* window : {served, own}) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    while (!alive.expired()) application.HandleNextEvent(true);
  }
  server->reset();
}

}  // namespace
