// Arrows that step a number, with or without a field that shows it. A step broadcasts kMessageType_UpDownArrows with
// the new value as its message. Main thread only.
#pragma once

#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"

namespace gui {
class SpinWidget;
}

class ZT_UpDownArrows : public ZT_View, public ZT_M_Broadcaster, public ZT_M_Commander {
 public:
  ZT_UpDownArrows(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, int16_t minimum,
                  int16_t maximum, int16_t value, bool wrap, int16_t /*style*/, bool withEdit);

  /// Takes up a number that has been typed.
  int16_t GetValue() const;
  /// Outside the range it stops at the near end, or with wrapping goes to the far one. Tells nobody.
  void SetValue(int32_t value);
  int16_t GetMinimumValue() const { return minimum_; }
  int16_t GetMaximumValue() const { return maximum_; }
  void SetMinimumValue(int16_t minimum) { SetRange(minimum, maximum_); }
  void SetMaximumValue(int16_t maximum) { SetRange(minimum_, maximum); }
  /// 10 or 16.
  int16_t GetBase() const { return base_; }
  void SetBase(int16_t base);

  bool CanBecomeTarget() override { return IsVisible() && IsEnabled(); }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_WM_NOTIFY(const gui::Message& message) override;

 protected:
  void SetTargetSelf() override;

 private:
  gui::SpinWidget& Spin() const;
  void SetRange(int16_t minimum, int16_t maximum);

  int16_t minimum_ = 0;
  int16_t maximum_ = 0;
  int16_t base_ = 10;
  const bool wrap_;
};
