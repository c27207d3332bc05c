#include "framework/controls/push_button.h"

#include "framework/controls/control_support.h"
#include "framework/controls/default_button.h"

ZT_PushButton::ZT_PushButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, bool defaultButton)
    : ZT_NativeButton(superview, info, title, gui::ButtonKind::kPush) {
  SetIsDefaultButton(defaultButton);
  Button().setDefault(defaultButton);
  OfferAsDefault(true);
}

void ZT_PushButton::OfferAsDefault(bool offer) {
  if (!offer && ZT_DefaultButton::GetButton() != this) return;
  if (GetIsDefaultButton()) ZT_DefaultButton::SetButton(offer ? this : nullptr);
}

void ZT_PushButton::EnableSelf() {
  ZT_NativeButton::EnableSelf();
  OfferAsDefault(true);
}

void ZT_PushButton::DisableSelf() {
  ZT_NativeButton::DisableSelf();
  OfferAsDefault(false);
}

void ZT_PushButton::MakeDefaultButton(const CXString& title) {
  SetTitle(title);
  Button().setDefault(true);
}

void ZT_PushButton::RemoveDefaultButton(const CXString& title) {
  SetTitle(title);
  Button().setDefault(false);
}

bool ZT_PushButton::ClickIfEnabled() {
  if (!IsEnabled()) return false;
  OnControlClicked(kControlPart_Inside);
  return true;
}

bool ZT_PushButton::OnArrowKey(bool forwards) {
  controls::moveTarget(*this, forwards);
  return true;
}

ZT_Size ZT_PushButton::GetBestSize() {
  constexpr int32_t kStandardWidth = 58;
  constexpr int32_t kPadding = 16;
  constexpr int32_t kHeight = 20;
  const CXString title = GetTitle();
  const bool isStandard = title == u"OK" || title == u"Cancel";
  return {isStandard ? kStandardWidth : controls::labelWidth(*this, title) + kPadding, kHeight};
}
