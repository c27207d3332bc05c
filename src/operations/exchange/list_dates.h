// In which order a list has the days and months of its dates. Spreadsheets write all dates as people do in their own
// country, whichever form they have read.
#pragma once

#include "base/time/time_text.h"

/// Such as "3/4/2024", which is in March or in April.
bool hasDayAndMonthFirst(const CXString& date);
/// Such as "3/4/65". To a spreadsheet that is in 1965, and in 2065 to who types it into a field.
bool hasDoubtfulCentury(const CXString& date, bool isDateOnly, const DateConventions& style);

class ListDates {
 public:
  /// Learns from a date that makes sense in one order only.
  void learnFrom(const CXString& date, bool isDateOnly);
  /// Those of the user, unless all such dates have another order.
  DateConventions conventions() const;

 private:
  bool isDayFirst_ = false;
  bool isMonthFirst_ = false;
};
