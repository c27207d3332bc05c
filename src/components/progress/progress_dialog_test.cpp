#include <thread>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/thread/asker_scope.h"
#include "base/thread/main_thread.h"
#include "components/progress/progress_window.h"
#include "framework/app/event_pump.h"
#include "interfaces/values/progress.h"
#include "tests/support/program_with_user.h"

namespace {

class Progress : public GuiTestWithUser {
 protected:
  CInterfacePtr<IProgress> progress = createInstance<IProgress>(CLSID_ProgressDialog);
};

TEST_F(Progress, OfAWorkerAppearsAfterASecondAndCancelReachesIt) {
  const auto start = std::chrono::steady_clock::now();
  const std::jthread worker([mine = std::move(progress)](std::stop_token stop) mutable {
    mine->init(nullptr, true, true);
    for (bool cancelled = false; !cancelled && !stop.stop_requested(); mine->isCancelled(&cancelled)) mine->addValue(1);
    mine = nullptr;
  });
  ASSERT_TRUE(runUntil(frontDialog));
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
  clickItem(*frontDialog(), kDialogCancel);
  EXPECT_TRUE(runUntil([] { return !frontDialog(); }));
}

TEST_F(Progress, ManyReportsMakeOneUpdateThatShowsTheLast) {
  progress->init(nullptr, false, true);
  progress->setValue(kProgressShowNow);
  ASSERT_TRUE(frontDialog());
  std::jthread([this] {
    progress->setMaximum(400'000);
    for (int i = 0; i < 100'000; ++i) progress->addValue(1);
    progress->setText("Last");
  }).join();
  EXPECT_LE(runMainThreadActions(), 1);
  EXPECT_TRUE(runUntil([] { return frontDialog()->GetItemText(CProgDlog::kStatusText) == u"Last"; }));
  EXPECT_EQ(frontDialog()->GetItemText(CProgDlog::kPercentText), u"25%");
  progress = nullptr;
  EXPECT_FALSE(frontDialog());
}

TEST_F(Progress, LeavesTheKeyboardInTheFieldThatWasClickedMeanwhile) {
  struct Field : ZT_View, ZT_M_Commander {
    Field(ZT_Window* window, int32_t top) : ZT_View(window, {0, top, 50, top + 20}), ZT_M_Commander(window) {}
  };
  ZT_Window* const form = openWindow("Form");
  Field* const first = new Field(form, 0);
  Field* const second = new Field(form, 30);
  ZT_M_Commander::SwitchTarget(first);
  progress->init(nullptr, true, true);
  progress->setValue(kProgressShowNow);
  ASSERT_TRUE(frontDialog());
  click(*second->GetPlatformWindow(), {5, 5});
  handleEvents();
  progress = nullptr;
  EXPECT_TRUE(second->IsCurrentTarget());
}

/// Whoever saves or backs up something meanwhile would believe that it is done.
TEST_F(Progress, KeepsNoErrorsOfTheUsersOwnCommandsBack) {
  const ErrorCollector ofTheOperation;
  fail(Error::kRecordNotFound);
  bool isTold = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    isTold = true;
    dialog.EndDialog(kDialogOK);
  });
  gui::post([] { fail(Error::kFileNotFound, "a.jpg"); });
  for (int step = 0; step < 1000 && !isTold; ++step) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    pumpEvents();
  }
  EXPECT_TRUE(isTold);
  EXPECT_TRUE(isPendingError(Error::kRecordNotFound)) << "of the operation";
  EXPECT_TRUE(uerIsCollectingErrors());
  uerIgnoreError();
}

TEST_F(Progress, IsSilentWithoutAUserInterface) {
  updSetInfo(testProductInfo());
  progress->init(nullptr, true, true);
  EXPECT_EQ(progress->setValue(kProgressShowNow), S_OK);
  EXPECT_FALSE(frontDialog());
}

TEST_F(Progress, OfWorkInTheBackgroundHasNoWindowAndEndsWhenNobodyWaits) {
  bool waits = true;
  const AskerScope::IsWaiting isWaiting = [&] { return waits; };
  const AskerScope asker(&isWaiting);
  const auto isCancelled = [this] {
    bool cancelled = false;
    return SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled;
  };
  progress->init(nullptr, true, true);
  progress->setValue(kProgressShowNow);
  EXPECT_FALSE(frontDialog());
  EXPECT_FALSE(isCancelled());
  waits = false;
  EXPECT_TRUE(isCancelled());
}

}  // namespace
