// A scroll bar whose range, page and value are all in the same 32-bit units. Outside a scroller it
// moves itself and broadcasts kMessageType_ScrollBar. Main thread only.
#pragma once

#include "framework/controls/platform_control.h"

namespace gui {
class ScrollBarWidget;
}

class ZT_ScrollBar : public ZT_PlatformControl {
 public:
  static constexpr int16_t kThickness = 16;

  /// A frame that is higher than wide makes the bar vertical in any case. With `liveTracking` the
  /// value follows the thumb while it is dragged.
  ZT_ScrollBar(ZT_View* superview, const ZT_S_PaneInfo& info, gui::Orientation orientation, bool liveTracking);

  void SetControlPageSize(int32_t size);
  int32_t GetControlPageSize() const { return pageSize_; }
  void SetScrollUnit(int16_t unit) { scrollUnit_ = unit; }
  int16_t GetScrollUnit() const { return scrollUnit_; }
  /// Where the thumb is, also while it is being dragged.
  int32_t GetTrackPosition() const;

  void SetLongControlValue(int32_t value, bool broadcast = true) override;
  void SetLongControlMin(int32_t minimum) override;
  void SetLongControlMax(int32_t maximum) override;
  void SetControlVal(int16_t value, bool broadcast = true) override { SetLongControlValue(value, broadcast); }
  int16_t GetControlVal() const override { return AsShort(value_); }
  int16_t GetControlMin() const override { return AsShort(minimum_); }
  int16_t GetControlMax() const override { return AsShort(maximum_); }
  void OnControlClicked(int16_t part) override { Broadcast(kMessageType_Control, part); }

  void Enable() override;
  ZT_Size GetBestSize() override;
  ZT_Size GetMinSize() override { return GetBestSize(); }
  ZT_Size GetMaxSize() override { return GetBestSize(); }
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  gui::Result On_HSCROLL(const gui::Message& message) override { return FollowUser(message, true); }
  gui::Result On_VSCROLL(const gui::Message& message) override { return FollowUser(message, false); }

 private:
  gui::ScrollBarWidget& Bar() const;
  int16_t AsShort(int32_t value) const;
  void ShowRange();
  gui::Result FollowUser(const gui::Message& message, bool broadcastAlways);

  int32_t pageSize_ = 0;
  int16_t scrollUnit_ = 1;
  const bool liveTracking_;
};

/// Where a scroll message leads from `value`. A page step keeps one unit of the old page in sight.
int64_t ZT_ScrollTarget(gui::ScrollCode code, int32_t thumb, int32_t value, int32_t unit, int32_t page,
                        bool liveTracking);
