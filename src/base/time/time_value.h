// Time values: unsigned 32-bit seconds since 1 January 1970 UTC, and their local clock readings.
// Safe to call from any thread.
#pragma once

#include <cstdint>
#include <ctime>

/// What conversions give for fields that form no date.
inline constexpr uint32_t kInvalidTime = 0xFFFFFFFF;

/// How UTC and local time are converted. The numbers are those of the preference.
enum class TimeConversionMode : uint32_t {
  /// The zone's rules for the date in question, as everywhere on Linux. The default.
  kRulesOfDate = 0,
  /// Today's offset, daylight saving included, for every date.
  kCurrentOffset = 1,
};

/// Reads the conversion mode and follows the preferences from then on, until `oiuExit`.
bool oiuInit();
void oiuExit();
void oiuSetTimeConversionMode(TimeConversionMode mode);

uint32_t oiuCurrentTime();
/// Seconds since 1 January 1601 UTC, for measuring intervals.
double oiuCurrentPreciseTime();

void oiuTimeToTM(uint32_t time, std::tm* local);
/// Reads the second, minute, hour, day, month and year only.
uint32_t oiuTMToTime(const std::tm* local);
/// Local midnight at the start of the day; the month counts from 1.
uint32_t uiuTimeFromDate(int32_t year, int32_t month, int32_t day);

/// Takes the value's clock reading as local time and gives the moment that it stands for.
void oiuConvertDateToUTC(uint32_t local, uint32_t* utc);
void oiuConvertDateToLocal(uint32_t utc, uint32_t* local);

// File times count 100 ns units since 1 January 1601 UTC.
inline constexpr uint64_t kFileTimeUnitsPerSecond = 10'000'000;
inline constexpr uint64_t kSecondsFrom1601To1970 = 11'644'473'600;

constexpr uint64_t oiuTimeToFileTime(uint32_t time) {
  return (time + kSecondsFrom1601To1970) * kFileTimeUnitsPerSecond;
}
constexpr uint32_t oiuFileTimeToTime(uint64_t fileTime) {
  return static_cast<uint32_t>(fileTime / kFileTimeUnitsPerSecond - kSecondsFrom1601To1970);
}
