/*
 * Turns time values, dates and times of day into text and back, by a user's conventions or in
 * fixed forms. The conventions come from strftime formats and lists of names. Writers split a
 * value into local fields and join them in the order asked for. oiuStrToTime and oiuStrToDateOnly
 * first scan for the user's own numeric form and hand what fails to readWrittenDate. Fields for a
 * time value end in makeTime, which refuses those that form no date.
 */
#include "base/time/time_text.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "base/text/case_folding.h"
#include "base/text/utf8.h"
#include "base/time/date_only.h"
#include "base/time/field_scanner.h"
#include "base/time/time_value.h"
#include "base/time/written_date.h"
#include "platform/system/user_locale.h"

namespace {

constexpr int kFirstYear = 1900;
constexpr std::string_view kBeforeChrist = " B.C.";
constexpr std::string_view kDigits = "0123456789";

struct Date {
  int32_t year = 0;
  int32_t month = 0;
  int32_t day = 0;
};

/// Hour, minute and second; what is missing is 0.
using Clock = std::span<const int32_t>;

// Needs at least three fields, which the callers check first; a time of day behind them is
// ignored. With kDayMonthYear, 7, 12, 2006 gives year 2006, month 12, day 7.
Date dateFrom(std::span<const int32_t> fields, DateOrder order) {
  if (order == DateOrder::kMonthDayYear) return {fields[2], fields[0], fields[1]};
  if (order == DateOrder::kDayMonthYear) return {fields[2], fields[1], fields[0]};
  return {fields[0], fields[1], fields[2]};
}

CXString joinDate(const CXString& year, const CXString& month, const CXString& day, const DateConventions& style) {
  const char separator = style.dateSeparator;
  const auto join = [&](const CXString& a, const CXString& b, const CXString& c) {
    return CXString::formatted(u"%s%c%s%c%s", a, separator, b, separator, c);
  };
  if (style.order == DateOrder::kMonthDayYear) return join(month, day, year);
  if (style.order == DateOrder::kDayMonthYear) return join(day, month, year);
  return join(year, month, day);
}

// Two digits stand for 1970 to 2069: 69 becomes 2069 and 70 becomes 1970. After the first step 6
// is already 2006, so the second doesn't raise it again.
int32_t completeYear(int32_t year) {
  constexpr int32_t kFirstShortYearOf1900s = 70;
  if (year < kFirstShortYearOf1900s) year += 2000;
  return year > kFirstYear ? year : year + kFirstYear;
}

bool makeTime(const Date& date, Clock clock, uint32_t* time) {
  // Keeps the subtractions below from going negative. Upper limits and the length of the month are
  // left to oiuTMToTime, which gives kInvalidTime for 31 February.
  if (date.year < kFirstYear || date.month < 1) return false;
  const auto field = [&](size_t index) { return index < clock.size() ? clock[index] : 0; };
  const std::tm local{.tm_sec = field(2),
                      .tm_min = field(1),
                      .tm_hour = field(0),
                      .tm_mday = date.day,
                      .tm_mon = date.month - 1,
                      .tm_year = date.year - kFirstYear};
  const uint32_t value = oiuTMToTime(&local);
  if (value != kInvalidTime) *time = value;
  return value != kInvalidTime;
}

bool makeTimeWithShortYear(Date date, Clock clock, uint32_t* time) {
  date.year = completeYear(date.year);
  return makeTime(date, clock, time);
}

std::tm localFields(uint32_t time) {
  std::tm local{};
  oiuTimeToTM(time, &local);
  return local;
}

/// Three fields with one of the separators between them, or as six digits.
std::vector<int32_t> scanTriple(const std::string& text, std::string_view separators) {
  for (const char separator : separators) {
    auto fields = scanFields(text, std::string(2, separator));
    if (fields.size() == 3) return fields;
  }
  // Five digits are enough, as the last field may have just one: 12076 splits into 12, 07 and 6.
  constexpr size_t kFewestDigits = 5;
  if (text.size() < kFewestDigits || text.find_first_not_of(kDigits) < kFewestDigits) return {};
  return scanFields(text.substr(0, 2) + ' ' + text.substr(2, 2) + ' ' + text.substr(4, 2), "  ");
}

bool otherTextToDateOnly(const CXString& text, const DateConventions& style, uint32_t* date) {
  const auto written = readWrittenDate(text.view(), style);
  // A time of day is refused rather than dropped, since the result has no place for it.
  if (!written || !written->clock.empty()) return false;
  const int32_t year = written->hasShortYear ? completeYear(written->year) : written->year;
  return uiuMakeDateOnly(year, written->month, written->day, date);
}

/// Whether the year at the end or the start of a date has two digits at most.
bool hasShortYear(std::string_view text, bool yearIsFirst) {
  constexpr size_t kLongestShortYear = 2;
  // Measures the run of digits at the chosen end: in 12/7/06 the last slash is at 4, and 7 - 1 - 4
  // gives 2. For digits alone, the search from the front gives npos, which isn't short, and the
  // one from the back wraps round to the full length, 4 for 2006.
  return (yearIsFirst ? text.find_first_not_of(kDigits) : text.size() - 1 - text.find_last_not_of(kDigits)) <=
         kLongestShortYear;
}

/// What a strftime format asks for, without the words around it.
std::string conversionsOf(std::string_view format) {
  constexpr std::string_view kFlags = "-_^#0EO";
  std::string letters;
  for (size_t at = format.find('%'); at != format.npos; at = format.find('%', at + 1)) {
    // Skips what may stand before the letter, so %-d gives d. The next search starts behind the
    // letter, so the second sign of %% opens no conversion.
    at = format.find_first_not_of(kFlags, at + 1);
    if (at == format.npos) break;
    letters += format[at];
  }
  return letters;
}

/// The first punctuation mark of a strftime format.
char separatorOf(std::string_view format, char fallback) {
  const size_t at = format.find_first_of("./-:");
  return at != format.npos ? format[at] : fallback;
}

}  // namespace

DateConventions DateConventions::fromFormats(std::string_view dateFormat, std::string_view timeFormat) {
  if (dateFormat == "%F") dateFormat = "%Y-%m-%d";
  DateConventions style;
  const std::string date = conversionsOf(dateFormat);
  // The order follows from what stands before the month: %d.%m.%Y gives dmY, with d at 0 and m at
  // 1, so the day comes first. An absent letter gives npos, which is never below month. Without a
  // month, as in %D, the default order stays.
  const size_t month = date.find_first_of("mbB");
  if (month != date.npos && date.find_first_of("de") < month) style.order = DateOrder::kDayMonthYear;
  if (month != date.npos && date.find_first_of("yY") < month) style.order = DateOrder::kYearMonthDay;
  // The leading percent sign and dash are cut off, so that the flag in %-d.%m.%Y isn't taken for
  // the separator. The minimum keeps substr from throwing when nothing else is there.
  style.dateSeparator =
      separatorOf(dateFormat.substr(std::min(dateFormat.find_first_not_of("%-"), dateFormat.size())), '/');
  style.timeSeparator = timeFormat.find('.', timeFormat.find('%')) != timeFormat.npos ? '.' : ':';
  style.twelveHourClock = conversionsOf(timeFormat).find_first_of("rIl") != std::string::npos;
  return style;
}

void DateConventions::addNames(const std::vector<std::string>& months, const std::vector<std::string>& weekdays) {
  constexpr size_t kMonths = 12;
  // Stores a name as tokensOf will deliver it, in upper case and without dots, so "Jan." becomes
  // JAN. A name met again keeps its entry, so one word can be both a month and a weekday.
  const auto wordFor = [this](const std::string& name) -> DateWord& {
    std::u16string word = text::upper(CXString(name).trimmed().view());
    std::erase(word, u'.');
    return words[word];
  };
  for (size_t i = 0; i < months.size(); ++i) wordFor(months[i]).month = static_cast<int32_t>(i % kMonths + 1);
  for (const std::string& name : weekdays) wordFor(name).isWeekday = true;
}

const DateConventions& DateConventions::user() {
  // Built on first use, while other threads wait, and constant afterwards, so it is shared without
  // a lock.
  static const DateConventions style = [] {
    const platform::UserLocale& locale = platform::userLocale();
    DateConventions result = fromFormats(locale.dateFormat, locale.timeFormat);
    result.addNames(locale.monthNames, locale.weekdayNames);
    return result;
  }();
  return style;
}

CXString oiuTimeToDateStr(uint32_t time, const DateConventions& style) {
  const std::tm local = localFields(time);
  const auto twoDigits = [](int number) { return CXString::formatted(u"%02d", number); };
  return joinDate(twoDigits(local.tm_year + kFirstYear), twoDigits(local.tm_mon + 1), twoDigits(local.tm_mday), style);
}

CXString oiuTimeToTimeStr(uint32_t time, const DateConventions& style) {
  const std::tm local = localFields(time);
  const CXString rest =
      CXString::formatted(u"%c%02d%c%02d", style.timeSeparator, local.tm_min, style.timeSeparator, local.tm_sec);
  if (!style.twelveHourClock) return CXString::formatted(u"%02d%s", local.tm_hour, rest);
  // Moves the hour into 1 to 12: 0 gives 11 % 12 + 1 = 12, and 13 gives 24 % 12 + 1 = 1.
  return CXString::formatted(u"%d%s %s", (local.tm_hour + 11) % 12 + 1, rest, local.tm_hour < 12 ? u"AM" : u"PM");
}

CXString oiuTimeToStr(uint32_t time, const DateConventions& style) {
  return oiuTimeToDateStr(time, style) + u' ' + oiuTimeToTimeStr(time, style);
}

bool oiuStrToTime(const CXString& text, uint32_t* time, const DateConventions& style) {
  const CXString plain = text.trimmed();
  const std::string upperText = text::toUtf8(text::upper(plain.view()));
  const char separators[] = {style.dateSeparator, style.dateSeparator, ' ', style.timeSeparator, style.timeSeparator};
  std::string_view rest;
  const auto fields = scanFields(upperText, {separators, std::size(separators)}, &rest);
  if (fields.size() >= 3) {
    std::vector<int32_t> clock(fields.begin() + 3, fields.end());
    // Text left over is accepted only as AM or PM behind a time. The call also changes clock, so
    // 2:30 pm goes on as 14:30.
    const bool isWhole = rest.empty() || (!clock.empty() && applyHalfOfDay(CXString(rest).trimmed().view(), clock));
    if (isWhole && makeTimeWithShortYear(dateFrom(fields, style.order), clock, time)) return true;
  }
  // Also reached when the user's order gave impossible fields, so such a text gets a second
  // reading.
  const auto date = readWrittenDate(plain.view(), style);
  return date && makeTimeWithShortYear({date->year, date->month, date->day}, date->clock, time);
}

CXString oiuTimeToUniversalTimeStr(uint32_t time) {
  const std::tm local = localFields(time);
  return CXString::formatted(u"%04d-%02d-%02d %02d:%02d:%02d", local.tm_year + kFirstYear, local.tm_mon + 1,
                             local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
}

bool oiuUniversalTimeStrToTime(const CXString& text, uint32_t* time) {
  const std::string plain = text.trimmed().toUtf8();
  std::string_view rest;  // Such as "PM".
  // All six fields are needed. A year of two digits isn't completed here but fails in makeTime as
  // one before 1900.
  const auto fields = scanFields(plain, "-- ::", &rest);
  return fields.size() == 6 && rest.empty() &&
         makeTime(dateFrom(fields, DateOrder::kYearMonthDay), Clock(fields).subspan(3), time);
}

bool oiuDateStrToTime(const CXString& text, uint32_t* time) {
  const std::string plain = text.trimmed().toUtf8();
  // Dashes fix the order as year, month, day in every locale. Once three fields are found, a
  // failure is final.
  if (const auto fields = scanFields(plain, "--"); fields.size() == 3) {
    return makeTimeWithShortYear(dateFrom(fields, DateOrder::kYearMonthDay), {}, time);
  }
  const auto fields = scanTriple(plain, "/.");
  return fields.size() == 3 && makeTimeWithShortYear(dateFrom(fields, DateOrder::kMonthDayYear), {}, time);
}

bool oiuTimeStrToTime(const CXString& text, uint32_t* time) {
  const auto clock = scanTriple(text.trimmed().toUtf8(), ":.");
  // East of Greenwich an early hour wraps: at one hour ahead, 00:30:00 is -1800, kept as
  // 4294965496, and oiuTimeToTM turns it back.
  return clock.size() == 3 && makeTime({1970, 1, 1}, clock, time);
}

bool oiuStrToDateOnly(const CXString& text, uint32_t* date, const DateConventions& style) {
  const CXString trimmed = text.trimmed();
  std::string plain = trimmed.toUtf8();
  const size_t era = plain.find(kBeforeChrist);
  const bool isBeforeChrist = era != std::string::npos;
  if (isBeforeChrist) plain.erase(era);

  const auto slashes = std::ranges::count(plain, '/');
  std::string separators;
  // One slash means month/year in every locale, as oiuDateOnlyToStr writes it. No separator at all
  // means a year alone.
  if (slashes == 1) {
    separators = "/";
  } else if (slashes > 0 || plain.find(style.dateSeparator) != std::string::npos) {
    separators.assign(2, style.dateSeparator);
  }
  std::string_view rest;
  const auto fields = scanFields(plain, separators, &rest);
  if (fields.size() != separators.size() + 1 || !rest.empty()) return otherTextToDateOnly(trimmed, style, date);

  // Parts not written stay 0: 12/2006 gives month 12 and day 0. The check above ensures that there
  // is a last field.
  Date read{.year = fields.back(), .month = fields.size() == 2 ? fields[0] : 0};
  if (fields.size() == 3) read = dateFrom(fields, style.order);
  if (isBeforeChrist) {
    // Negating in 64 bits can't overflow. The year isn't completed, so 5 B.C. becomes -5 and not
    // -2005.
    read.year = static_cast<int32_t>(-int64_t{read.year});
  } else if (hasShortYear(plain, fields.size() == 3 && style.order == DateOrder::kYearMonthDay)) {
    read.year = completeYear(read.year);
  }
  return uiuMakeDateOnly(read.year, read.month, read.day, date) || otherTextToDateOnly(trimmed, style, date);
}

bool oiuDateOnlyToStr(uint32_t date, CXString* text, const DateConventions& style) {
  constexpr int32_t kFirstPlainYear = 100;
  const int32_t year = uiuGetDateOnlyYear(date);
  const int32_t month = uiuGetDateOnlyMonth(date);
  const int32_t day = uiuGetDateOnlyDay(date);
  // A year of two digits would be read as a recent one.
  const bool looksShort = year >= 0 && year < kFirstPlainYear;
  const CXString shownYear = CXString::formatted(looksShort ? u"%04d" : u"%d", std::abs(year));
  // Month 0 leaves only the year to show, day 0 the month and year.
  if (month == 0) {
    *text = shownYear;
  } else if (day == 0) {
    text->Format(u"%d/%s", month, shownYear);
  } else {
    *text = joinDate(shownYear, CXString(month), CXString(day), style);
  }
  if (year < 0) *text += kBeforeChrist;
  return true;
}

bool oiuStrToTimeOnly(const CXString& text, uint32_t* time) {
  // What the portable form refuses must be h:m:s with AM or PM, since applyHalfOfDay fails without
  // a mark.
  if (uiuUniversalStrToTimeOnly(text, time)) return true;
  const std::string plain = text::toUtf8(text::upper(text.trimmed().view()));
  std::string_view rest;
  auto clock = scanFields(plain, "::", &rest);
  return clock.size() == 3 && applyHalfOfDay(CXString(rest).trimmed().view(), clock) &&
         uiuMakeTimeOnly(clock[0], clock[1], clock[2], 0, time);
}

bool oiuTimeOnlyToStr(uint32_t time, CXString* text) { return uiuTimeOnlyToUniversalStr(time, text); }
