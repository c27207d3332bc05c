// Input that comes while one press is still being handled, and waits for its turn.
#pragma once

#include <QEvent>
#include <QPointF>
#include <QPointer>
#include <QWindow>
#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <vector>

class QMouseEvent;

namespace gui {

/// An input event of a window that can be sent again.
class HeldEvent {
 public:
  HeldEvent(QObject* window, const QEvent& event);
  /// A key press, or a text from an input method, for the text field that has the keyboard when this is its turn.
  explicit HeldEvent(std::unique_ptr<QEvent> forText);

  /// Unless the window is gone, or something modal keeps input from it.
  void send() const;
  const QEvent* get() const { return event_.get(); }
  /// Null when it has gone, or none has the keyboard yet.
  QWindow* findWindow() const;
  bool isPassedOn() const { return isPassedOn_; }
  bool isForText() const { return isForText_; }
  std::unique_ptr<QEvent> take() { return std::move(event_); }

 private:
  QPointer<QWindow> window_;
  /// For whatever window has the keyboard then.
  bool isPassedOn_;
  bool isForText_ = false;
  /// The mouse was above the picture of what is being dragged, which is gone when this is sent.
  bool isAboveDragged_ = false;
  std::unique_ptr<QEvent> event_;
  /// In the window and on the screen.
  QPointF places_[2];
};

/// Whether the window is a dialog that only shows how far some work has come.
bool passesKeysOn(const QObject& window);

/// Whether the window is a dialog or a menu, and a loop runs inside the one of that depth. It has to be answered first.
bool hasOpenedInside(int loopDepth, const QObject& window);

/// Whether the event was a click into a part of the window that some work has blocked, or a question that opened only
/// after the click. It waits for the end of that, with all that comes behind it, which was meant for the clicked place.
bool keepBlockedClick(QObject& window, QEvent& event);

/// Qt hands out all input that is there in one go, also to a loop that has just ended. What that was not meant for is
/// kept here and comes again, in order, when the handler has returned or runs a loop of its own.
class HeldInput final : public QObject {
 public:
  static HeldInput& instance();

  /// From now on this sees input before the event filters that exist.
  void standFirst();
  /// Between the two, all input is kept, but for dialogs that have opened inside the loop of that depth, which is about
  /// to end.
  void close(int loopDepth) { closed_.push_back(loopDepth); }
  /// `earlier` has come before what is kept.
  void open(std::vector<HeldEvent> earlier);

  /// To be called when a question has opened under a press and has taken its release. Both come again, before all that
  /// waits, which the user did behind them.
  void repeatClick(QWindow& window, const QMouseEvent& press);

  /// Keeps this event and all later ones, except for dialogs and menus, for as long as `isBusy` answers true, or until
  /// the user does something after that time, but for typing on.
  void keepWhile(std::function<bool()> isBusy, QObject* window, const QEvent& event,
                 std::chrono::steady_clock::time_point until = std::chrono::steady_clock::time_point::max());
  /// Whether it has waited, and is on its way now.
  bool isSent(const QEvent& event) const { return &event == sent_; }
  bool isSending() const { return sent_; }
  bool waitsForWork() const { return work_ && !events_.empty(); }
  bool isEmpty() const { return events_.empty(); }
  /// Whether something waits, and it is not the turn of what the caller is handling.
  bool isWaiting() const;
  /// Whether a window is going to close. Whoever gets impatient tries again, and would close the question that this
  /// asks.
  bool waitsToClose() const;
  /// Whether what is typed in the window waits behind that.
  bool keepsTextsOf(const QObject& window) const;
  /// Has texts wait behind all that waits for some work, or before it.
  enum class Place { kFirst, kLast };
  void addTexts(std::deque<std::unique_ptr<QEvent>> texts, Place place);
  /// To be called when the user has cancelled a question. What waits behind the input that has led to it was meant for
  /// the next place.
  void dropRest();
  /// To be called when what waits came after the input that has led to the question that is open.
  void noteQuestion() { waitsForAnswer_ = true; }
  void giveUp(bool withKeys);

 private:
  using QObject::QObject;
  bool eventFilter(QObject* receiver, QEvent* event) override;
  bool isKept(QObject* window, const QEvent& event) const;
  bool keepClosing(QObject& window, const QEvent& event);
  void scheduleNext();
  void sendNext();
  void sendTexts();
  bool isBusy() const;
  void waitOrGiveUp();
  void noteKey(const QEvent& event);
  bool endsWaiting(QObject& window, const QEvent& event) const;

  std::deque<HeldEvent> events_;
  /// What all but dialogs and menus wait for, while something waits.
  std::function<bool()> work_;
  bool waitsForAnswer_ = false;
  std::chrono::steady_clock::time_point waitsUntil_;
  std::chrono::steady_clock::time_point waitsSince_;
  std::chrono::steady_clock::time_point lastKept_;
  std::chrono::steady_clock::time_point lastWorked_;
  /// When the user pressed the last key that is kept.
  std::chrono::steady_clock::time_point lastKey_;
  /// When a key such as Alt went down, unless something else was pressed after it.
  std::chrono::steady_clock::time_point lastModifier_;
  const QEvent* sent_ = nullptr;
  /// The depths of the loops that are about to end.
  std::vector<int> closed_;
  bool isScheduled_ = false;
};

}  // namespace gui
