/*
 * Converts between calendar dates, day numbers and text. Set is where year, month and day turn
 * into the day number, and parsing, the system date and AddMonths all end in it, so the fields and
 * the number stay in step; SetJulian goes the other way. Comparisons and differences can then work
 * on the number alone. Impossible dates are stored as given, and IsValid tells them apart.
 */
#include "framework/parsing/date.h"

#include <ctime>

#include "framework/core/utilities.h"
#include "framework/parsing/parser.h"

namespace {

constexpr const char* kDayNames[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
constexpr const char* kMonthNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                       "July",    "August",   "September", "October", "November", "December"};
constexpr int32_t kCentury = 1900;
constexpr double kJulianYear = 365.25;
constexpr double kGregorianYear = 365.2425;
constexpr double kMeanMonth = 30.6001;
// Written as year * 10000 + month * 100 + day, the form in which Set compares dates.
constexpr int64_t kFirstGregorianDate = 1582'10'15;
constexpr int64_t kFirstGregorianDay = 2299161;
constexpr int64_t kFirstDayOfYearOne = 1721424;

// Cuts towards zero, so negative values are rounded up.
int64_t whole(double value) { return static_cast<int64_t>(value); }

int32_t monthLength(int32_t year, int32_t month) {
  return static_cast<unsigned>((std::chrono::year(year) / month / std::chrono::last).day());
}

std::string nameOf(std::string name, bool abbreviated) { return abbreviated ? name.substr(0, 3) : name; }

}  // namespace

ZT_Date::ZT_Date(const std::string& text, ZT_E_DATE_FORMAT format, ZT_E_DATE_FORMAT_INPUT inputFormat)
    : format_(format), inputFormat_(inputFormat) {
  // Runs after the initialisers because parsing reads inputFormat_.
  ParseDateString(text);
}

ZT_Date& ZT_Date::operator=(const ZT_Date& other) {
  // The input format is left out, so the target goes on reading text in its own order.
  std::tie(year_, month_, day_, julian_, format_) =
      std::tie(other.year_, other.month_, other.day_, other.julian_, other.format_);
  return *this;
}

ZT_Date& ZT_Date::operator=(const std::string& text) {
  ParseDateString(text);
  return *this;
}

// ---- Day numbers, by the astronomers' formulas, whose year starts in March

void ZT_Date::Set(int32_t year, int32_t month, int32_t day) {
  year_ = static_cast<int16_t>(year);
  month_ = static_cast<int16_t>(month);
  day_ = static_cast<int16_t>(day);
  // January and February count as months 13 and 14 of the year before, which puts the leap day at
  // the year's end. As there is no year 0, year -1 counts as 0.
  const int64_t m = month > 2 ? month : month + kMonths;
  const int64_t y = year + (year < 0) - (month < 3);
  const int64_t centuries = y / 100;
  // From 15 October 1582 on, the century years without a leap day are taken out. For that date
  // itself it is 3 - 15 + 2 = -10, the ten days dropped by the calendar change. Earlier dates stay
  // in the Julian calendar.
  const int64_t correction = y * 10000 + m * 100 + day >= kFirstGregorianDate ? centuries / 4 - centuries + 2 : 0;
  // For 1 January 2000, m is 13 and y is 1999: -13 + 730134 + 1 + 428 + 1720994 = 2451544. That is
  // one less than the usual Julian day number, and SetJulian adds the one back.
  julian_ = static_cast<uint32_t>(correction + whole(y * kJulianYear) + day + whole((m + 1) * kMeanMonth) + 1720994);
}

ZT_Date& ZT_Date::SetJulian(uint32_t dayNumber) {
  julian_ = dayNumber;
  int64_t days = int64_t{dayNumber} + 1;
  if (days >= kFirstGregorianDay) {
    const int64_t centuries = whole((days - 1867216.25) / 36524.25);
    days += centuries - centuries / 4 + 1;
  }
  // Before year 1 the shift is 366 smaller, which lowers the year by one and so steps over year 0:
  // the day before 1 January of year 1 falls in year -1.
  days += days < kFirstDayOfYearOne ? 1158 : 1524;
  const int64_t years = whole((days - 122.1) / kJulianYear);
  const int64_t dayOfYear = days - whole(years * kJulianYear);
  const int64_t months = whole(dayOfYear / kMeanMonth);
  day_ = static_cast<int16_t>(dayOfYear - whole(months * kMeanMonth));
  month_ = static_cast<int16_t>((months - 2) % kMonths + 1);
  // Undoes the year that starts in March. For 2451544, years is 6715 and months is 14, so the
  // month is 1 and the year 6715 - 4715 = 2000; from March on, one more is taken off.
  year_ = static_cast<int16_t>(years - 4715 - (month_ > 2));
  return *this;
}

void ZT_Date::SetDate(std::chrono::year_month_day date) {
  Set(int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

void ZT_Date::GetDate(std::chrono::year_month_day& date) const {
  date = std::chrono::year(GetYear()) / GetMonth() / GetDay();
}

void ZT_Date::SetToSystemDate() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  // The C library counts years from 1900 and months from 0.
  Set(local.tm_year + kCentury, local.tm_mon + 1, local.tm_mday);
}

// ---- Arithmetic

bool ZT_Date::IsValid() const {
  // The month is checked before monthLength uses it to look up a length. Negative years can be
  // stored and formatted but are not valid here, so AddMonths leaves them alone.
  return year_ >= 0 && month_ >= 1 && month_ <= kMonths && day_ >= 1 && day_ <= monthLength(year_, month_);
}

ZT_Date& ZT_Date::AddMonths(int32_t months) {
  if (!IsValid()) return *this;
  const int32_t total = year_ * kMonths + month_ - 1 + months;
  // The second remainder keeps the month between 0 and 11 even for a negative total: -1 gives
  // month 11 of year -1.
  const int32_t month = (total % kMonths + kMonths) % kMonths;
  const int32_t year = (total - month) / kMonths;
  // The day is cut to the new month's length: 31 January 2023 plus one month is 28 February 2023.
  Set(year, month + 1, std::min<int32_t>(day_, monthLength(year, month + 1)));
  return *this;
}

int16_t ZT_Date::ElapsedDays(const ZT_Date& other) const {
  // An invalid date on either side also gives 0, the same as two equal dates.
  return static_cast<int16_t>(IsValid() && other.IsValid() ? *this - other : 0);
}

int16_t ZT_Date::YearsOld() const {
  // Divides by the mean year, so 365 days still give 0 and 366 give 1. A date in the future gives
  // 0.
  return static_cast<int16_t>(IsValid() ? std::max(ZT_Date() - *this, 0) / kGregorianYear : 0);
}

std::partial_ordering ZT_Date::operator<=>(const ZT_Date& other) const {
  // With an unordered result <, <=, > and >= are all false.
  return IsValid() ? julian_ <=> other.julian_ : std::partial_ordering::unordered;
}

std::partial_ordering ZT_Date::operator<=>(const std::string& text) const {
  // The text is read in the constructor's default format, not in this date's input format.
  const ZT_Date other(text);
  return other.IsValid() ? *this <=> other : std::partial_ordering::unordered;
}

// ---- Text

std::string ZT_Date::GetMonthString(bool abbreviated) const { return nameOf(kMonthNames[GetMonth() - 1], abbreviated); }

std::string ZT_Date::Format(int16_t format) const {
  if (format == kDateFormat_Own) format = format_;
  if (format != kDateFormat_Long && format != kDateFormat_Abbreviated) return "";
  // Keeps the month from indexing outside the table of names.
  if (month_ < 1 || month_ > kMonths) return "--";
  const bool abbreviated = format == kDateFormat_Abbreviated;
  return nameOf(kDayNames[GetDayOfWeek() - 1], abbreviated) + ", " + nameOf(kMonthNames[month_ - 1], abbreviated) +
         " " + std::to_string(day_) + ", " + std::to_string(std::abs(year_)) + (year_ < 0 ? " B.C." : "");
}

bool ZT_Date::ParseDateString(const std::string& text) {
  const bool parsed = ParseDateString(text, month_, day_, year_);
  // Parsing writes straight into the fields, so the day number must be worked out again, even when
  // the text was empty and they are all 0.
  Set(year_, month_, day_);
  return parsed;
}

bool ZT_Date::ParseDateString(const std::string& text, int16_t& month, int16_t& day, int16_t& year) const {
  month = day = year = 0;
  // Empty text leaves a date of zeros and still returns true. Month 0 makes IsValid false, which
  // is how a caller can tell.
  if (text.empty() || inputFormat_ < 0 || inputFormat_ > kDateInput_YMD) return true;
  // Each row lists where the first, second and third number go. By the second row, 31/12/99 is day
  // 31, month 12.
  int16_t* const orders[][3] = {{&month, &day, &year}, {&day, &month, &year}, {&year, &month, &day}};
  const ZT_Parser parser(text, "/.-");
  std::string token;
  for (int32_t n = 1; n <= 3 && parser.GetToken(n, token); ++n) {
    *orders[inputFormat_ % std::size(orders)][n - 1] = ZT_StringToShort(token);
  }
  // Short years belong to the 1900s: 99 becomes 1999 and 5 becomes 1905. A year left out is 0 and
  // becomes 1900.
  if (year < 100) year += kCentury;
  return true;
}
