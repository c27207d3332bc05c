// A frameless window that shows where a dragged tool bar would go. It is on screen while it lives. Main thread only.
#pragma once

#include <memory>

#include "platform/gui/widget.h"
#include "platform/gui/window_shell.h"

class DragOutline final : private gui::MessageHandler {
 public:
  DragOutline(gui::Point corner, gui::Size size);
  ~DragOutline() { content_.setHandler(nullptr); }

  void move(gui::Point corner) { shell_->move(corner); }

 private:
  gui::Result handleMessage(const gui::Message& message) override;

  gui::Widget content_{nullptr};
  std::unique_ptr<gui::WindowShell> shell_;
};
