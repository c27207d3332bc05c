// Time values, dates and times of day as text: in the user's locale and in the portable forms
// that files hold. All texts are local time. Parsers set their result only on success.
// Safe to call from any thread.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/text/cxstring.h"

enum class DateOrder { kMonthDayYear, kDayMonthYear, kYearMonthDay };

/// What a word says in a date.
struct DateWord {
  int32_t month = 0;  ///< 0 for none.
  bool isWeekday = false;
};

/// How the user writes dates and times.
struct DateConventions {
  DateOrder order = DateOrder::kMonthDayYear;
  char dateSeparator = '/';
  char timeSeparator = ':';
  bool twelveHourClock = false;
  /// In upper case and without dots.
  std::map<std::u16string, DateWord> words;

  /// The conventions behind a locale's strftime formats, such as "%d.%m.%Y" and "%T".
  static DateConventions fromFormats(std::string_view dateFormat, std::string_view timeFormat);
  /// `months` has the twelve in order, any number of times.
  void addNames(const std::vector<std::string>& months, const std::vector<std::string>& weekdays);
  /// Those of the user's locale, read once.
  static const DateConventions& user();
};

CXString oiuTimeToDateStr(uint32_t time, const DateConventions& style = DateConventions::user());
CXString oiuTimeToTimeStr(uint32_t time, const DateConventions& style = DateConventions::user());
/// The date, a blank and the time.
CXString oiuTimeToStr(uint32_t time, const DateConventions& style = DateConventions::user());
/// A date with an optional time, also as in ISO 8601 or with names of months. False unless the whole text is one.
bool oiuStrToTime(const CXString& text, uint32_t* time, const DateConventions& style = DateConventions::user());

/// "2006-12-07 14:30:00".
CXString oiuTimeToUniversalTimeStr(uint32_t time);
bool oiuUniversalTimeStrToTime(const CXString& text, uint32_t* time);
/// Midnight of y-m-d, m/d/y, m.d.y or mmddyy.
bool oiuDateStrToTime(const CXString& text, uint32_t* time);
/// h:m:s, h.m.s or hhmmss on 1 January 1970.
bool oiuTimeStrToTime(const CXString& text, uint32_t* time);

// Date-only and time-only values (see date_only.h) for the user. A date may also be written as above.
// A year of two digits is a recent one, except B.C.; others before 100 are shown with four.
bool oiuStrToDateOnly(const CXString& text, uint32_t* date, const DateConventions& style = DateConventions::user());
bool oiuDateOnlyToStr(uint32_t date, CXString* text, const DateConventions& style = DateConventions::user());
bool oiuStrToTimeOnly(const CXString& text, uint32_t* time);
bool oiuTimeOnlyToStr(uint32_t time, CXString* text);
