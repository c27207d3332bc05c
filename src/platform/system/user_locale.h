// What the user's locale (LANG and the LC_ variables) says about numbers and dates. It is read once
// and never made the C library's locale, so stored numbers cannot depend on it.
#pragma once

#include <string>

namespace platform {

struct UserLocale {
  char decimalPoint = '.';
  /// strftime formats.
  std::string dateFormat = "%m/%d/%y";
  std::string timeFormat = "%H:%M:%S";
  /// 0 is Monday.
  int firstWeekday = 0;
};

const UserLocale& userLocale();

}  // namespace platform
