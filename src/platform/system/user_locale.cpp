#include "platform/system/user_locale.h"

#include <langinfo.h>

#include <clocale>
#include <cstdint>
#include <initializer_list>
#include <string_view>

namespace platform {
namespace {

constexpr int kMonths = 12;

/// A locale counts its first weekday from 1 on a date of its choice, which is a Sunday or this Monday.
int firstWeekdayOf(locale_t locale) {
  constexpr uint32_t kMondayOrigin = 19971201;
  constexpr int kDays = 7;
  const auto origin = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(::nl_langinfo_l(_NL_TIME_WEEK_1STDAY, locale)));
  const int first = *::nl_langinfo_l(_NL_TIME_FIRST_WEEKDAY, locale) - 1;
  return (first + (origin == kMondayOrigin ? 0 : kDays - 1)) % kDays;
}

std::vector<std::string> namesOf(locale_t locale, std::initializer_list<nl_item> firstItems, int count) {
  std::vector<std::string> names;
  for (const nl_item first : firstItems) {
    for (int i = 0; i < count; ++i) names.emplace_back(::nl_langinfo_l(first + i, locale));
  }
  return names;
}

/// Finnish, for one, puts an ending on the month beside a day.
void addInflectedMonths(locale_t locale, std::vector<std::string>* names) {
  constexpr std::string_view kMonthName = "%B";
  const std::string_view format = ::nl_langinfo_l(D_T_FMT, locale);
  const size_t month = format.find(kMonthName);
  if (month == format.npos) return;
  const std::string_view rest = format.substr(month + kMonthName.size());
  const std::string_view ending = rest.substr(0, rest.find_first_of(" .,%-/"));
  for (size_t i = 0; i < kMonths && !ending.empty(); ++i) names->push_back((*names)[i] + std::string(ending));
}

UserLocale readUserLocale() {
  UserLocale result;
  const locale_t locale = ::newlocale(LC_NUMERIC_MASK | LC_TIME_MASK, "", nullptr);
  if (!locale) return result;
  if (*::nl_langinfo_l(RADIXCHAR, locale) == ',') result.decimalPoint = ',';
  result.dateFormat = ::nl_langinfo_l(D_FMT, locale);
  result.timeFormat = ::nl_langinfo_l(T_FMT, locale);
  result.firstWeekday = firstWeekdayOf(locale);
  result.monthNames = namesOf(locale, {MON_1, ABMON_1, __ALTMON_1, _NL_ABALTMON_1}, kMonths);
  addInflectedMonths(locale, &result.monthNames);
  result.weekdayNames = namesOf(locale, {DAY_1, ABDAY_1}, 7);
  ::freelocale(locale);
  return result;
}

}  // namespace

const UserLocale& userLocale() {
  static const UserLocale locale = readUserLocale();
  return locale;
}

}  // namespace platform
