/*
 * Shows a topmost tip window, filled with a light tint of the accent colour and framed in that
 * colour, that paints itself through its message handler.
 */
#include "ui/toolbar/drag_outline.h"

#include "platform/gui/port.h"
#include "ui/images/theme.h"

DragOutline::DragOutline(gui::Point corner, gui::Size size)
    : shell_(gui::WindowShell::makeTopLevel(content_, {.role = gui::WindowRole::kTip, .topmost = true}, nullptr)) {
  // Set before the window is shown, so that its first paint already arrives here.
  content_.setHandler(this);
  shell_->setContentSize(size);
  move(corner);
  shell_->setVisible(true);
}

gui::Result DragOutline::handleMessage(const gui::Message& message) {
  if (message.code != gui::MessageCode::kPaint) return gui::kNotHandled;
  constexpr int32_t kTint = 25;
  const gui::Rect bounds = gui::Rect::at({}, content_.size());
  content_.port().fill(bounds, {theme::mixed(theme::face(), theme::accent(), kTint)});
  content_.port().frame(gui::Region(bounds), {theme::accent()}, 1);
  return 0;
}
