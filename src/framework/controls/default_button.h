// The buttons that answer Return and Escape in whichever window has the keys. Neither is owned; a control that is
// destroyed stops being either. Main thread only.
#pragma once

#include <string>

class ZT_Control;

class ZT_DefaultButton {
 public:
  static ZT_Control* GetButton() { return fButton; }
  static bool HasButton() { return fButton != nullptr; }
  static void SetButton(ZT_Control* button) { fButton = button; }
  static ZT_Control* GetCancelButton() { return fCancelButton; }
  static bool HasCancelButton() { return fCancelButton != nullptr; }
  static void SetCancelButton(ZT_Control* button) { fCancelButton = button; }

  /// Passes the role on from the current default button; does nothing while there is none.
  static void ChangeDefaultButton(ZT_Control* button, const std::string& newTitle, const std::string& oldTitle);
  static void Forget(const ZT_Control* control);

  static ZT_Control* fButton;
  static ZT_Control* fCancelButton;
};
