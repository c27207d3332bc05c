// One rectangle on screen: owns one QWidget and turns its events into Messages. Main thread only.
//
// A self-drawn widget paints into a backing image, so its port can be drawn on and read at any
// time; only invalidated areas are asked for again with kPaint. An adopted widget is a Qt control
// or frame: input and painting reach it only when the handler calls passOn(), and what is drawn on
// its port during kPaint lies on top.
//
// A Widget may be destroyed inside its own handler: the QWidget goes once the event has ended.
#pragma once

#include <chrono>
#include <memory>

#include "platform/gui/message.h"

class QWidget;

namespace gui {

class DropHandler;
class EventFunnel;
class Font;
class Image;
class Region;
class Surface;
enum class Cursor : uint32_t;

class Widget {
 public:
  /// A self-drawn widget, hidden at first. Without a parent it is a top-level window.
  explicit Widget(Widget* parent, bool transparent = false);
  /// Takes over `native` and hides it. With a null `parent` it keeps the Qt parent that it has.
  Widget(std::unique_ptr<QWidget> native, Widget* parent);
  virtual ~Widget();
  Widget(const Widget&) = delete;
  Widget& operator=(const Widget&) = delete;

  /// Null once Qt has destroyed it along with its parent; every other call is then harmless.
  QWidget* native() const;
  /// The Widget that owns `native` or its nearest ancestor.
  static Widget* containing(const QWidget* native);
  bool isSelfDrawn() const { return selfDrawn_; }

  void setHandler(MessageHandler* handler) { handler_ = handler; }
  MessageHandler* handler() const { return handler_; }
  /// Calls the handler, with this widget as the message's window.
  Result send(Message message);
  /// Sends the message to the parent, with this widget as its source.
  Result notifyParent(Message message);
  /// Lets Qt's own handler have the event behind `message`.
  static Result passOn(const Message& message);
  /// Funnels the input of an inner part of an adopted control too, such as a combo box's editor.
  void watchPart(QWidget* part);

  Widget* parent() const;
  void setParent(Widget* parent);
  Rect frame() const;  ///< In the parent's coordinates.
  Size size() const;
  void move(Point corner);
  void resize(Size size);
  void raise();
  void lower();
  Point toScreen(Point point) const;
  Point fromScreen(Point point) const;

  void setVisible(bool visible);
  bool isVisible() const;  ///< It and all of its ancestors are shown.
  void setEnabled(bool enabled);
  bool isEnabled() const;
  void setFocus();
  bool hasFocus() const;
  void activateWindow();
  void setCursor(Cursor cursor);

  /// The look of an adopted control. Alignment applies to those that show a line of text.
  void setFont(const Font& font);
  void setTextColor(Color color);
  void setBackgroundColor(Color color);
  void setTextAlignment(Alignment alignment);

  Port& port();
  void invalidate(bool erase = true);
  void invalidate(const Rect& area, bool erase = true);
  void invalidate(const Region& area, bool erase = true);
  /// Paints what is invalid and brings it on screen before returning.
  void paintNow();
  /// Moves the pixels, but not the children, and invalidates what is uncovered.
  void scrollPixels(int32_t dx, int32_t dy);
  /// The same within `area` alone.
  void scrollPixels(int32_t dx, int32_t dy, const Rect& area);
  /// What the widget and its children look like now.
  Image grab();

  /// Sends kTimer with `id` at every period. Starting an id again restarts it.
  void startTimer(int32_t id, std::chrono::milliseconds period);

  /// The handler is not owned; null refuses drags again.
  void setDropHandler(DropHandler* handler);
  /// Sends kDropFiles for files that are dropped while there is no drop handler.
  void setAcceptsFiles(bool accept);

  /// Expires when the widget is destroyed: for code that calls out and then goes on.
  std::weak_ptr<Widget> weak() const { return self_; }

 private:
  friend class EventFunnel;

  void attach(QWidget* native, bool transparent);

  const bool selfDrawn_;
  MessageHandler* handler_ = nullptr;
  std::shared_ptr<Widget> self_;  // Does not own: it only feeds weak().
  std::shared_ptr<Surface> surface_;
  EventFunnel* funnel_ = nullptr;  // A child of the QWidget, which clears this when it goes first.
};

}  // namespace gui
