#include "base/time/time_value.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <optional>

#include "base/notify/updates.h"
#include "base/settings/prefs.h"

namespace {

constexpr char kConversionModePref[] = "{C5576410-5828-4067-9699-930784BEC6D7}";
constexpr int kFirstYear = 1900;
constexpr int64_t kSecondsPerDay = 86400;

std::atomic<TimeConversionMode> conversionMode = TimeConversionMode::kRulesOfDate;

void readConversionMode() {
  const bool usesCurrentOffset = CPrefs().getPrefBool(kConversionModePref, false);
  conversionMode = usesCurrentOffset ? TimeConversionMode::kCurrentOffset : TimeConversionMode::kRulesOfDate;
}

void oiuOnPreferencesLoaded(void*, int32_t kind, intptr_t) {
  if (kind == update_kind::kPreferencesChanged) readConversionMode();
}

/// The seconds by which local time is ahead of UTC.
int64_t localOffsetAt(std::time_t moment) {
  if (conversionMode == TimeConversionMode::kCurrentOffset) moment = std::time(nullptr);
  std::tm local{};
  ::localtime_r(&moment, &local);
  return local.tm_gmtoff;
}

/// The offset at the reading itself is a first guess, wrong only close to a change of the clocks. A reading that the
/// clocks skip counts on from the time before, so that a day which begins at one o'clock has its midnight then.
int64_t momentOf(int64_t reading) {
  const int64_t guess = reading - localOffsetAt(reading);
  const int64_t moment = reading - localOffsetAt(guess);
  return moment + localOffsetAt(moment) == reading ? moment : std::max(guess, moment);
}

/// The seconds that the fields would stand for in UTC.
std::optional<int64_t> clockReading(const std::tm& fields) {
  using namespace std::chrono;
  const auto below = [](int value, unsigned limit) { return static_cast<unsigned>(value) < limit; };
  if (!below(fields.tm_year, 1000) || !below(fields.tm_mon, 12) || !below(fields.tm_mday, 32) ||
      !below(fields.tm_hour, 24) || !below(fields.tm_min, 60) || !below(fields.tm_sec, 60)) {
    return std::nullopt;
  }
  const year_month_day date = year(fields.tm_year + kFirstYear) / (fields.tm_mon + 1) / fields.tm_mday;
  if (!date.ok()) return std::nullopt;
  const sys_seconds reading = sys_days(date) + hours(fields.tm_hour) + minutes(fields.tm_min) + seconds(fields.tm_sec);
  return reading.time_since_epoch().count();
}

}  // namespace

bool oiuInit() {
  ::tzset();
  umsInstall(nullptr, oiuOnPreferencesLoaded);
  readConversionMode();
  return true;
}

void oiuExit() { umsRemove(nullptr, oiuOnPreferencesLoaded); }

void oiuSetTimeConversionMode(TimeConversionMode mode) { conversionMode = mode; }

uint32_t oiuCurrentTime() { return static_cast<uint32_t>(std::time(nullptr)); }

double oiuCurrentPreciseTime() {
  const std::chrono::duration<double> since1970 = std::chrono::system_clock::now().time_since_epoch();
  return since1970.count() + kSecondsFrom1601To1970;
}

void oiuTimeToTM(uint32_t time, std::tm* local) {
  // East of Greenwich, the first hours of 1970 lie before 0 and have wrapped round.
  const auto early = static_cast<int32_t>(time);
  const bool hasWrapped = early < 0 && early > -kSecondsPerDay && early + localOffsetAt(early) >= 0;
  const std::time_t moment = hasWrapped ? std::time_t{early} : std::time_t{time};
  const std::time_t reading = moment + localOffsetAt(moment);
  ::gmtime_r(&reading, local);
  local->tm_yday = 0;
  local->tm_isdst = -1;
}

uint32_t oiuTMToTime(const std::tm* local) {
  const auto reading = clockReading(*local);
  // A date that no time value can hold must not wrap round to another one. Only 1 January 1970 may
  // (east of Greenwich), since times of day are kept on it.
  if (!reading) return kInvalidTime;
  const int64_t moment = momentOf(*reading);
  if (moment >= kInvalidTime || (moment < 0 && *reading < 0)) return kInvalidTime;
  return static_cast<uint32_t>(moment);
}

uint32_t uiuTimeFromDate(int32_t year, int32_t month, int32_t day) {
  if (year < kFirstYear || month < 1) return kInvalidTime;
  const std::tm midnight{.tm_mday = day, .tm_mon = month - 1, .tm_year = year - kFirstYear};
  return oiuTMToTime(&midnight);
}

void oiuConvertDateToUTC(uint32_t local, uint32_t* utc) { *utc = static_cast<uint32_t>(momentOf(local)); }

void oiuConvertDateToLocal(uint32_t utc, uint32_t* local) { *local = static_cast<uint32_t>(utc + localOffsetAt(utc)); }
