// A calendar date: Julian up to 4 October 1582, Gregorian from the day after. A date that does not exist can be made;
// moving it by months or years does nothing, and comparing it with anything is false. A plain value.
#pragma once

#include <chrono>
#include <compare>
#include <cstdint>
#include <string>

enum ZT_E_DATE_FORMAT : int16_t { kDateFormat_Own = 0, kDateFormat_Long = 1, kDateFormat_Abbreviated = 2 };

/// The order of the numbers in a text. 0, 1 and 2 mean the same as these.
enum ZT_E_DATE_FORMAT_INPUT : int16_t { kDateInput_MDY = 3, kDateInput_DMY = 4, kDateInput_YMD = 5 };

class ZT_Date {
 public:
  /// Today.
  ZT_Date() { SetToSystemDate(); }
  explicit ZT_Date(uint32_t dayNumber) { SetJulian(dayNumber); }
  explicit ZT_Date(std::chrono::year_month_day date) { SetDate(date); }
  explicit ZT_Date(const std::string& text, ZT_E_DATE_FORMAT format = kDateFormat_Long,
                   ZT_E_DATE_FORMAT_INPUT inputFormat = kDateInput_MDY);
  ZT_Date(const ZT_Date&) = default;
  /// Both keep the input format.
  ZT_Date& operator=(const ZT_Date& other);
  ZT_Date& operator=(const std::string& text);

  /// The astronomical day number less 1.
  uint32_t GetJulian() const { return julian_; }
  /// These follow from the day number, so 31 April reads as 1 May.
  int16_t GetYear() const { return ZT_Date(julian_).year_; }
  int16_t GetMonth() const { return ZT_Date(julian_).month_; }
  int16_t GetDay() const { return ZT_Date(julian_).day_; }
  /// 1 is Sunday.
  int16_t GetDayOfWeek() const { return static_cast<int16_t>((julian_ + 2) % 7 + 1); }
  void GetDate(std::chrono::year_month_day& date) const;
  void SetYear(int16_t year) { Set(year, month_, day_); }
  void SetMonth(int16_t month) { Set(year_, month, day_); }
  void SetDay(int16_t day) { Set(year_, month_, day); }
  /// The day of the week follows from the date.
  void SetDayOfWeek(int16_t) {}
  void SetDate(std::chrono::year_month_day date);
  void SetToSystemDate();
  bool IsValid() const;

  ZT_Date operator+(int32_t days) const { return ZT_Date(julian_ + days); }
  ZT_Date operator-(int32_t days) const { return ZT_Date(julian_ - days); }
  int32_t operator-(const ZT_Date& other) const { return static_cast<int32_t>(julian_ - other.julian_); }
  ZT_Date& operator+=(int32_t days) { return SetJulian(julian_ + days); }
  ZT_Date& operator-=(int32_t days) { return SetJulian(julian_ - days); }
  ZT_Date& operator++() { return *this += 1; }
  ZT_Date& operator--() { return *this -= 1; }
  ZT_Date& AddDays(int32_t days) { return IsValid() ? *this += days : *this; }
  ZT_Date& SubtractDays(int32_t days) { return AddDays(-days); }
  /// The day is lowered to the last of a shorter month.
  ZT_Date& AddMonths(int32_t months);
  ZT_Date& SubtractMonths(int32_t months) { return AddMonths(-months); }
  ZT_Date& AddYears(int32_t years) { return AddMonths(years * kMonths); }
  ZT_Date& SubtractYears(int32_t years) { return AddYears(-years); }
  int16_t ElapsedDays(const ZT_Date& other) const;
  int16_t YearsOld() const;

  std::partial_ordering operator<=>(const ZT_Date& other) const;
  std::partial_ordering operator<=>(const std::string& text) const;
  bool operator==(const ZT_Date& other) const { return (*this <=> other) == 0; }
  bool operator==(const std::string& text) const { return (*this <=> text) == 0; }
  bool operator!=(const ZT_Date& other) const { return *this < other || *this > other; }
  bool operator!=(const std::string& text) const { return *this < text || *this > text; }

  /// These two are in English.
  std::string GetMonthString(bool abbreviated = false) const;
  std::string Format(int16_t format = kDateFormat_Own) const;
  /// Three numbers between "/", "." or "-". A year below 100 is one of the 1900s.
  bool ParseDateString(const std::string& text);
  bool ParseDateString(const std::string& text, int16_t& month, int16_t& day, int16_t& year) const;

 private:
  static constexpr int32_t kMonths = 12;

  void Set(int32_t year, int32_t month, int32_t day);
  ZT_Date& SetJulian(uint32_t dayNumber);

  int16_t year_ = 0;
  int16_t month_ = 0;
  int16_t day_ = 0;
  uint32_t julian_ = 0;
  ZT_E_DATE_FORMAT format_ = kDateFormat_Long;
  ZT_E_DATE_FORMAT_INPUT inputFormat_ = kDateInput_MDY;
};
