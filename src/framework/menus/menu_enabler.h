// How a commander sets the state of a menu item without knowing its menu.
#pragma once

#include <cstdint>
#include <string>

class CXString;

class ZT_M_MenuEnabler {
 public:
  virtual void EnableMenuCommand(int32_t command) = 0;
  virtual void DisableMenuCommand(int32_t command) = 0;
  /// The desktop's check mark is shown whatever `mark` says.
  virtual void SetItemMark(int32_t command, int16_t mark, bool on) = 0;
  virtual void GetItemText(int32_t command, std::string& text) = 0;
  virtual void SetItemText(int32_t command, const std::string& text) = 0;
  virtual void SetItemText_Unicode(int32_t command, const CXString& text) = 0;

 protected:
  ~ZT_M_MenuEnabler() = default;
};
