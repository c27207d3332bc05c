// What the user's locale (LANG and the LC_ variables) says about numbers and dates. It is read once
// and never made the C library's locale, so stored numbers cannot depend on it.
#pragma once

#include <string>
#include <vector>

namespace platform {

struct UserLocale {
  char decimalPoint = '.';
  /// strftime formats.
  std::string dateFormat = "%m/%d/%y";
  std::string timeFormat = "%H:%M:%S";
  /// 0 is Monday.
  int firstWeekday = 0;
  /// Those of the twelve months in order, several times over: full, short, and as they stand alone or beside a day.
  std::vector<std::string> monthNames;
  std::vector<std::string> weekdayNames;
};

const UserLocale& userLocale();

}  // namespace platform
