// Qt's events, sent the way the window system sends them, through the funnel to the panes.
#include <gtest/gtest.h>

#include <QtGui/qevent.h>
#include <QApplication>
#include <QHeaderView>
#include <QMimeData>
#include <QUrl>

#include "framework/commander/commander.h"
#include "framework/events/event.h"
#include "framework/mouse/mouse_tracker.h"
#include "framework/panes/window_list_header.h"
#include "framework/scrolling/scroll_bar.h"
#include "framework/scrolling/scroller.h"
#include "framework/transfer/drag_source.h"
#include "framework/transfer/drag_target.h"
#include "platform/gui/input.h"
#include "platform/gui/mime_data.h"
#include "platform/gui/system_colors.h"
#include "tests/support/gui.h"
#include "tests/support/root_view.h"

namespace {

// The native widget behind a pane, to which the tests send Qt's events.
QWidget* widgetOf(const ZT_Pane* pane) { return pane->GetPlatformWindow()->native(); }

// Queues one event of the left button. Qt names the button that changed, none for a move, and
// those held after the event, none for a release.
void postMouse(QWidget* widget, QEvent::Type type, QPoint at) {
  const Qt::MouseButton changed = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
  const Qt::MouseButton held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
  // Made only when due: mouse events that exist together share their device's position.
  const auto send = [=] {
    QMouseEvent event(type, at, widget->mapToGlobal(at), changed, held, Qt::NoModifier);
    QApplication::sendEvent(widget, &event);
  };
  // Queued rather than sent, because a press handler that tracks the mouse does not return until
  // the release. The later events have to be waiting for the loop it runs. Qt drops the call if
  // the widget is destroyed first.
  QMetaObject::invokeMethod(widget, send, Qt::QueuedConnection);
}

/// Presses at the first point, moves through the others and lets go at the last.
void dragThrough(QWidget* widget, const std::vector<QPoint>& points) {
  // One point makes a plain click, with press and release in the same place. An empty list is not
  // allowed.
  postMouse(widget, QEvent::MouseButtonPress, points.front());
  for (size_t i = 1; i < points.size(); ++i) postMouse(widget, QEvent::MouseMove, points[i]);
  postMouse(widget, QEvent::MouseButtonRelease, points.back());
  QApplication::processEvents();
}

// A pane that takes part in typing, clicking, dragging and dropping, and records what reaches it
// or passes it on to the test through onClick.
class Probe : public ZT_View, public ZT_M_Commander, public ZT_M_DragSource, public ZT_M_DragTarget {
 public:
  explicit Probe(ZT_View* superview) : ZT_View(superview, {10, 10, 110, 110}) { SetDestPane(this); }

  using ZT_M_DragSource::BeginDrag;
  bool CanBecomeTarget() override { return true; }
  bool DoKeyDown(uint16_t key, const ZT_Event& event) override {
    // The flag is kept beside the code because two different keys can share a code.
    keys.emplace_back(key, event.IsCharacter());
    return true;
  }
  void OnDrop(IDataObject* data, uint16_t, gui::Point, uint32_t*) override {
    data->GetData(gui::kFormatFiles, &dropped);
  }

  // A test that clicks the probe has to set this first; calling an empty std::function throws.
  std::function<void(ZT_Event&, ZT_Point&)> onClick;
  std::vector<std::pair<int, bool>> keys;
  gui::DataBytes dropped;

 protected:
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t) override {
    // Destroying the pane destroys onClick along with its captures, which the running handler may
    // still use; the local copy outlives both.
    const auto handler = onClick;  // It may delete the pane.
    handler(event, point);
  }
};

class PaneInput : public testing::Test {
 protected:
  RootView root;
  // Dangles once a test has deleted the pane, so such a test has to look at root instead.
  Probe* probe = new Probe(&root);
};

// Delete and the letter Ë both arrive as code 203 and differ just in the character flag. Delete
// must not count as a character although Qt gives it the text "\x7F", while Backtab has no text
// and still must arrive as the character 9.
TEST_F(PaneInput, KeysAreToldFromLettersWithTheSameCode) {
  ZT_M_Commander::SwitchTarget(probe);
  const std::pair<int, const char*> typed[] = {
      {Qt::Key_Delete, "\x7F"}, {Qt::Key_Ediaeresis, "Ë"}, {Qt::Key_Backtab, ""}, {Qt::Key_Print, ""}};
  for (const auto& [key, text] : typed) {
    QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, QString::fromUtf8(text));
    QApplication::sendEvent(widgetOf(probe), &press);
  }
  // An input method commits its text without any key press; it has to arrive as a character all
  // the same.
  QInputMethodEvent composed;
  composed.setCommitString(QString::fromUtf8("日"));
  QApplication::sendEvent(widgetOf(probe), &composed);
  EXPECT_EQ(probe->keys, (decltype(probe->keys){
                             {203, false}, {203, true}, {9, true}, {gui::kKeyPrintScreen, false}, {u'日', true}}));
}

// From the press at 20, the move to 22 is not reported but the one to 23 is. After that the slop
// no longer applies, so 21 is reported although it is nearer to the press than 22 was.
TEST_F(PaneInput, ATrackerIgnoresTheSlopUntilItHasBeenLeft) {
  std::vector<int> seen;
  ZT_Point released;
  probe->onClick = [&](ZT_Event&, ZT_Point& point) {
    ZT_MouseTracker tracker(probe, [&](ZT_Pane*, ZT_Point& where, void*) { seen.push_back(where.h()); });
    tracker.TrackMouse(point);
    released = tracker.GetLastMouseLocation();
  };
  dragThrough(widgetOf(probe), {{20, 20}, {22, 20}, {23, 20}, {21, 20}});
  EXPECT_EQ(seen, (std::vector{23, 21}));
  // The release adds no entry to seen, yet its place is what the tracker remembers last.
  EXPECT_EQ(released, ZT_Point(21, 20));
}

TEST_F(PaneInput, APaneMayBeDeletedWhileItTracks) {
  probe->onClick = [&](ZT_Event&, ZT_Point& point) {
    // The move to 40 leaves the slop and deletes the pane while the move to 50 and the release
    // still wait. The tracker must not call back again, as that would delete the pane twice.
    ZT_MouseTracker(probe, [](ZT_Pane* pane, ZT_Point&, void*) { delete pane; }).TrackMouse(point);
  };
  dragThrough(widgetOf(probe), {{20, 20}, {40, 20}, {50, 20}});
  EXPECT_TRUE(root.GetSubPaneList().empty());
}

TEST_F(PaneInput, APressBecomesADragWhenItGoesFurtherThanAClickSlips) {
  std::vector<bool> drags;
  probe->onClick = [&](ZT_Event& event, ZT_Point&) { drags.push_back(probe->BeginDrag(event)); };
  // A move of exactly clickSlip() is still a click, and one pixel more is a drag.
  for (const int further : {0, 1}) dragThrough(widgetOf(probe), {{20, 20}, {20, 20 + gui::clickSlip() + further}});
  EXPECT_EQ(drags, (std::vector{false, true}));
}

// Where both actions are allowed, a drop moves, or copies with Control held. Where copying alone
// is allowed, it copies without any key.
TEST_F(PaneInput, FilesFromAnotherProgramAreDropped) {
  QMimeData files;
  files.setUrls({QUrl::fromLocalFile("/pictures/a b.jpg"), QUrl("https://example.org/b.jpg")});
  const Qt::DropActions both = Qt::CopyAction | Qt::MoveAction;
  const std::tuple<Qt::DropActions, Qt::KeyboardModifier, Qt::DropAction> cases[] = {
      {both, Qt::NoModifier, Qt::MoveAction},
      {both, Qt::ControlModifier, Qt::CopyAction},
      {Qt::CopyAction, Qt::NoModifier, Qt::CopyAction}};
  for (const auto& [allowed, keys, action] : cases) {
    // Each drop is preceded by an enter event, the order in which Qt reports a real drag.
    QDragEnterEvent enter({5, 5}, allowed, &files, Qt::LeftButton, keys);
    QDropEvent drop({5, 5}, allowed, &files, Qt::LeftButton, keys);
    QApplication::sendEvent(widgetOf(probe), &enter);
    QApplication::sendEvent(widgetOf(probe), &drop);
    EXPECT_TRUE(drop.isAccepted());
    EXPECT_EQ(drop.dropAction(), action);
  }
  // The web address is left out, as it is no local file, and the space in the name survives. Each
  // drop overwrites dropped, so this looks at the last one.
  EXPECT_EQ(gui::unpackFileList(probe->dropped), std::vector<std::string>{"/pictures/a b.jpg"});
}

/// What Qt offers for the clipboard of a program that hangs, which it gives five seconds for each question.
struct SilentOffer : QMimeData {
  QStringList formats() const override {
    ++questions;
    return {};
  }
  // Mutable because formats() is const in QMimeData.
  mutable int questions = 0;
};

// Making the source and reading its formats may cost one question between them. The empty list has
// to count as an answer, not as a reason to ask again.
TEST(Offers, AreAskedForOnlyOnce) {
  const SilentOffer offer;
  EXPECT_TRUE(gui::MimeSource(&offer).formats().empty());
  EXPECT_EQ(offer.questions, 1);
}

TEST_F(PaneInput, WheelAndThumbScrollAScroller) {
  auto* scroller = new ZT_Scroller(&root, {0, 0, 300, 200}, 0, 0, 0, 0, false, true, false, true, false);
  auto* view = new ZT_View(scroller, {0, 0, 284, 200});
  view->SetScrollUnit({10, 10});
  // Far taller than a 16-bit coordinate can express, so the test covers the long forms of size and
  // position.
  view->SetImageSizeLarge({100, 1'000'000});
  scroller->SetScrollingView(view);
  for (const int turn : {-60, -60, -240}) {
    QWheelEvent wheel({5, 5}, {5, 5}, {}, {0, turn}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(widgetOf(view), &wheel);
  }
  // Qt counts 120 for one notch of the wheel. The turns add up to 360, three notches of one
  // 10-pixel unit each, so the two halves of 60 must be summed and not lost.
  EXPECT_EQ(view->GetScrolledAmtLong().v(), 30);
  // After 30 pixels the thumb is still at the top of its track, where the press at 24 is to catch
  // it. Pulled to the bottom, it must reach the very end: 1'000'000 less the 200 visible makes
  // 999'800.
  dragThrough(widgetOf(scroller->GetVScrollBar()), {{8, 24}, {8, 100}, {8, 199}});
  EXPECT_EQ(view->GetScrolledAmtLong().v(), 999'800);
}

using WindowColors = GuiTest;

TEST_F(WindowColors, BackgroundsFollowTheThemeUnlessTheyWereChosen) {
  ZT_Window* window = openWindow("Form");
  auto* chosen = new ZT_View(window, {10, 10, 20, 20});
  chosen->SetBackgroundColor(ZT_RGB_RED_COLOR);
  auto* usual = new ZT_View(window, {30, 10, 20, 20});
  // Passing the system's own colour is what makes this view follow the theme; red matches no such
  // colour here and has to stay.
  usual->SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  const QPalette light = QApplication::palette();
  QPalette dark = light;
  dark.setColor(QPalette::Window, QColor(40, 41, 42));
  QApplication::setPalette(dark);
  // Widgets learn of a new palette through events, so these must run before the colours are read.
  settleEvents();
  EXPECT_EQ(gui::Color(usual->GetBackgroundColor()), (gui::Color{40, 41, 42}));
  EXPECT_EQ(chosen->GetBackgroundColor(), ZT_RGB_RED_COLOR);
  // The palette belongs to the whole application, so it is put back for later tests as well as to
  // check the way back. The checks above are EXPECT, which lets the test get here even when one
  // fails.
  QApplication::setPalette(light);
  settleEvents();
  EXPECT_EQ(gui::Color(usual->GetBackgroundColor()), gui::systemColor(gui::SystemColor::kButtonFace));
}

TEST_F(PaneInput, AHeaderBroadcastsTheClickedColumn) {
  struct Listener : ZT_M_Listener {
    void ListenForMessage(ZT_Message& message) override { columns.push_back(message.GetMessage()); }
    std::vector<int> columns;
  } listener;
  auto* header = new ZT_WindowListHeader(&root, {0, 0, 300, 20});
  header->AddListener(&listener);
  for (const char* title : {"Name", "Size"}) header->AddItem({.title = title, .width = 100});
  // A QHeaderView is a scroll area, which takes its mouse events on the viewport.
  QWidget* titles = static_cast<QHeaderView*>(widgetOf(header))->viewport();
  dragThrough(titles, {{150, 10}});
  // Pulls the border between the columns from 99 to 139, which widens the first to about 140 and
  // must not count as a click. The click at 120 then falls into column 0; with the old widths it
  // would have been column 1.
  dragThrough(titles, {{99, 10}, {139, 10}});
  dragThrough(titles, {{120, 10}});
  EXPECT_EQ(listener.columns, (std::vector{1, 0}));
}

}  // namespace
