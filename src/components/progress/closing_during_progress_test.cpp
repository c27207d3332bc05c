// The user closes the program while an operation shows how far it has come.
#include <thread>

#include "base/com/registry.h"
#include "components/progress/progress_window.h"
#include "framework/events/event.h"
#include "interfaces/values/progress.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"

namespace {

/// Notes what comes to it, and asks before it closes.
struct Desk : ZT_Window {
  using ZT_Window::ZT_Window;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override {
    if (event.IsCharacter()) done += static_cast<char>(key);
    return true;
  }
  bool OKToCloseWindow() override {
    done += isOperating ? "<closed too early>" : "<asked>";
    return false;
  }
  std::string done;
  bool isOperating = false;
};

class ClosingDuringProgress : public GuiTest {
 protected:
  ClosingDuringProgress() {
    ProductInfo product = testProductInfo();
    product.hasUI = true;
    updSetInfo(product);
  }
  ~ClosingDuringProgress() override { updSetInfo(testProductInfo()); }

  /// Types and closes during an operation, and answers what has come of it when that is over.
  std::string afterOperation(const std::function<void()>& close, bool withDialog = true) {
    auto* const desk = openWindow<Desk>("Desk");
    desk->GetShell()->activate();
    handleEvents();
    desk->isOperating = true;
    auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
    progress->init(nullptr, true, true);
    if (withDialog) progress->setValue(kProgressShowNow);
    typeText(u"a");
    close();
    typeText(u"b");
    if (!withDialog) progress->setValue(kProgressShowNow);
    for (int step = 0; step < 5; ++step) {
      std::this_thread::sleep_for(std::chrono::milliseconds(40));
      progress->addValue(1);
    }
    progress->isCancelled(&isCancelled);
    progress = nullptr;
    desk->isOperating = false;
    // There is no window manager to give the keyboard back.
    frame->GetShell()->activate();
    handleEvents();
    ZT_M_Commander::SwitchTarget(desk);
    typeText(u".");
    EXPECT_TRUE(runUntil([&] { return desk->done.ends_with('.'); }));
    const std::string done = desk->done;
    delete desk;
    return done;
  }

  bool isCancelled = false;
};

TEST_F(ClosingDuringProgress, ComesInItsTurn) {
  const auto closeFrame = [this] { clickCloseBox(*frame->GetShell()); };
  EXPECT_EQ(afterOperation(closeFrame), "a<asked>b.");
  EXPECT_EQ(afterOperation(closeFrame, false), "a<asked>b.") << "before its dialog was there";
  const auto quit = [this] { thenRun([this] { application.DoMenuCommand(kCmd_Quit); }); };
  EXPECT_EQ(afterOperation(quit), "a<asked>b.") << "by a command";
  EXPECT_FALSE(isCancelled);
}

// The system sends Alt+F4 to the window that has the keyboard.
TEST_F(ClosingDuringProgress, IsNotMeantForTheDialogThatHasOpenedMeanwhile) {
  const auto closeDialog = [] { clickCloseBox(*frontDialog()->GetWindow()->GetShell()); };
  const auto pressAltF4 = [&] {
    pressKey("Alt");
    closeDialog();
    closeDialog();
  };
  EXPECT_EQ(afterOperation(pressAltF4), "a<asked>b.");
  EXPECT_FALSE(isCancelled);
  EXPECT_EQ(afterOperation(closeDialog), "ab.");
  EXPECT_TRUE(isCancelled) << "by its close box";
}

}  // namespace
