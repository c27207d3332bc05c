// A strip across the top of the screen that carries the menu bar of a program without a frame. Closing it quits. The
// menu bar owns it. Main thread only.
#pragma once

#include <memory>
#include <string>

#include "platform/gui/widget.h"
#include "platform/gui/window_shell.h"

class ZT_MenuBarWindow_Win final : private gui::MessageHandler {
 public:
  explicit ZT_MenuBarWindow_Win(const std::string& title);
  ~ZT_MenuBarWindow_Win();

  gui::Widget* GetPlatformWindow() const { return content_.get(); }
  int16_t Height() const;

 private:
  gui::Result handleMessage(const gui::Message& message) override;

  std::unique_ptr<gui::Widget> content_;
  std::unique_ptr<gui::WindowShell> shell_;
};
