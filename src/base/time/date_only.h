// The two compact values of record fields, with their portable texts. No state.
//
// A date-only value packs year + 4,000,000 (23 bits), month (4 bits, 0 for none) and day (5 bits,
// 0 for none), so values sort as dates do. A time-only value counts milliseconds since midnight.
#pragma once

#include <cstdint>

class CXString;

/// False for a month above 12 or a day above 31. There is no calendar check.
bool uiuMakeDateOnly(int32_t year, int32_t month, int32_t day, uint32_t* date);
int32_t uiuGetDateOnlyYear(uint32_t date);
int32_t uiuGetDateOnlyMonth(uint32_t date);
int32_t uiuGetDateOnlyDay(uint32_t date);
/// "2006-12-7".
bool uiuDateOnlyToUniversalStr(uint32_t date, CXString* text);
bool uiuUniversalStrToDateOnly(const CXString& text, uint32_t* date);

bool uiuMakeTimeOnly(int32_t hours, int32_t minutes, int32_t seconds, int32_t milliseconds, uint32_t* time);
int32_t uiuGetTimeOnlyHour(uint32_t time);
int32_t uiuGetTimeOnlyMinute(uint32_t time);
int32_t uiuGetTimeOnlySecond(uint32_t time);
int32_t uiuGetTimeOnlyMillisecond(uint32_t time);
/// "12:34:56", or "12:34:56.789".
bool uiuTimeOnlyToUniversalStr(uint32_t time, CXString* text);
bool uiuUniversalStrToTimeOnly(const CXString& text, uint32_t* time);
