#include "platform/system/user_locale.h"

#include <langinfo.h>

#include <clocale>
#include <cstdint>

namespace platform {
namespace {

/// A locale counts its first weekday from 1 on a date of its choice, which is a Sunday or this Monday.
int firstWeekdayOf(locale_t locale) {
  constexpr uint32_t kMondayOrigin = 19971201;
  constexpr int kDays = 7;
  const auto origin = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(::nl_langinfo_l(_NL_TIME_WEEK_1STDAY, locale)));
  const int first = *::nl_langinfo_l(_NL_TIME_FIRST_WEEKDAY, locale) - 1;
  return (first + (origin == kMondayOrigin ? 0 : kDays - 1)) % kDays;
}

UserLocale readUserLocale() {
  UserLocale result;
  const locale_t locale = ::newlocale(LC_NUMERIC_MASK | LC_TIME_MASK, "", nullptr);
  if (!locale) return result;
  if (*::nl_langinfo_l(RADIXCHAR, locale) == ',') result.decimalPoint = ',';
  result.dateFormat = ::nl_langinfo_l(D_FMT, locale);
  result.timeFormat = ::nl_langinfo_l(T_FMT, locale);
  result.firstWeekday = firstWeekdayOf(locale);
  ::freelocale(locale);
  return result;
}

}  // namespace

const UserLocale& userLocale() {
  static const UserLocale locale = readUserLocale();
  return locale;
}

}  // namespace platform
