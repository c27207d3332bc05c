/*
 * Hands the default role from one button to another, the old one giving it up first, and clears
 * both roles for a control being destroyed.
 */
#include "framework/controls/default_button.h"

#include "framework/controls/control.h"

ZT_Control* ZT_DefaultButton::fButton = nullptr;
ZT_Control* ZT_DefaultButton::fCancelButton = nullptr;

void ZT_DefaultButton::ChangeDefaultButton(ZT_Control* button, const std::string& newTitle,
                                           const std::string& oldTitle) {
  if (!fButton || fButton == button) return;
  fButton->RemoveDefaultButton(oldTitle);
  fButton = button;
  // After a null button there is no default, so later changes need SetButton first.
  if (button) button->MakeDefaultButton(newTitle);
}

void ZT_DefaultButton::Forget(const ZT_Control* control) {
  if (fButton == control) fButton = nullptr;
  if (fCancelButton == control) fCancelButton = nullptr;
}
