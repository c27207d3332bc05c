// The numbers of the calendar's strings.
#pragma once

#include <cstdint>

namespace calendar_text {

enum : int32_t {
  kPreviousMonth = 46090,
  kNextMonth = 46091,
  kNextYear = 46092,
  kPreviousYear = 46093,
  kCurrentMonth = 46094,
  kShowYear = 46095,
  kShowMonth = 46096,
  kCalendar = 48000,
  kJanuary = 48001,
  kMonday = 48013,
  kRecordCount = 48020,
  kOneRecord = 48021,
};

}  // namespace calendar_text
