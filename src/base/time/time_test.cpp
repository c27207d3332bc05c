#include <gtest/gtest.h>

#include "base/time/date_only.h"
#include "base/time/time_text.h"
#include "base/time/time_value.h"
#include "tests/support/printers.h"

namespace {

const DateConventions kGerman = DateConventions::fromFormats("%d.%m.%Y", "%T");
const DateConventions kAmerican = DateConventions::fromFormats("%m/%d/%Y", "%r");
const DateConventions kSwedish = DateConventions::fromFormats("%F", "%H.%M.%S");
const DateConventions kNorwegian = DateConventions::fromFormats("%d. %b %Y", "kl. %H.%M %z");

class CentralEuropeanTime : public testing::Test {
 protected:
  CentralEuropeanTime() {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
  }
  ~CentralEuropeanTime() override {
    unsetenv("TZ");
    tzset();
    oiuSetTimeConversionMode(TimeConversionMode::kRulesOfDate);
  }

  static constexpr uint32_t kWinter = 1165498200;
  static constexpr uint32_t kSummer = 1151755200;
};

TEST_F(CentralEuropeanTime, ModeDecidesAboutDaylightSaving) {
  EXPECT_EQ(oiuTimeToUniversalTimeStr(kWinter), u"2006-12-07 14:30:00");
  EXPECT_EQ(oiuTimeToUniversalTimeStr(kSummer), u"2006-07-01 14:00:00");
  oiuSetTimeConversionMode(TimeConversionMode::kCurrentOffset);
  uint32_t winter = 0;
  uint32_t summer = 0;
  oiuConvertDateToLocal(kWinter, &winter);
  oiuConvertDateToLocal(kSummer, &summer);
  EXPECT_EQ(winter - kWinter, summer - kSummer);
}

TEST_F(CentralEuropeanTime, WhatIsShownReadsBack) {
  EXPECT_EQ(oiuTimeToStr(kWinter, kGerman), u"07.12.2006 14:30:00");
  EXPECT_EQ(oiuTimeToStr(kWinter, kAmerican), u"12/07/2006 2:30:00 PM");
  EXPECT_EQ(oiuTimeToStr(kWinter, kSwedish), u"2006-12-07 14.30.00");
  EXPECT_EQ(oiuTimeToStr(kWinter, kNorwegian), u"07.12.2006 14.30.00");
  for (const DateConventions& style : {kGerman, kAmerican, kSwedish, kNorwegian}) {
    for (const uint32_t day : {0u, kSummer, 1143324000u, 4000000000u}) {
      for (uint32_t time = day; time < day + 86400; time += 1801) {
        uint32_t read = 0;
        ASSERT_TRUE(oiuStrToTime(oiuTimeToStr(time, style), &read, style));
        ASSERT_EQ(read, time);
      }
    }
  }
}

TEST_F(CentralEuropeanTime, ReadsWhatPeopleType) {
  const std::pair<CXString, CXString> cases[] = {{"12/7/06 12:15 AM", "2006-12-07 00:15:00"},
                                                 {"12/7/06 12:15 pm", "2006-12-07 12:15:00"},
                                                 {"12/7/85", "1985-12-07 00:00:00"},
                                                 {"2006-12-07T14:30:05", "2006-12-07 14:30:05"},
                                                 {"Dec 7, 2006 2:30 PM", "2006-12-07 14:30:00"},
                                                 {"05.01.2024", "2024-01-05 00:00:00"},
                                                 {"Mon 5 Mar 2024", "2024-03-05 00:00:00"},
                                                 {"05.13.2024", ""},
                                                 {"mardi 5 novembre 2024", ""},
                                                 {"5 marble 2024", ""},
                                                 {"1/5/2024 14h30", ""},
                                                 {"1/5/2024 or later", ""},
                                                 {"1/5/2024 14:30:00:10", ""},
                                                 {"2/30/2006", ""},
                                                 {"1/1/1950", ""},
                                                 {"1/1/2200", ""},
                                                 {"1/1/2006 25:00", ""},
                                                 {"1/1/99999999999", ""},
                                                 {"soon", ""},
                                                 {":", ""}};
  for (const auto& [typed, expected] : cases) {
    uint32_t time = 0;
    EXPECT_EQ(oiuStrToTime(typed, &time, kAmerican) ? oiuTimeToUniversalTimeStr(time) : CXString(), expected)
        << typed.toUtf8();
  }
}

// Each text is the afternoon of 5 November 2024, a Tuesday, in a form that is usual in its country.
TEST_F(CentralEuropeanTime, ReadsTheFormsOfManyCountries) {
  struct Country {
    const char* dateFormat;
    const char* timeFormat;
    std::string november;
    std::string tuesday;
    std::vector<const char*> texts;
  };
  const Country countries[] = {
      {"%d.%m.%Y", "%T", "November", "Di", {"05.11.2024, 14:30", "Di., 5. Nov. 2024 14:30", "5.11.24 um 14:30 Uhr"}},
      {"%d/%m/%Y", "%T", "novembre", "mardi", {"05/11/2024 14:30", "mardi 5 novembre 2024, 14:30"}},
      {"%d/%m/%y",
       "%T",
       "noviembre",
       "mar",
       {"5/11/24 14:30", "mar 5 de noviembre de 2024 14:30", "mar 5/11/24 14:30"}},
      {"%d.%m.%Y", "%H.%M.%S", "marraskuuta", "ti", {"5.11.2024 14.30", "ti 5. marraskuuta 2024 14.30"}},
      {"%F", "%T", "november", "tis", {"2024-11-05 14:30", "tis 5 november 2024 14:30", "2024-11-05T14:30:00+01:00"}},
      {"%d. %b %Y", "kl. %H.%M %z", "nov.", "ti.", {"05.11.2024 14.30", "ti. 05. nov. 2024 kl. 14.30 +0100"}},
      {"%d-%m-%Y", "%T", "november", "tir", {"05-11-2024 14:30:00", "05.11.2024, 14.30"}},
      {"%d.%m.%Y", "%T", "listopada", "wto", {"wto, 5 listopada 2024, 14:30:00", "14:30, 5.11.2024"}},
      {"%Y\u5E74%m\u6708%d\u65E5",
       "%T",
       "11\u6708",
       "\u706B",
       {"2024\u5E7411\u670805\u65E5 14:30", "2024/11/05 14:30"}},
      {"%m/%d/%Y", "%r", "November", "Tue", {"11/5/2024, 2:30\u202FPM", "Tuesday, November 5th, 2024 at 2:30 PM"}},
  };
  for (const Country& country : countries) {
    DateConventions style = DateConventions::fromFormats(country.dateFormat, country.timeFormat);
    std::vector<std::string> months(12, "other");
    months[10] = country.november;
    style.addNames(months, {country.tuesday});
    for (const char* text : country.texts) {
      uint32_t time = 0;
      EXPECT_TRUE(oiuStrToTime(text, &time, style)) << text;
      EXPECT_EQ(oiuTimeToUniversalTimeStr(time), u"2024-11-05 14:30:00") << text;
    }
  }
}

TEST_F(CentralEuropeanTime, FixedForms) {
  uint32_t time = 0;
  for (const char* date : {"2006-12-07", "12/07/2006", "12.07.2006", "120706"}) {
    ASSERT_TRUE(oiuDateStrToTime(date, &time));
    EXPECT_EQ(time, uiuTimeFromDate(2006, 12, 7));
  }
  ASSERT_TRUE(oiuTimeStrToTime("003015", &time));
  EXPECT_EQ(oiuTimeToTimeStr(time, kGerman), u"00:30:15");
  ASSERT_TRUE(oiuUniversalTimeStrToTime("2006-12-07 14:30:00", &time));
  EXPECT_EQ(time, kWinter);
  EXPECT_FALSE(oiuUniversalTimeStrToTime("2006-12-07", &time));
  EXPECT_FALSE(oiuUniversalTimeStrToTime("2006-12-07 02:30:00 PM", &time));
}

TEST(DateOnly, TextsRoundTrip) {
  const std::pair<CXString, CXString> cases[] = {{"-44-3-15", "15.3.44 B.C."}, {"2006-0-0", "2006"},
                                                 {"2006-12-0", "12/2006"},     {"2006-2-31", "31.2.2006"},
                                                 {"24-1-5", "5.1.0024"},       {"24-0-0", "0024"}};
  for (const auto& [portable, shown] : cases) {
    uint32_t date = 0;
    CXString text;
    ASSERT_TRUE(uiuUniversalStrToDateOnly(portable, &date));
    oiuDateOnlyToStr(date, &text, kGerman);
    EXPECT_EQ(text, shown);
    date = 0;
    ASSERT_TRUE(oiuStrToDateOnly(shown, &date, kGerman));
    uiuDateOnlyToUniversalStr(date, &text);
    EXPECT_EQ(text, portable);
  }
  uint32_t date = 0;
  EXPECT_FALSE(uiuUniversalStrToDateOnly("1999", &date));
  EXPECT_FALSE(uiuMakeDateOnly(2006, 13, 1, &date));
  for (const DateConventions& style : {kGerman, kAmerican, kSwedish}) {
    CXString text;
    ASSERT_TRUE(oiuStrToDateOnly(" 2006-12-07 ", &date, style));
    uiuDateOnlyToUniversalStr(date, &text);
    EXPECT_EQ(text, u"2006-12-7");
    for (const char* wrong : {"20061207", "2006-12-07 and more", "12/2006/", "7th", "2006-13-1"}) {
      EXPECT_FALSE(oiuStrToDateOnly(wrong, &date, style)) << wrong;
    }
  }
  for (const char* typed : {"05.01.24", "5.1.2024", "5 Jan 2024", "1/2024", "1/24"}) {
    ASSERT_TRUE(oiuStrToDateOnly(typed, &date, kGerman)) << typed;
    EXPECT_TRUE(uiuGetDateOnlyYear(date) == 2024 && uiuGetDateOnlyMonth(date) == 1) << typed;
  }
  ASSERT_TRUE(uiuMakeDateOnly(2006, 0, 15, &date));
  EXPECT_EQ(date, 4'002'006u << 9);
}

TEST(TimeOnly, Texts) {
  CXString text;
  uiuTimeOnlyToUniversalStr(90'000'000, &text);
  EXPECT_EQ(text, u"25:00:00");
  uiuTimeOnlyToUniversalStr(45'296'789, &text);
  EXPECT_EQ(text, u"12:34:56.789");
  uint32_t time = 0;
  ASSERT_TRUE(uiuUniversalStrToTimeOnly("12:00:00.5", &time));
  EXPECT_EQ(time, 43'200'005u);
  EXPECT_FALSE(uiuUniversalStrToTimeOnly("12:00", &time));
  EXPECT_FALSE(oiuStrToTimeOnly("2:30:00 or later", &time));
  ASSERT_TRUE(oiuStrToTimeOnly("2:30:00 pm", &time));
  EXPECT_EQ(uiuGetTimeOnlyHour(time), 14);
}

}  // namespace
