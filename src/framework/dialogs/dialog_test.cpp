#include "framework/dialogs/dialog.h"

#include "framework/dialogs/alert.h"
#include "framework/messages/broadcaster.h"
#include "tests/support/gui.h"

namespace {

struct Clickable : ZT_View, ZT_M_Broadcaster {
  Clickable(ZT_View* superview, int32_t number) : ZT_View(superview, {0, 0, 50, 20}), message(number) {}
  void HandleClickSelf(ZT_Event&, ZT_Point&, int16_t) override {
    ++clicks;
    BroadcastMessage({this, kMessageType_Control, message++});
  }
  int32_t message;
  int clicks = 0;
};

struct Dialog : ZT_Dialog {
  Dialog() {
    Create(nullptr, ZT_S_WindowProperty({ZT_ZERO_POINT, {200, 100}}, kWindowLayer_Modal), "Dialog", nullptr);
    button = new Clickable(GetWindow(), 10);
    button->AddListener(this);
  }
  int32_t run() {
    ZT_Message result;
    while (result.GetMessage() == ZT_Message::kNoMessage) DoDialog(result);
    return result.GetMessage();
  }
  Clickable* button;
};

using DialogTest = GuiTest;

TEST_F(DialogTest, HandsOutOneResultAStepUntilItIsClosed) {
  Dialog dialog;
  dialog.button->BroadcastMessage({nullptr, kMessageType_Control, 99});
  thenRun([&] { dialog.button->BroadcastMessage({nullptr, kMessageType_ListMouseDown, 98}); });
  click(*dialog.button->GetPlatformWindow(), {5, 5});
  click(*dialog.button->GetPlatformWindow(), {5, 5});
  EXPECT_EQ(dialog.run(), 10);
  EXPECT_EQ(dialog.run(), 11);
  clickCloseBox(*dialog.GetWindow()->GetShell());
  EXPECT_EQ(dialog.run(), kDialogResult_Closed);
  EXPECT_EQ(dialog.run(), kDialogResult_NoWindow);
}

TEST_F(DialogTest, HardlyWakesWhileNobodyAnswers) {
  Dialog dialog;
  ZT_Message none;
  const auto countSteps = [&](std::chrono::milliseconds time) {
    int steps = 0;
    for (const auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end; ++steps) {
      dialog.DoDialog(none);
    }
    return steps;
  };
  countSteps(std::chrono::milliseconds(1500));
  EXPECT_LT(countSteps(std::chrono::milliseconds(1500)), 10);
}

TEST_F(DialogTest, OtherWindowsStayBlockedUntilTheLastModalHasEnded) {
  ZT_Window* document = openWindow("Document");
  const auto* behind = new Clickable(document, 0);
  const auto hearsClicks = [&] {
    const int before = behind->clicks;
    click(*behind->GetPlatformWindow(), {5, 5});
    handleEvents();
    return behind->clicks > before;
  };
  {
    Dialog dialog;
    click(*dialog.button->GetPlatformWindow(), {5, 5});
    dialog.run();
    EXPECT_FALSE(hearsClicks());
    EXPECT_TRUE(behind->GetPlatformWindow()->isEnabled());

    std::string shown;
    thenRun([&] {
      shown = openMessageBoxText();
      dismissMessageBox();
    });
    ZT_Alert::Alert_Two("a", "b", kAlert_IconWarning);
    EXPECT_EQ(shown, "a\nb");
    EXPECT_FALSE(hearsClicks());
    application.DoMenuCommand(kCmd_Quit);
    EXPECT_FALSE(application.IsQuitting());
  }
  EXPECT_TRUE(document->IsCurrentTarget());
  EXPECT_TRUE(hearsClicks());
}

}  // namespace
