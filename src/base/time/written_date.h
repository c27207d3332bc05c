// Reads dates as people write them: with names of months and weekdays, in any common order.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "base/time/time_text.h"

struct WrittenDate {
  int32_t year = 0;
  int32_t month = 0;
  int32_t day = 0;
  bool hasShortYear = false;   ///< Of at most two digits.
  std::vector<int32_t> clock;  ///< Hour, minute and second on the 24-hour clock, as far as the text has them.
};

/// Nothing unless the whole text is understood. Dots mean that the day comes first. A time zone behind the time is
/// passed over.
std::optional<WrittenDate> readWrittenDate(std::u16string_view text, const DateConventions& style);

/// Puts the hour on the 24-hour clock if `mark` is "AM" or "PM", and answers whether it is.
bool applyHalfOfDay(std::u16string_view mark, std::vector<int32_t>& clock);
