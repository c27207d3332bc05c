// The user closes the program while an operation shows how far it has come.
#include "components/progress/progress_test_support.h"

namespace {

/// Asks before it closes.
struct AskingDesk : progress_testing::Desk {
  using Desk::Desk;
  bool OKToCloseWindow() override {
    done += isOperating ? "<closed too early>" : "<asked>";
    return false;
  }
};

class ClosingDuringProgress : public progress_testing::DuringProgress<AskingDesk> {
 protected:
  /// Types before and after it.
  std::string afterClosing(const std::function<void()>& close, bool withDialog = true) {
    const auto input = [&] {
      typeText(u"a");
      close();
      typeText(u"b");
    };
    return afterOperation(input, withDialog);
  }
};

TEST_F(ClosingDuringProgress, ComesInItsTurn) {
  const auto closeFrame = [this] { clickCloseBox(*frame->GetShell()); };
  EXPECT_EQ(afterClosing(closeFrame), "a<asked>b.");
  EXPECT_EQ(afterClosing(closeFrame, false), "a<asked>b.") << "before its dialog was there";
  const auto quit = [this] { thenRun([this] { application.DoMenuCommand(kCmd_Quit); }); };
  EXPECT_EQ(afterClosing(quit), "a<asked>b.") << "by a command";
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
  EXPECT_EQ(afterClosing(pressAltF4), "a<asked>b.");
  EXPECT_FALSE(isCancelled);
  EXPECT_EQ(afterClosing(closeDialog), "ab.");
  EXPECT_TRUE(isCancelled) << "by its close box";
}

}  // namespace
