// A button in the desktop's style, which broadcasts its message when it is clicked. Main thread only.
#pragma once

#include "framework/controls/native_button.h"

class ZT_PushButton : public ZT_NativeButton {
 public:
  /// A default button becomes ZT_DefaultButton's, and again whenever it is activated or enabled.
  ZT_PushButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, bool defaultButton = false);

  bool HandleDefaultKey(bool = true) override { return ClickIfEnabled(); }
  bool HandleCancelKey(bool = true) override { return ClickIfEnabled(); }
  /// These two change the look and the title only.
  void MakeDefaultButton(const CXString& title) override;
  void RemoveDefaultButton(const CXString& title) override;

  ZT_Size GetBestSize() override;
  ZT_Size GetBestSpaceBetween() override { return {10, 12}; }

 protected:
  void ActivateSelf() override { OfferAsDefault(true); }
  void DeactivateSelf() override { OfferAsDefault(false); }
  void EnableSelf() override;
  void DisableSelf() override;
  bool IsClickKey(char16_t key) const override { return key == gui::kKeySpace || key == gui::kKeyReturn; }
  bool OnArrowKey(bool forwards) override;

 private:
  bool ClickIfEnabled();
  void OfferAsDefault(bool offer);
};
