// The month or the year that a calendar shows, as a plain value. Its cells are the days of the month, or the months of
// the year, and count from 1. All times are local.
#pragma once

#include <cstdint>

struct CalendarPage {
  static constexpr int32_t kFirstYear = 1971;
  static constexpr int32_t kLastYear = 2105;
  static constexpr int32_t kMonths = 12;
  static constexpr int32_t kWeekdays = 7;

  /// The first and the last second.
  struct Period {
    uint32_t first = 0;
    uint32_t last = 0;
  };

  static CalendarPage today();
  /// Of the user's locale; 0 is Monday.
  static int32_t firstWeekday();

  int32_t countCells() const { return showYear ? kMonths : daysOf(month); }
  int32_t daysOf(int32_t someMonth) const;
  /// The column of the month's first day, in a week that starts on `weekStart`.
  int32_t firstColumn(int32_t weekStart) const;
  Period periodOf(int32_t cell) const;
  Period wholePeriod() const { return {periodOf(1).first, periodOf(countCells()).last}; }

  bool canStep(int32_t months) const;
  /// Does nothing at the ends of the range of years.
  void step(int32_t months);
  /// Brings stored numbers into range.
  void clamp();

  int32_t year = kFirstYear;
  int32_t month = 1;
  bool showYear = false;
};
