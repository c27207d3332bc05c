#include "operations/query/query_values.h"

#include "base/text/number_text.h"
#include "base/time/time_text.h"
#include "base/time/time_value.h"
#include "interfaces/database/string_list_table.h"
#include "operations/operations_error.h"

namespace {

constexpr int32_t kHasTimeOfDay = 1;
constexpr int64_t kDay = 86400;

std::optional<int64_t> secondsOfUnit(char16_t letter, bool daysOnly) {
  if (letter == u'd') return kDay;
  if (daysOnly) return std::nullopt;
  if (letter == u'h') return 3600;
  if (letter == u'm') return 60;
  return letter == u's' ? std::optional<int64_t>(1) : std::nullopt;
}

std::optional<int64_t> parseOffset(std::u16string_view text, bool daysOnly) {
  if (text.empty()) return 0;
  if (text[0] != u'+' && text[0] != u'-') return std::nullopt;
  int64_t total = 0;
  int64_t number = 0;
  for (const char16_t unit : text.substr(1)) {
    if (unit >= u'0' && unit <= u'9') {
      number = number * 10 + (unit - u'0');
    } else if (const auto seconds = secondsOfUnit(unit, daysOnly)) {
      total += std::exchange(number, 0) * *seconds;
    } else {
      return std::nullopt;
    }
    if (number > UINT32_MAX || total > UINT32_MAX) return std::nullopt;
  }
  total += number * (daysOnly ? kDay : 1);
  return text[0] == u'-' ? -total : total;
}

std::optional<int64_t> readTime(const CXString& text) {
  uint32_t time = 0;
  return oiuUniversalTimeStrToTime(text, &time) || oiuStrToTime(text, &time) ? std::optional<int64_t>(time)
                                                                             : std::nullopt;
}

std::optional<int64_t> parseTime(const CXString& text, bool* hasTimeOfDay) {
  const CXString today = "$today";
  const CXString now = "$now";
  if (text.startsWith(today, kCompareIgnoreCase)) {
    const auto offset = parseOffset(text.view().substr(today.view().size()), true);
    uint32_t time = 0;
    oiuConvertDateToLocal(oiuCurrentTime(), &time);
    // The days are counted on the local clock, so that the result is a midnight across a change to summer time too.
    const int64_t midnight = time - time % kDay + offset.value_or(0);
    if (!offset || midnight < 0 || midnight > UINT32_MAX) return std::nullopt;
    oiuConvertDateToUTC(static_cast<uint32_t>(midnight), &time);
    return time;
  }
  if (text.startsWith(now, kCompareIgnoreCase)) {
    *hasTimeOfDay = true;
    const auto offset = parseOffset(text.view().substr(now.view().size()), false);
    return offset ? std::optional(oiuCurrentTime() + *offset) : std::nullopt;
  }
  // Only behind a date alone does a time make a difference.
  const auto earlier = readTime(text + " 12:00:01");
  *hasTimeOfDay = !earlier || earlier == readTime(text + " 12:00:02");
  return readTime(*hasTimeOfDay ? text : text + " 00:00:00");
}

}  // namespace

ConditionValue ConditionValue::ofText(const CXString& text) {
  const auto* first = reinterpret_cast<const uint8_t*>(text.view().data());
  return {pack_type::kUnicode, {first, first + text.view().size() * sizeof(char16_t)}};
}

ConditionValue ConditionValue::ofDate(uint32_t time, bool hasTimeOfDay) {
  return of(pack_type::kLong, time, hasTimeOfDay ? kHasTimeOfDay : 0);
}

bool ConditionValue::addTo(IQuery* query, Combination combination, int32_t field, QueryOperator op) const {
  return SUCCEEDED(query->addFieldConditionWithFlags(combination, field, nullptr, op, type, bytes.data(),
                                                     static_cast<int32_t>(bytes.size()), flags));
}

std::optional<QueryDate> parseDate(const CXString& text) {
  bool hasTimeOfDay = false;
  const auto time = parseTime(text, &hasTimeOfDay);
  if (time && *time >= 0 && *time <= UINT32_MAX) return QueryDate{static_cast<uint32_t>(*time), hasTimeOfDay};
  fail(DataError::kBadDate, text);
  return std::nullopt;
}

std::optional<ConditionValue> parseDateValue(const CXString& text) {
  const auto date = parseDate(text);
  if (!date) return std::nullopt;
  return ConditionValue::ofDate(date->time, date->hasTimeOfDay);
}

int64_t parseInt64(const CXString& text) {
  const int64_t digits = uiuStringToInt64(text);
  return digits > 0 && text.startsWith("-") ? -digits : digits;
}

std::optional<int32_t> findEntryByText(IStringListTable* list, const CXString& text, std::span<const uint8_t> languages,
                                       tStringComparisonMode mode) {
  int32_t count = 0;
  list->countStrings(&count);
  for (const uint8_t language : languages) {
    for (int32_t i = 0; i < count; ++i) {
      int32_t id = 0;
      CXString entry;
      bool exact = false;
      if (SUCCEEDED(list->getStringAt(i, language, &id, &entry, &exact)) && entry.equals(text, mode)) return id;
    }
  }
  return std::nullopt;
}
