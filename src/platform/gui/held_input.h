// Input that comes while one press is still being handled, and waits for its turn.
#pragma once

#include <QEvent>
#include <QPointF>
#include <QPointer>
#include <QWindow>
#include <deque>
#include <memory>
#include <vector>

namespace gui {

/// An input event of a window that can be sent again.
class HeldEvent {
 public:
  HeldEvent(QObject* window, const QEvent& event);

  /// Unless the window is gone, or something modal keeps input from it.
  void send() const;
  const QEvent* get() const { return event_.get(); }

 private:
  QWindow* findWindow() const;

  QPointer<QWindow> window_;
  /// The mouse was above the picture of what is being dragged, which is gone when this is sent.
  bool isAboveDragged_;
  std::unique_ptr<QEvent> event_;
  /// In the window and on the screen.
  QPointF places_[2];
};

/// Qt hands out all input that is there in one go, also to a loop that has just ended. What that was not meant for is
/// kept here and comes again, in order, when the handler has returned or runs a loop of its own.
class HeldInput final : public QObject {
 public:
  static HeldInput& instance();

  /// From now on this sees input before the event filters that exist.
  void standFirst();
  /// Between the two, all input is kept.
  void close() { ++closed_; }
  /// `earlier` has come before what is kept.
  void open(std::vector<HeldEvent> earlier);

 private:
  using QObject::QObject;
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void scheduleNext();
  void sendNext();

  std::deque<HeldEvent> events_;
  const QEvent* sent_ = nullptr;
  int closed_ = 0;
  bool isScheduled_ = false;
};

}  // namespace gui
