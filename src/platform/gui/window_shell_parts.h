// The inside of a WindowShell, shared with the MDI area. For this folder only.
#pragma once

#include <QPointer>
#include <QSizeGrip>
#include <QWidget>
#include <memory>

#include "platform/gui/content_scroller.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/message.h"
#include "platform/gui/native_menu.h"
#include "platform/gui/window_shell.h"

namespace gui {

struct WindowShell::Parts {
  /// Sends a message to the content, if that and the shell still exist.
  Result tell(const Message& message) const;
  /// Turns an event of the frame widget into messages. Answers true when Qt must not see it.
  bool handleFrameEvent(QEvent& event);
  /// What lies between the frame widget's edge and the content.
  QMargins contentMargins() const;
  void fitContent();
  /// What the content can't do without.
  QSize neededSize() const { return style.resizable ? minimum : fixedSize; }
  QSize frameSizeFor(QSize content) const;
  void liftOntoScreen() const;
  void applyLimits(QSize content);
  void handleResize();

  std::weak_ptr<Widget> content;
  WindowStyle style;
  std::u16string title;  ///< Qt adds that of a maximized MDI child to its own.
  bool mdiChild = false;
  QPointer<QWidget> frame;
  QPointer<NativeMenuBar> menuBar;
  QPointer<QSizeGrip> grip;
  QSize minimum{0, 0};
  QSize maximum{QWIDGETSIZE_MAX, QWIDGETSIZE_MAX};
  QSize fixedSize{0, 0};  ///< Of the content of a window that is not resizable.
  QSize requestedSize;    ///< Of the frame widget: any other size is the user's doing.
  std::unique_ptr<Timer> resizePause;
  std::unique_ptr<ContentScroller> scroller;  ///< Null in a frame without a border, or inside another.
};

/// The content of the shell whose frame widget this is, or null.
Widget* contentOfFrame(const QWidget* frame);

}  // namespace gui
