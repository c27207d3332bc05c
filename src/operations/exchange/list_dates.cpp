#include "operations/exchange/list_dates.h"

namespace {

DateConventions conventionsWith(DateOrder order) {
  DateConventions result = DateConventions::user();
  result.order = order;
  result.dateSeparator = '/';  // Dates with dots have the day first, whatever the order.
  return result;
}

bool isDate(const CXString& text, bool isDateOnly, const DateConventions& style) {
  uint32_t date = 0;
  return isDateOnly ? oiuStrToDateOnly(text, &date, style) : oiuStrToTime(text, &date, style);
}

}  // namespace

bool hasDayAndMonthFirst(const CXString& date) {
  constexpr size_t kMostDigits = 2;
  constexpr std::u16string_view kSeparators = u"/-.";
  const CXString text = date.trimmed();
  const size_t digits = text.view().find_first_not_of(u"0123456789");
  return digits > 0 && digits <= kMostDigits && kSeparators.find(text[digits]) != kSeparators.npos;
}

void ListDates::learnFrom(const CXString& date, bool isDateOnly) {
  static const DateConventions kDayFirst = conventionsWith(DateOrder::kDayMonthYear);
  static const DateConventions kMonthFirst = conventionsWith(DateOrder::kMonthDayYear);
  const bool isDayFirst = isDate(date, isDateOnly, kDayFirst);
  const bool isMonthFirst = isDate(date, isDateOnly, kMonthFirst);
  isDayFirst_ |= isDayFirst && !isMonthFirst;
  isMonthFirst_ |= isMonthFirst && !isDayFirst;
}

DateConventions ListDates::conventions() const {
  if (isDayFirst_ == isMonthFirst_) return DateConventions::user();
  return conventionsWith(isDayFirst_ ? DateOrder::kDayMonthYear : DateOrder::kMonthDayYear);
}
