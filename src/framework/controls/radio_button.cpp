#include "framework/controls/radio_button.h"

ZT_RadioButton::ZT_RadioButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                               ZT_RadioButtonGroup* group)
    : ZT_NativeButton(superview, info, title, gui::ButtonKind::kRadio) {
  if (group) group->AddButton(this);
}

ZT_Size ZT_RadioButton::GetBestSize() {
  constexpr int32_t kHeight = 18;
  return {Button().naturalSize().width, kHeight};
}

ZT_M_Commander* ZT_RadioButton::GetTabStopTarget() {
  const ZT_RadioButtonGroup* group = GetRadioButtonGroup();
  auto* on = group ? dynamic_cast<ZT_M_Commander*>(group->GetNthButton(group->GetOnButton())) : nullptr;
  return on && on->CanBecomeTarget() ? on : this;
}

bool ZT_RadioButton::OnArrowKey(bool forwards) {
  const ZT_RadioButtonGroup* group = GetRadioButtonGroup();
  const int32_t position = group ? group->GetButtonPosition(this) : 0;
  const int32_t count = position != 0 ? group->GetNumberButtons() : 0;
  for (int32_t distance = 1; distance < count; ++distance) {
    const int32_t index = (position - 1 + (forwards ? distance : count - distance)) % count;
    auto* neighbour = dynamic_cast<ZT_M_Commander*>(group->GetNthButton(static_cast<int16_t>(index + 1)));
    if (!neighbour || !neighbour->CanBecomeTarget()) continue;
    SwitchTarget(neighbour);
    if (auto* radio = dynamic_cast<ZT_RadioButton*>(neighbour)) radio->OnControlClicked(kControlPart_None);
    break;
  }
  return true;
}
