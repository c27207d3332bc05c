// What push buttons, check boxes and radio buttons share: the desktop draws them, while the framework decides their
// values and what their keys do. Main thread only.
#pragma once

#include "framework/controls/platform_control.h"
#include "platform/gui/button_widget.h"

class ZT_NativeButton : public ZT_PlatformControl {
 public:
  void SetTitle(const CXString& title) override;
  void SetControlVal(int16_t value, bool broadcast = true) override;
  void SetLongControlValue(int32_t value, bool broadcast = true) override;

  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  ZT_Size GetBestSpaceBetween() override { return {10, 10}; }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;

 protected:
  ZT_NativeButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, gui::ButtonKind kind);

  gui::ButtonWidget& Button() const { return static_cast<gui::ButtonWidget&>(*GetPlatformWindow()); }
  virtual bool IsClickKey(char16_t key) const { return key == gui::kKeySpace; }
  /// Answers whether it used the key.
  virtual bool OnArrowKey(bool /*forwards*/) { return false; }
};
