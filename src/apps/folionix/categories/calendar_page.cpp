/*
 * Does the date arithmetic for a calendar that shows the days of a month or, with showYear, the
 * months of a year. periodOf turns a cell, counted from 1, into a span of time.
 */
#include "apps/folionix/categories/calendar_page.h"

#include <algorithm>
#include <chrono>

#include "base/time/time_value.h"
#include "platform/system/user_locale.h"

namespace {

namespace chrono = std::chrono;

uint32_t midnightOf(chrono::sys_days day) {
  const chrono::year_month_day date(day);
  return uiuTimeFromDate(static_cast<int>(date.year()), static_cast<unsigned>(date.month()),
                         static_cast<unsigned>(date.day()));
}

chrono::sys_days dayOf(int32_t year, int32_t month, int32_t day) { return chrono::year(year) / month / day; }

}  // namespace

CalendarPage CalendarPage::today() {
  constexpr int32_t kBaseYear = 1900;
  std::tm now{};
  oiuTimeToTM(oiuCurrentTime(), &now);
  return {now.tm_year + kBaseYear, now.tm_mon + 1};
}

int32_t CalendarPage::firstWeekday() { return platform::userLocale().firstWeekday; }

int32_t CalendarPage::daysOf(int32_t someMonth) const {
  return static_cast<int32_t>(static_cast<unsigned>((chrono::year(year) / someMonth / chrono::last).day()));
}

int32_t CalendarPage::firstColumn(int32_t weekStart) const {
  const auto weekday = static_cast<int32_t>(chrono::weekday(dayOf(year, month, 1)).iso_encoding()) - 1;
  // Weekdays count from Monday as 0. If the month begins on a Monday and weeks on Sunday, (0 - 6 +
  // 7) % 7 gives column 1.
  return (weekday - weekStart + kWeekdays) % kWeekdays;
}

CalendarPage::Period CalendarPage::periodOf(int32_t cell) const {
  // Up to the next midnight, since not every day has 24 hours.
  const chrono::sys_days first = showYear ? dayOf(year, cell, 1) : dayOf(year, month, cell);
  // The last second still belongs to the period, hence the 1 less. Adding a month's own length
  // leads to the first of the next, also from December.
  return {midnightOf(first), midnightOf(first + chrono::days(showYear ? daysOf(cell) : 1)) - 1};
}

bool CalendarPage::canStep(int32_t months) const {
  const int32_t reached = (year * kMonths + month - 1 + months) / kMonths;
  return reached >= kFirstYear && reached <= kLastYear;
}

void CalendarPage::step(int32_t months) {
  if (!canStep(months)) return;
  // Counts months from year 0, so that years carry over: a step of -1 from January 2024 gives
  // 24287, which is December 2023.
  const int32_t count = year * kMonths + month - 1 + months;
  year = count / kMonths;
  month = count % kMonths + 1;
}

void CalendarPage::clamp() {
  year = std::clamp(year, kFirstYear, kLastYear);
  month = std::clamp(month, 1, kMonths);
}
