// Message boxes during which the program's windows hear nothing from the user. Without a user interface the text goes
// to standard error. Main thread only.
#pragma once

#include <cstdint>
#include <string>

#include "base/text/cxstring.h"
#include "platform/gui/message_box.h"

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

/// Only Ask tells which button was pressed; the others answer 1. The
/// argument after the style is not read. Without a title of its own a box has the application's name.
class ZT_Alert {
 public:
  static gui::BoxAnswer Ask(const CXString& text, const CXString& title, int16_t style, ZT_Window* owner = nullptr);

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
