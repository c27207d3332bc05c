// A control whose look and input come from a Qt control, which the subclass hands to
// CreateChildWindow or AdoptWindow. It can be the target of keys and commands. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/controls/control.h"

class ZT_PlatformControl : public ZT_Control, public ZT_M_Commander {
 public:
  gui::Widget* GetPlatformControl() const { return GetPlatformWindow(); }
  bool UsingLargeValues() const { return int64_t{maximum_} - minimum_ > INT16_MAX; }
  void OnIdle() { OnIdleSelf(); }

  /// Tells the listeners, and leaves the value alone.
  void OnControlClicked(int16_t /*part*/) override { Broadcast(kMessageType_Control, GetMessage()); }
  void PrepareDraw(ZT_Canvas* = nullptr) override { SetLastPrepareDrawPane(this); }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  bool CanBecomeTarget() override;

 protected:
  /// Keys and commands that it does not use go to its window.
  ZT_PlatformControl(ZT_View* superview, const ZT_S_PaneInfo& info, CXString title = {}, int16_t value = 0,
                     int16_t minimum = 0, int16_t maximum = 0);

  virtual void OnIdleSelf() {}
  void OnDrawSelf(ZT_Region&) override { ClearLastPrepareDrawPane(); }
  void SetTargetSelf() override;
  void StopBeingTargetSelf() override { SetFocus(false); }

 private:
  gui::Result OnNativeMouseMessage(const gui::Message& message);
};
