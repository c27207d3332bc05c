#include "framework/controls/radio_button_group.h"

#include "framework/controls/control.h"

void ZT_RadioButtonGroup::AddButton(ZT_Control* control) {
  if (!control || GetButtonPosition(control) != 0) return;
  control->SetButtonGroup(this);
  if (buttons_.empty()) {
    if (control->GetControlVal() == 0) control->SetControlVal(1, true);
    onButton_ = control;
  } else if (control->GetControlVal() == 1) {
    HandOver(control);
  }
  buttons_.push_back(control);
  control->AddListener(this);
}

void ZT_RadioButtonGroup::RemoveButton(ZT_Control* control) {
  std::erase(buttons_, control);
  if (onButton_ == control) onButton_ = nullptr;
}

ZT_Control* ZT_RadioButtonGroup::GetNthButton(int16_t n) const {
  return n >= 1 && n <= GetNumberButtons() ? buttons_[n - 1] : nullptr;
}

int16_t ZT_RadioButtonGroup::GetButtonPosition(const ZT_Control* control) const {
  const auto found = std::ranges::find(buttons_, control);
  return static_cast<int16_t>(found == buttons_.end() ? 0 : found - buttons_.begin() + 1);
}

void ZT_RadioButtonGroup::HandOver(ZT_Control* onButton) {
  if (ZT_Control* previous = std::exchange(onButton_, onButton)) previous->SetControlVal(0, true);
}

void ZT_RadioButtonGroup::TurnButtonOn(int16_t n) {
  ZT_Control* button = GetNthButton(n);
  if (!button || button == onButton_) return;
  HandOver(button);
  if (onButton_ == button) button->SetControlVal(1, true);
}

void ZT_RadioButtonGroup::ListenForMessage(ZT_Message& message) {
  auto* sender = static_cast<ZT_Control*>(message.GetSender());
  if (message.GetType() != kMessageType_Control || GetButtonPosition(sender) == 0) return;
  // By position, since a listener may change the group.
  for (int16_t n = 1; ZT_Control* button = GetNthButton(n); ++n) {
    if (button != sender && button->GetControlVal() > 1) button->SetControlVal(0, true);
  }
  if (GetButtonPosition(sender) != 0 && sender != onButton_ && sender->GetControlVal() >= 1) HandOver(sender);
}
