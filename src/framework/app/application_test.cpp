/*
 * Tests the event step, idle time, the splash screen and quitting. Most cases run in the fixture's
 * own application with posted input or posted work. The last one starts a second process with an X
 * display of its own and drives it with xdotool, waiting for the expected state before it sends
 * the next keys, because real input arrives asynchronously.
 */
#include "base/thread/thread_action.h"
#include "framework/app/splash_screen.h"
#include "framework/core/idler.h"
#include "framework/dialogs/dialog.h"
#include "framework/menus/menu_bar.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/x_display.h"

namespace {

using ApplicationTest = GuiTest;

// Collects typed characters, and refuses the first request to close but agrees from the second on,
// so that a test can see both an abandoned and a completed quit.
struct TypingWindow : ZT_Window {
  using ZT_Window::ZT_Window;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override {
    if (event.IsCharacter()) typed += key;
    return true;
  }
  bool OKToCloseWindow() override { return ++closeRequests > 1; }
  std::u16string typed;
  int closeRequests = 0;
};

struct CountingIdler : ZT_M_Idler {
  void OnIdleSelf(ZT_Event&) override { ++calls; }
  int calls = 0;
};

TEST_F(ApplicationTest, AnAttachmentSwallowsInputAndIdleTime) {
  struct Veto : ZT_EventHandlerAttachment {
    Veto() : ZT_EventHandlerAttachment(kEvent_Event, false) {}
    bool DoEventAttachmentSelf(int32_t, intptr_t, ZT_M_MenuEnabler*) override { return false; }
  } veto;
  const auto* window = openWindow<TypingWindow>("Text");
  CountingIdler idler;
  idler.StartIdling();
  // The attachment is a local object, so it has to be removed again before the test ends.
  application.AddAttachment(&veto);
  typeText(u"a");
  handleEvents();
  EXPECT_EQ(idler.calls, 0);

  application.RemoveAttachment(&veto);
  typeText(u"b");
  handleEvents();
  EXPECT_GT(idler.calls, 0);
  // The "a" was swallowed for good and not merely held back, or the text would be "ab".
  EXPECT_TRUE(window->typed == u"b");
}

TEST_F(ApplicationTest, TheLoopWakesForActionsAndForIdlersWithAWindow) {
  bool ran = false;
  // The worker only posts. The flag is written on the main thread, where it is also read, and so
  // needs no lock.
  const std::jthread worker([&] { postToMainThread([&] { ran = true; }); });
  EXPECT_TRUE(runUntil([&] { return ran; }));
  CountingIdler idler;
  idler.SetIdlerWindow(frame->GetPlatformWindow());
  idler.StartIdling();
  EXPECT_TRUE(runUntil([&] { return idler.calls >= 2; }));
}

TEST_F(ApplicationTest, IdlersWithAWindowRestUntilSomethingHappens) {
  using Clock = std::chrono::steady_clock;
  CountingIdler idler;
  idler.SetIdlerWindow(frame->GetPlatformWindow());
  idler.StartIdling();
  // Measures the gap between two successive idle calls: calls at 100 and 700 ms are 600 ms apart
  // and count as resting, a gap of 500 ms or less does not.
  const auto rests = [&] {
    Clock::time_point calls[2];
    for (Clock::time_point& call : calls) {
      EXPECT_TRUE(runUntil([&, before = idler.calls] { return idler.calls > before; }));
      call = Clock::now();
    }
    return calls[1] - calls[0] > std::chrono::milliseconds(500);
  };
  EXPECT_TRUE(runUntil(rests));
  EXPECT_TRUE(runUntil([&] {
    // Posted anew for each attempt, since the work is used up by the step that runs it.
    thenRun([] {});
    return !rests();
  }));
}

TEST_F(ApplicationTest, AnExceptionOfPostedWorkLeavesTheStep) {
  thenRun([] { throw std::runtime_error("failed"); });
  // The exception must pass through the step to its caller instead of being swallowed on the way.
  EXPECT_THROW(handleEvents(), std::runtime_error);
}

TEST_F(ApplicationTest, ATimedSplashScreenClosesWithoutAnyEvent) {
  auto* splash = new ZT_SplashScreen;
  splash->SetTimeDelay(30);
  splash->Show(200, 100);
  EXPECT_TRUE(ZT_Desktop::Instance()->ModalWindowOpen());
  // Deletes the splash screen, so the pointer is dead afterwards. As HandleEvents works once per
  // process, no other test that shares this process can rely on it.
  splash->HandleEvents();
  EXPECT_EQ(ZT_SplashScreen::Instance(), nullptr);
  EXPECT_FALSE(ZT_Desktop::Instance()->ModalWindowOpen());
}

const ProcessStep kRealInput("realInput", [](const StepArguments&) {
  ASSERT_TRUE(startXDisplay());
  TestProgram program;
  const ZT_ProcMenuItem items[] = {{u"Close", kCmd_Close, u"C", u"-"}, {u"Quit", kCmd_Quit, u"Q", u"Q"}};
  const ZT_ProcMenu file{1, u"File", items, 2, u"F"};
  ZT_MenuBar::Instance()->AddMenuBar(&file, 1);
  program.openWindow("Behind");
  auto* window = program.openWindow<TypingWindow>("Text");
  ASSERT_TRUE(program.runUntil([&] { return window->GetShell()->isActive(); }));
  {
    ZT_Dialog dialog;
    dialog.Create(nullptr, ZT_S_WindowProperty({ZT_ZERO_POINT, {200, 100}}, kWindowLayer_Modal), "Dialog", nullptr);
    ZT_Message result;
    while (!dialog.GetWindow()->GetShell()->isActive()) dialog.DoDialog(result);
    // Sent only once the dialog is active, as the keys go to whichever window has the focus.
    xdotool({"key", "alt+F4"});
    while (result.GetMessage() != kDialogResult_Closed) dialog.DoDialog(result);
  }
  // The focus has to return from the dialog first, or the typed text would be lost.
  ASSERT_TRUE(program.runUntil([&] { return window->GetShell()->isActive(); }));
  xdotool({"type", "Hi"});
  ASSERT_TRUE(program.runUntil([&] { return window->typed == u"Hi"; }));
  xdotool({"key", "ctrl+q"});
  ASSERT_TRUE(program.runUntil([&] { return window->closeRequests == 1; }));
  // The window refused its first request, which must call off the whole quit.
  EXPECT_FALSE(program.application.IsQuitting());
  // The second request is granted, so this time the loop comes to its end.
  xdotool({"key", "alt+f", "q"});
  EXPECT_TRUE(program.runUntil([&] { return program.application.IsFinished(); }));
});

TEST(RealInput, ClosesADialogTypesAndQuitsByAcceleratorAndMenu) { EXPECT_TRUE(kRealInput.run()); }

}  // namespace
