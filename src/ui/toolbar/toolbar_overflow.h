// The button at the end of a tool bar that is wider than its window. It opens a menu of the buttons behind the edge.
// Main thread only.
#pragma once

#include "platform/gui/widget.h"

class CUI_Toolbar;

class ToolbarOverflow final : private gui::MessageHandler {
 public:
  /// Lies in the tool bar, which must outlive it.
  explicit ToolbarOverflow(CUI_Toolbar& toolbar);
  ~ToolbarOverflow() { button_.setHandler(nullptr); }

  /// Shows or hides the button, as the tool bar's width asks.
  void update();

 private:
  static constexpr int32_t kWidth = 18;

  gui::Result handleMessage(const gui::Message& message) override;
  void draw();
  void openMenu();

  CUI_Toolbar& toolbar_;
  gui::Widget button_;
};
