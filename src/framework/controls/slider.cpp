#include "framework/controls/slider.h"

#include "platform/gui/range_widgets.h"

namespace {

constexpr int32_t kPixelsPerTick = 10;

ZT_E_SLIDER_ACTION actionOf(gui::ScrollCode code) {
  constexpr ZT_E_SLIDER_ACTION kActions[] = {kSlider_LineUp,   kSlider_LineDown,      kSlider_PageUp,
                                             kSlider_PageDown, kSlider_ThumbPosition, kSlider_ThumbTrack,
                                             kSlider_End};
  return kActions[static_cast<int>(code)];
}

}  // namespace

ZT_Slider::ZT_Slider(ZT_View* superview, const ZT_S_PaneInfo& info, int16_t maximum, int16_t position, bool tickMarks,
                     bool, bool, bool)
    : ZT_Pane(superview, info), position_(position), maximum_(maximum), tickMarks_(tickMarks) {
  const auto orientation = Width() > Height() ? gui::Orientation::kHorizontal : gui::Orientation::kVertical;
  AdoptWindow(std::make_unique<gui::SliderWidget>(orientation));
  ShowState();
}

void ZT_Slider::ShowState() {
  position_ = std::max<int16_t>(std::min(position_, maximum_), 0);
  const int32_t ticks = std::max(std::max(Width(), Height()) / kPixelsPerTick, 1);
  const int32_t interval = tickMarks_ ? std::max(maximum_ / ticks, 1) : 0;
  static_cast<gui::SliderWidget*>(GetPlatformWindow())->show(maximum_, position_, interval);
}

void ZT_Slider::Announce(int32_t message) { BroadcastMessage({this, kMessageType_Slider, message, position_}); }

void ZT_Slider::SetPosition(int16_t position) {
  position_ = position;
  ShowState();
  Announce(sliderMessage_);
}

void ZT_Slider::SetMaxValue(int16_t maximum) {
  maximum_ = maximum;
  SetPosition(0);
}

void ZT_Slider::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_Control && message.GetSender()) Announce(sliderMessage_);
}

ZT_Size ZT_Slider::GetBestSize() {
  const int16_t thickness = tickMarks_ ? 25 : 15;
  return Width() > Height() ? ZT_Size(Width(), thickness) : ZT_Size(thickness, Height());
}

gui::Result ZT_Slider::HandleWinProcMessage(const gui::Message& message) {
  using enum gui::MessageCode;
  const bool worksControl =
      message.code == kLeftButtonDown || message.code == kLeftDoubleClick || message.code == kMouseWheel;
  return worksControl ? gui::Widget::passOn(message) : ZT_Pane::HandleWinProcMessage(message);
}

gui::Result ZT_Slider::On_HSCROLL(const gui::Message& message) {
  position_ = static_cast<int16_t>(message.value);
  Announce(actionOf(message.scroll));
  return 0;
}

gui::Result ZT_Slider::On_VSCROLL(const gui::Message& message) {
  position_ = static_cast<int16_t>(message.value);
  Announce(sliderMessage_);
  return 0;
}
