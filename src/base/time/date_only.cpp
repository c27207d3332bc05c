#include "base/time/date_only.h"

#include "base/text/cxstring.h"
#include "base/time/field_scanner.h"

namespace {

constexpr uint32_t kYearBias = 4'000'000;
constexpr int kYearShift = 9;
constexpr int64_t kLargestStoredYear = UINT32_MAX >> kYearShift;
constexpr int kMonthShift = 5;
constexpr uint32_t kMonthMask = 0xF;
constexpr uint32_t kDayMask = 0x1F;

constexpr uint32_t kSecond = 1000;
constexpr uint32_t kMinute = 60 * kSecond;
constexpr uint32_t kHour = 60 * kMinute;

/// Nothing for a text that goes on behind the fields, such as with "PM".
std::vector<int32_t> scanWhole(const CXString& text, std::string_view separators) {
  const std::string plain = text.trimmed().toUtf8();
  std::string_view rest;
  auto fields = scanFields(plain, separators, &rest);
  return rest.empty() ? fields : std::vector<int32_t>();
}

}  // namespace

bool uiuMakeDateOnly(int32_t year, int32_t month, int32_t day, uint32_t* date) {
  if (month == 0) day = 0;
  const int64_t storedYear = int64_t{year} + kYearBias;
  if (storedYear < 0 || storedYear > kLargestStoredYear || month < 0 || month > 12 || day < 0 || day > 31) return false;
  *date = static_cast<uint32_t>(storedYear) << kYearShift | month << kMonthShift | day;
  return true;
}

int32_t uiuGetDateOnlyYear(uint32_t date) { return static_cast<int32_t>((date >> kYearShift) - kYearBias); }
int32_t uiuGetDateOnlyMonth(uint32_t date) { return static_cast<int32_t>(date >> kMonthShift & kMonthMask); }
int32_t uiuGetDateOnlyDay(uint32_t date) { return static_cast<int32_t>(date & kDayMask); }

bool uiuDateOnlyToUniversalStr(uint32_t date, CXString* text) {
  text->Format(u"%d-%d-%d", uiuGetDateOnlyYear(date), uiuGetDateOnlyMonth(date), uiuGetDateOnlyDay(date));
  return true;
}

bool uiuUniversalStrToDateOnly(const CXString& text, uint32_t* date) {
  const auto fields = scanWhole(text, "--");
  return fields.size() == 3 && uiuMakeDateOnly(fields[0], fields[1], fields[2], date);
}

bool uiuMakeTimeOnly(int32_t hours, int32_t minutes, int32_t seconds, int32_t milliseconds, uint32_t* time) {
  *time = hours * kHour + minutes * kMinute + seconds * kSecond + milliseconds;
  return true;
}

int32_t uiuGetTimeOnlyHour(uint32_t time) { return static_cast<int32_t>(time / kHour); }
int32_t uiuGetTimeOnlyMinute(uint32_t time) { return static_cast<int32_t>(time % kHour / kMinute); }
int32_t uiuGetTimeOnlySecond(uint32_t time) { return static_cast<int32_t>(time % kMinute / kSecond); }
int32_t uiuGetTimeOnlyMillisecond(uint32_t time) { return static_cast<int32_t>(time % kSecond); }

bool uiuTimeOnlyToUniversalStr(uint32_t time, CXString* text) {
  const int32_t milliseconds = uiuGetTimeOnlyMillisecond(time);
  text->Format(milliseconds != 0 ? u"%02d:%02d:%02d.%03d" : u"%02d:%02d:%02d", uiuGetTimeOnlyHour(time),
               uiuGetTimeOnlyMinute(time), uiuGetTimeOnlySecond(time), milliseconds);
  return true;
}

bool uiuUniversalStrToTimeOnly(const CXString& text, uint32_t* time) {
  const auto fields = scanWhole(text, "::.");
  return fields.size() >= 3 &&
         uiuMakeTimeOnly(fields[0], fields[1], fields[2], fields.size() > 3 ? fields[3] : 0, time);
}
