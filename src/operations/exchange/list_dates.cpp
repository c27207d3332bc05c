/*
 * Finds out whether the dates of a list have the day or the month first, by reading each in both
 * orders. learnFrom() has to see the dates before conventions() is asked; its flags are only ever
 * set, so the sequence of the dates does not matter. Two free functions judge a single date text:
 * whether it begins with a day or month, and whether its century is in doubt.
 */
#include "operations/exchange/list_dates.h"

#include <ctime>
#include <optional>

#include "base/time/date_only.h"
#include "base/time/time_value.h"

namespace {

DateConventions conventionsWith(DateOrder order) {
  DateConventions result = DateConventions::user();
  result.order = order;
  result.dateSeparator = '/';  // Dates with dots have the day first, whatever the order.
  return result;
}

std::optional<int32_t> yearOf(const CXString& text, bool isDateOnly, const DateConventions& style) {
  uint32_t date = 0;
  if (isDateOnly) return oiuStrToDateOnly(text, &date, style) ? std::optional(uiuGetDateOnlyYear(date)) : std::nullopt;
  if (!oiuStrToTime(text, &date, style)) return std::nullopt;
  std::tm local{};
  oiuTimeToTM(date, &local);
  constexpr int32_t kFirstYear = 1900;
  return local.tm_year + kFirstYear;
}

}  // namespace

bool hasDayAndMonthFirst(const CXString& date) {
  constexpr size_t kMostDigits = 2;
  constexpr std::u16string_view kSeparators = u"/-.";
  const CXString text = date.trimmed();
  const size_t digits = text.view().find_first_not_of(u"0123456789");
  // For an empty text or digits alone, digits is npos, which fails the limit of two before it can
  // index the text. "2024-03-04" fails it with 4.
  return digits > 0 && digits <= kMostDigits && kSeparators.find(text[digits]) != kSeparators.npos;
}

bool hasDoubtfulCentury(const CXString& date, bool isDateOnly, const DateConventions& style) {
  // Spreadsheets take 30 for 1930, and fields take 69 for 2069.
  constexpr int32_t kFirstDoubtful = 2030;
  constexpr int32_t kLastDoubtful = 2069;
  const auto year = yearOf(date, isDateOnly, style);
  // "3/4/65" read as 2065 is doubtful, since the text lacks "2065"; "3/4/2065" is not.
  return year && *year >= kFirstDoubtful && *year <= kLastDoubtful &&
         date.view().find(CXString(*year).view()) == std::u16string_view::npos;
}

void ListDates::learnFrom(const CXString& date, bool isDateOnly) {
  static const DateConventions kDayFirst = conventionsWith(DateOrder::kDayMonthYear);
  static const DateConventions kMonthFirst = conventionsWith(DateOrder::kMonthDayYear);
  const bool isDayFirst = yearOf(date, isDateOnly, kDayFirst).has_value();
  const bool isMonthFirst = yearOf(date, isDateOnly, kMonthFirst).has_value();
  // "13/4/2024" makes sense with the day first only. "3/4/2024" reads both ways and teaches
  // nothing.
  isDayFirst_ |= isDayFirst && !isMonthFirst;
  isMonthFirst_ |= isMonthFirst && !isDayFirst;
}

DateConventions ListDates::conventions() const {
  // Equal flags mean that no date has decided, or that dates contradict each other.
  if (isDayFirst_ == isMonthFirst_) return DateConventions::user();
  return conventionsWith(isDayFirst_ ? DateOrder::kDayMonthYear : DateOrder::kMonthDayYear);
}
