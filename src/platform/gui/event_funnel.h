// The one place where the events of a QWidget become Messages for its Widget. It is a child of the
// QWidget, and so outlives a Widget that is destroyed inside an event. Main thread only.
#pragma once

#include <QObject>
#include <QPoint>
#include <chrono>
#include <map>

#include "platform/gui/drop_site.h"
#include "platform/gui/message.h"

class QContextMenuEvent;
class QInputMethodEvent;
class QKeyEvent;
class QPaintEvent;
class QWheelEvent;

namespace gui {

class Surface;

class EventFunnel final : public QObject {
 public:
  EventFunnel(Widget& widget, std::shared_ptr<Surface> surface);
  ~EventFunnel() override;

  /// The Widget that owns `native`, if any.
  static Widget* widgetOf(const QWidget* native);
  /// Qt's own handling of the event behind `message`.
  static Result passOn(const Message& message);

  /// Whether the user has last used a key and not the mouse.
  static bool isKeyboardInUse();
  /// For every key, also one that no widget gets: the next press is the first of a double click.
  static void noteKeyPress();

  void watch(QWidget* part);
  void detach();
  /// Sends kPaint for what is invalid in a self-drawn widget.
  void paintInvalid();
  void startWidgetTimer(int32_t id, std::chrono::milliseconds period);
  void stopWidgetTimer(int32_t id);
  DropSite& dropSite() { return dropSite_; }

 private:
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void timerEvent(QTimerEvent* event) override;

  /// These answer true when Qt is to do nothing more with the event.
  bool onInput(QObject* receiver, QEvent& event);
  bool onPaint(QPaintEvent& event);
  bool onWheel(QObject* receiver, QWheelEvent& event);
  bool onSidewaysWheel(int32_t turn);
  bool onKeyPress(QObject* receiver, QKeyEvent& event);
  bool opensMenu(QObject* receiver, const QKeyEvent& event);
  bool onComposedText(QObject* receiver, QInputMethodEvent& event);
  void onContextMenu(QObject* receiver, QContextMenuEvent& event);
  void onStateChange(QEvent& event);
  Result send(Message message, QObject* receiver = nullptr, QEvent* event = nullptr);

  Widget* widget_;
  QWidget* const native_;
  const std::shared_ptr<Surface> surface_;
  const bool selfDrawn_;
  DropSite dropSite_;
  std::map<int32_t, int> timers_;  // From the caller's id to Qt's.
  QPoint wheelRemainder_;
};

}  // namespace gui
