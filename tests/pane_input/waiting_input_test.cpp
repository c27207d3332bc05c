// What the window system hands over in one go, as it does after the program has stood still for a moment.
#include <gtest/gtest.h>

#include <QtGui/qevent.h>
#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include "framework/commander/commander.h"
#include "framework/events/event.h"
#include "framework/transfer/drag_source.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/typing_guard.h"
#include "tests/support/late_input.h"
#include "tests/support/root_view.h"

namespace {

// The pane's left edge in the window. Being other than 0, it shows whether window positions are
// turned into pane positions: a press at 30 in the window has to be logged as 20.
constexpr int16_t kLeft = 10;

// Writes down what reaches it in order, as one string: "(20)" for a click, "(30 drag)" for a drag,
// the letter for a key.
class Clicked : public ZT_View, public ZT_M_Commander, public ZT_M_DragSource {
 public:
  explicit Clicked(ZT_View* superview) : ZT_View(superview, {kLeft, 0, kLeft + 100, 100}) {}

  bool CanBecomeTarget() override { return true; }
  bool DoKeyDown(uint16_t key, const ZT_Event&) override {
    log += static_cast<char>(key);
    return true;
  }

  std::string log;

 protected:
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t) override {
    // The bracket opens before BeginDrag and closes after it. Input handled while BeginDrag still
    // waits would thus show up inside the brackets, as in "(20a)".
    log += "(" + std::to_string(point.h());
    log += BeginDrag(event) ? " drag)" : ")";
  }
  void OnDoubleClick(ZT_Event&, ZT_Point&, int16_t) override { log += "double"; }
};

class WaitingInput : public testing::Test {
 protected:
  // postEvent takes ownership of the event, hence release().
  void post(std::unique_ptr<QEvent> event) { QCoreApplication::postEvent(window(), event.release()); }

  // Takes a position within the pane and queues the event for the window, or for the given
  // receiver. The event is built when its turn comes, not when it is queued.
  void postMouse(QEvent::Type type, int at, QObject* receiver = nullptr) {
    const Qt::MouseButton changed = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
    const Qt::MouseButton held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
    const auto send = [=, this] {
      const QPointF point(at + kLeft, 10);
      QMouseEvent event(type, point, window()->mapToGlobal(point), changed, held, Qt::NoModifier);
      QApplication::sendEvent(receiver ? receiver : window(), &event);
    };
    QMetaObject::invokeMethod(window(), send, Qt::QueuedConnection);
  }

  void click(int at) {
    postMouse(QEvent::MouseButtonPress, at);
    postMouse(QEvent::MouseButtonRelease, at);
  }

  void postKey(Qt::Key key, const char* text) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
      post(std::make_unique<QKeyEvent>(type, key, Qt::NoModifier, text));
    }
  }

  // One turn may leave events behind or cause new ones, so there are many. Their number is fixed,
  // so the test ends even if events keep coming.
  static void settle() {
    for (int turn = 0; turn < 50; ++turn) gui::processEvents(false);
  }

  // Input goes to the QWindow, where Qt's window system side delivers it, so that Qt itself finds
  // the widget.
  QWindow* window() { return root.GetPlatformWindow()->native()->window()->windowHandle(); }

  RootView root;
  Clicked* pane = new Clicked(&root);
};

// All of this is queued before anything is handled. The "b" is typed between the press at 30 and
// the move that makes it a drag, yet has to wait until the drag is over.
TEST_F(WaitingInput, IsHandledOneAfterTheOther) {
  click(20);
  postKey(Qt::Key_A, "a");
  click(60);
  postMouse(QEvent::MouseButtonPress, 30);
  postKey(Qt::Key_B, "b");
  postMouse(QEvent::MouseMove, 50);
  postMouse(QEvent::MouseButtonRelease, 50);
  click(70);
  settle();
  EXPECT_EQ(pane->log, "(20)a(60)(30 drag)b(70)");
}

TEST_F(WaitingInput, ALongClickIsNoDrag) {
  postMouse(QEvent::MouseButtonPress, 20);
  gui::Timer release([this] { postMouse(QEvent::MouseButtonRelease, 20); });
  // The button is held for over a second without moving; time alone must not turn the press into a
  // drag.
  release.startOnce(std::chrono::milliseconds(1200));
  while (pane->log.empty() || pane->log.back() != ')') gui::processEvents(true);
  EXPECT_EQ(pane->log, "(20)");
}

TEST_F(WaitingInput, ADialogThatOpensDuringAPressCanBeAnswered) {
  for (const bool isReleased : {true, false}) {
    bool isAnswered = false;
    postMouse(QEvent::MouseButtonPress, 20);
    // Runs while the press is still waiting for its release, so the dialog's loop is nested in
    // that wait.
    gui::post([&] {
      QDialog dialog;
      QEventLoop loop;
      QObject::connect(&dialog, &QDialog::finished, &loop, [&] {
        isAnswered = true;
        loop.quit();
      });
      // If Escape does not get through, this ends the loop, and the test fails instead of hanging.
      QTimer::singleShot(std::chrono::seconds(1), &loop, &QEventLoop::quit);
      dialog.show();
      if (isReleased) postMouse(QEvent::MouseButtonRelease, 20);
      // The window handle is there once the dialog has been shown, so this cannot move above
      // show().
      QCoreApplication::postEvent(dialog.windowHandle(), new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, {}));
      loop.exec();
      // In the first round the button was already released while the dialog was open, so this
      // second release must change nothing. In the second round it is the one that ends the press.
      postMouse(QEvent::MouseButtonRelease, 20);
    });
    settle();
    EXPECT_TRUE(isAnswered);
    // Empties the log for the next round as well as checking it.
    EXPECT_EQ(std::exchange(pane->log, {}), "(20)");
  }
}

TEST_F(WaitingInput, AKeyBetweenTwoClicksMakesThemNoDoubleClick) {
  for (const bool hasKey : {false, true}) {
    click(20);
    if (hasKey) postKey(Qt::Key_A, "a");
    settle();
    // Only the window system can mark the press that a double click begins with, so these go to the widget.
    postMouse(QEvent::MouseButtonDblClick, 20, pane->GetPlatformWindow()->native());
    postMouse(QEvent::MouseButtonRelease, 20, pane->GetPlatformWindow()->native());
    settle();
  }
  // The first round gives "(20)" and "double(20)", as the second press reports the double click
  // before the click. The second round gives "(20)a(20)", the key having parted the two.
  EXPECT_EQ(pane->log, "(20)double(20)(20)a(20)");
}

// The first key is kept while isBusy holds. If typing goes on, it stays and comes first: "ab". A
// click after the time in until drops it: "(20)". A click before that time leaves it in place:
// "a(20)".
TEST_F(WaitingInput, WaitsForSomeWorkUntilTheUserWantsSomethingElse) {
  ZT_M_Commander::SwitchTarget(pane);
  using Clock = std::chrono::steady_clock;
  // Whoever types on has not seen that anything waits.
  for (const auto& [until, clicks, expected] : {std::tuple{Clock::now(), false, "ab"},
                                                {Clock::now(), true, "(20)"},
                                                {Clock::time_point::max(), true, "a(20)"}}) {
    pane->log.clear();
    bool isBusy = true;
    bool isFirst = true;
    const auto turn = [&, until = until] {
      gui::processEvents(false, [&](const gui::Message& input) {
        // The exchange runs for key presses alone, so other input does not use up isFirst. The "a"
        // is thus the one key offered for keeping; "b" goes straight to deliverInput.
        const bool isKept = input.code == gui::MessageCode::kKeyDown && std::exchange(isFirst, false);
        if (!isKept || !gui::keepForLater(
                           input, [&] { return isBusy; }, until))
          gui::deliverInput(input);
      });
    };
    postKey(Qt::Key_A, "a");
    for (int count = 0; count < 50; ++count) turn();
    EXPECT_EQ(pane->log, "");
    clicks ? click(20) : postKey(Qt::Key_B, "b");
    for (int count = 0; count < 50; ++count) turn();
    // The condition kept with the key reads isBusy by reference, so the loop below has to empty
    // the store before this round's variables are gone.
    isBusy = false;
    while (gui::isInputKept()) gui::processEvents(true);
    settle();
    EXPECT_EQ(pane->log, expected);
  }
}

// A press may be dated a little early but never late. If it came at 100.7 ms, 100 passes and 101
// fails; anything 2 ms or more too early fails too. Repeating it tries different fractions of a
// millisecond.
TEST_F(WaitingInput, NoPressCountsAsLaterThanItWas) {
  // What is drawn right after a press must not seem to be what it was aimed at.
  for (int press = 0; press < 50; ++press) {
    const auto when = std::chrono::steady_clock::now();
    clickLate(*pane->GetPlatformWindow(), {20, 10}, when);
    settle();
    ASSERT_LE(gui::timeOfPress(), when);
    ASSERT_GT(gui::timeOfPress(), when - std::chrono::milliseconds(2));
  }
}

}  // namespace
