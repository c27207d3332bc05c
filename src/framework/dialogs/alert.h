// Message boxes during which the program's windows hear nothing from the user. Without a user interface the text goes
// to standard error. Main thread only.
#pragma once

#include <cstdint>
#include <string>

#include "base/text/cxstring.h"

class ZT_Window;

/// A style is one set of buttons plus one icon.
enum ZT_E_ALERT_STYLE : int16_t {
  kAlert_OK = 0,
  kAlert_OKCancel = 1,
  kAlert_AbortRetryIgnore = 2,
  kAlert_YesNoCancel = 3,
  kAlert_YesNo = 4,
  kAlert_RetryCancel = 5,
  kAlert_IconError = 0x10,
  kAlert_IconQuestion = 0x20,
  kAlert_IconWarning = 0x30,
  kAlert_IconInformation = 0x40,
};

/// Each answers 1 whichever button was pressed; for the answer use gui::showMessageBox inside a ZT_ModalScope. The
/// argument after the style is not read. Without a title of its own a box has the application's name.
class ZT_Alert {
 public:
  static int16_t Alert_One_Title(const CXString& text, const CXString& title, int16_t style, int16_t = -1,
                                 ZT_Window* owner = nullptr);
  static int16_t Alert_One(const CXString& text, int16_t style, int16_t = -1, ZT_Window* owner = nullptr);
  static int16_t Alert_Two(const std::string& first, const std::string& second, int16_t style, int16_t = -1,
                           ZT_Window* owner = nullptr);
  static int16_t Alert_Three(const std::string& first, const std::string& second, const std::string& third,
                             int16_t style, int16_t = -1, ZT_Window* owner = nullptr);
  static int16_t Alert_Four(const std::string& first, const std::string& second, const std::string& third,
                            const std::string& fourth, int16_t style, int16_t = -1, ZT_Window* owner = nullptr);
};
