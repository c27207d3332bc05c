#include "framework/controls/up_down_arrows.h"

#include "platform/gui/range_widgets.h"

ZT_UpDownArrows::ZT_UpDownArrows(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                                 int16_t minimum, int16_t maximum, int16_t value, bool wrap, int16_t, bool withEdit)
    : ZT_View(superview, info, false), ZT_M_Commander(superCommander), wrap_(wrap) {
  isAContainer_ = false;
  AdoptWindow(std::make_unique<gui::SpinWidget>(withEdit));
  SetRange(minimum, maximum);
  SetValue(value);
}

gui::SpinWidget& ZT_UpDownArrows::Spin() const { return static_cast<gui::SpinWidget&>(*GetPlatformWindow()); }

int16_t ZT_UpDownArrows::GetValue() const { return static_cast<int16_t>(Spin().value()); }

void ZT_UpDownArrows::SetValue(int32_t value) {
  if (value < minimum_) {
    value = wrap_ ? maximum_ : minimum_;
  } else if (value > maximum_) {
    value = wrap_ ? minimum_ : maximum_;
  }
  Spin().setValue(value);
}

void ZT_UpDownArrows::SetRange(int16_t minimum, int16_t maximum) {
  minimum_ = minimum;
  maximum_ = maximum;
  Spin().setRange(minimum, maximum);
}

void ZT_UpDownArrows::SetBase(int16_t base) {
  constexpr int16_t kDecimal = 10;
  constexpr int16_t kHexadecimal = 16;
  if (base != kDecimal && base != kHexadecimal) return;
  base_ = base;
  Spin().setBase(base);
}

void ZT_UpDownArrows::SetTargetSelf() { Spin().setFocus(); }

gui::Result ZT_UpDownArrows::HandleWinProcMessage(const gui::Message& message) {
  using enum gui::MessageCode;
  switch (message.code) {
    case kChar:
      if (message.key == gui::kKeyTab || message.key == gui::kKeyReturn || message.key == gui::kKeyEscape) break;
      [[fallthrough]];
    case kKeyDown:
    case kLeftButtonDown:
    case kLeftDoubleClick:
    case kMouseWheel:
      return gui::Widget::passOn(message);
    case kSetFocus:
      SwitchTarget(this);
      return 0;
    default:
      return ZT_View::HandleWinProcMessage(message);
  }
  gui::Message forCommanders = message;
  forCommanders.nativeEvent = nullptr;
  return ZT_View::HandleWinProcMessage(forCommanders);
}

gui::Result ZT_UpDownArrows::On_WM_NOTIFY(const gui::Message& message) {
  SetValue(GetValue() + message.value);
  BroadcastMessage({this, kMessageType_UpDownArrows, GetValue()});
  return 0;
}
