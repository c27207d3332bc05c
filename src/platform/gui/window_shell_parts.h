// The inside of a WindowShell, shared with the MDI area. For this folder only.
#pragma once

#include <QPointer>
#include <QSizeGrip>
#include <QWidget>
#include <memory>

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
  QSize requestedSize;  ///< Of the frame widget: any other size is the user's doing.
  std::unique_ptr<Timer> resizePause;
};

/// The content of the shell whose frame widget this is, or null.
Widget* contentOfFrame(const QWidget* frame);

}  // namespace gui
