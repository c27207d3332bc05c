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

Date dateFrom(std::span<const int32_t> fields, DateOrder order) {
  if (order == DateOrder::kMonthDayYear) return {fields[2], fields[0], fields[1]};
  if (order == DateOrder::kDayMonthYear) return {fields[2], fields[1], fields[0]};
  return {fields[0], fields[1], fields[2]};
}

CXString joinDate(const Date& date, const DateConventions& style, const CXString& format) {
  const char separator = style.dateSeparator;
  const auto join = [&](int32_t a, int32_t b, int32_t c) {
    return CXString::formatted(format, a, separator, b, separator, c);
  };
  if (style.order == DateOrder::kMonthDayYear) return join(date.month, date.day, date.year);
  if (style.order == DateOrder::kDayMonthYear) return join(date.day, date.month, date.year);
  return join(date.year, date.month, date.day);
}

int32_t completeYear(int32_t year) {
  constexpr int32_t kFirstShortYearOf1900s = 70;
  if (year < kFirstShortYearOf1900s) year += 2000;
  return year > kFirstYear ? year : year + kFirstYear;
}

bool makeTime(const Date& date, Clock clock, uint32_t* time) {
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
  constexpr size_t kFewestDigits = 5;
  if (text.size() < kFewestDigits || text.find_first_not_of(kDigits) < kFewestDigits) return {};
  return scanFields(text.substr(0, 2) + ' ' + text.substr(2, 2) + ' ' + text.substr(4, 2), "  ");
}

/// Cuts the time of day off the end of an upper-case text and gives it on the 24-hour clock.
std::vector<int32_t> takeClock(std::string& text) {
  const size_t colon = text.find(':');
  if (colon == std::string::npos || colon == 0) return {};
  const size_t start = text.find_last_not_of(kDigits, colon - 1) + 1;
  auto clock = scanFields(text.substr(start), "::");
  text.erase(start);
  return clock;
}

void applyHalfOfDay(std::string_view upperText, std::span<int32_t> clock) {
  if (clock.empty() || clock[0] > 12) return;
  if (upperText.ends_with("AM")) clock[0] %= 12;
  if (upperText.ends_with("PM")) clock[0] = clock[0] % 12 + 12;
}

std::optional<int32_t> findMonthName(std::string_view upperText) {
  constexpr std::array<std::string_view, 12> kNames = {"JAN", "FEB", "MAR", "APR", "MAY", "JUN",
                                                       "JUL", "AUG", "SEP", "OCT", "NOV", "DEC"};
  for (size_t i = 0; i < kNames.size(); ++i) {
    if (upperText.find(kNames[i]) != upperText.npos) return static_cast<int32_t>(i + 1);
  }
  return std::nullopt;
}

/// A date that is not in the user's form: any separators, perhaps a month's name.
std::optional<Date> guessDate(std::string upperText, DateOrder userOrder) {
  const auto month = findMonthName(upperText);
  std::ranges::replace_if(
      upperText, [](char c) { return kDigits.find(c) == kDigits.npos; }, ' ');
  const auto numbers = scanFields(upperText, "   ");
  if (numbers.size() != (month ? 2u : 3u)) return std::nullopt;
  const bool yearComesFirst = numbers[0] > 31;
  if (month) return yearComesFirst ? Date{numbers[0], *month, numbers[1]} : Date{numbers[1], *month, numbers[0]};
  return dateFrom(numbers, yearComesFirst ? DateOrder::kYearMonthDay : userOrder);
}

bool isoTextToDateOnly(std::string_view text, uint32_t* date) {
  std::string_view rest;
  const auto fields = scanFields(text, "--", &rest);
  return fields.size() == 3 && rest.empty() && uiuMakeDateOnly(fields[0], fields[1], fields[2], date);
}

/// What a strftime format asks for, without the words around it.
std::string conversionsOf(std::string_view format) {
  constexpr std::string_view kFlags = "-_^#0EO";
  std::string letters;
  for (size_t at = format.find('%'); at != format.npos; at = format.find('%', at + 1)) {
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
  const size_t month = date.find_first_of("mbB");
  if (month != date.npos && date.find_first_of("de") < month) style.order = DateOrder::kDayMonthYear;
  if (month != date.npos && date.find_first_of("yY") < month) style.order = DateOrder::kYearMonthDay;
  style.dateSeparator =
      separatorOf(dateFormat.substr(std::min(dateFormat.find_first_not_of("%-"), dateFormat.size())), '/');
  style.timeSeparator = timeFormat.find('.', timeFormat.find('%')) != timeFormat.npos ? '.' : ':';
  style.twelveHourClock = conversionsOf(timeFormat).find_first_of("rIl") != std::string::npos;
  return style;
}

const DateConventions& DateConventions::user() {
  static const DateConventions style =
      fromFormats(platform::userLocale().dateFormat, platform::userLocale().timeFormat);
  return style;
}

CXString oiuTimeToDateStr(uint32_t time, const DateConventions& style) {
  const std::tm local = localFields(time);
  return joinDate({local.tm_year + kFirstYear, local.tm_mon + 1, local.tm_mday}, style, u"%02d%c%02d%c%02d");
}

CXString oiuTimeToTimeStr(uint32_t time, const DateConventions& style) {
  const std::tm local = localFields(time);
  const CXString rest =
      CXString::formatted(u"%c%02d%c%02d", style.timeSeparator, local.tm_min, style.timeSeparator, local.tm_sec);
  if (!style.twelveHourClock) return CXString::formatted(u"%02d%s", local.tm_hour, rest);
  return CXString::formatted(u"%d%s %s", (local.tm_hour + 11) % 12 + 1, rest, local.tm_hour < 12 ? u"AM" : u"PM");
}

CXString oiuTimeToStr(uint32_t time, const DateConventions& style) {
  return oiuTimeToDateStr(time, style) + u' ' + oiuTimeToTimeStr(time, style);
}

bool oiuStrToTime(const CXString& text, uint32_t* time, const DateConventions& style) {
  const std::string upperText = text::toUtf8(text::upper(text.trimmed().view()));
  const char separators[] = {style.dateSeparator, style.dateSeparator, ' ', style.timeSeparator, style.timeSeparator};
  auto fields = scanFields(upperText, {separators, std::size(separators)});
  if (fields.size() >= 3) {
    const std::span<int32_t> clock = std::span(fields).subspan(3);
    applyHalfOfDay(upperText, clock);
    if (makeTimeWithShortYear(dateFrom(fields, style.order), clock, time)) return true;
  }
  std::string dateText = upperText;
  auto clock = takeClock(dateText);
  applyHalfOfDay(upperText, clock);
  const auto date = guessDate(dateText, style.order);
  return date && makeTimeWithShortYear(*date, clock, time);
}

CXString oiuTimeToUniversalTimeStr(uint32_t time) {
  const std::tm local = localFields(time);
  return CXString::formatted(u"%04d-%02d-%02d %02d:%02d:%02d", local.tm_year + kFirstYear, local.tm_mon + 1,
                             local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
}

bool oiuUniversalTimeStrToTime(const CXString& text, uint32_t* time) {
  const auto fields = scanFields(text.toUtf8(), "-- ::");
  return fields.size() == 6 && makeTime(dateFrom(fields, DateOrder::kYearMonthDay), Clock(fields).subspan(3), time);
}

bool oiuDateStrToTime(const CXString& text, uint32_t* time) {
  const std::string plain = text.trimmed().toUtf8();
  if (const auto fields = scanFields(plain, "--"); fields.size() == 3) {
    return makeTimeWithShortYear(dateFrom(fields, DateOrder::kYearMonthDay), {}, time);
  }
  const auto fields = scanTriple(plain, "/.");
  return fields.size() == 3 && makeTimeWithShortYear(dateFrom(fields, DateOrder::kMonthDayYear), {}, time);
}

bool oiuTimeStrToTime(const CXString& text, uint32_t* time) {
  const auto clock = scanTriple(text.trimmed().toUtf8(), ":.");
  return clock.size() == 3 && makeTime({1970, 1, 1}, clock, time);
}

bool oiuStrToDateOnly(const CXString& text, uint32_t* date, const DateConventions& style) {
  std::string plain = text.trimmed().toUtf8();
  const size_t era = plain.find(kBeforeChrist);
  if (era != std::string::npos) plain.erase(era);

  const auto slashes = std::ranges::count(plain, '/');
  std::string separators;
  if (slashes == 1) {
    separators = "/";
  } else if (slashes > 0 || plain.find(style.dateSeparator) != std::string::npos) {
    separators.assign(2, style.dateSeparator);
  }
  std::string_view rest;
  const auto fields = scanFields(plain, separators, &rest);
  if (fields.size() != separators.size() + 1 || !rest.empty()) return isoTextToDateOnly(plain, date);

  Date read{.year = fields.back(), .month = fields.size() == 2 ? fields[0] : 0};
  if (fields.size() == 3) read = dateFrom(fields, style.order);
  const int64_t year = era != std::string::npos ? -int64_t{read.year} : read.year;
  return uiuMakeDateOnly(static_cast<int32_t>(year), read.month, read.day, date) || isoTextToDateOnly(plain, date);
}

bool oiuDateOnlyToStr(uint32_t date, CXString* text, const DateConventions& style) {
  const int32_t year = uiuGetDateOnlyYear(date);
  const Date shown{std::abs(year), uiuGetDateOnlyMonth(date), uiuGetDateOnlyDay(date)};
  if (shown.month == 0) {
    *text = CXString(shown.year);
  } else if (shown.day == 0) {
    text->Format(u"%d/%d", shown.month, shown.year);
  } else {
    *text = joinDate(shown, style, u"%d%c%d%c%d");
  }
  if (year < 0) *text += kBeforeChrist;
  return true;
}

bool oiuStrToTimeOnly(const CXString& text, uint32_t* time) { return uiuUniversalStrToTimeOnly(text, time); }

bool oiuTimeOnlyToStr(uint32_t time, CXString* text) { return uiuTimeOnlyToUniversalStr(time, text); }
