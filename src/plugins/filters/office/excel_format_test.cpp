/*
 * Checks the number formatter through its public function, with a table in which each row names a
 * format, a value and the text it has to give. One loop runs through the rows, so a new case needs
 * no more than a new row. Several rows pin text that the format alone does not suggest, such as
 * dates in a fixed order.
 */
#include "plugins/filters/office/excel_format.h"

#include "base/text/cxstring.h"

namespace {

struct Case {
  std::u16string_view format;
  double value;
  std::u16string_view text;
  // Comes last and has a default, so that rows can leave it out; the one for day 0 of the 1904
  // dates sets it.
  ExcelDates dates = ExcelDates::kFrom1900;
};

TEST(ExcelFormat, ShowsValuesAsTheFormatAsks) {
  constexpr std::u16string_view kThree = u"0.00;(0.00);\"none\"";
  constexpr std::u16string_view kThousands = u"[>=1000]0\"K\";0";
  constexpr std::u16string_view kGeneral = u"General";
  // Day 60 is 1900-02-29, which the calendar lacks but workbooks count, so the rows for 59 and 61
  // pin the days on either side.
  const Case cases[] = {
      {kThree, 2, u"2.00"},
      {kThree, -2, u"(2.00)"},
      {kThree, 0, u"0none"},
      {kThousands, 1500, u"1500K"},
      {kThousands, 5, u"5K"},
      {u"General\" \"\"pcs\"", 3.5, u"3.5 pcs"},
      {kGeneral, 0.1, u"0.1"},
      {u"GENERAL", 32423, u"32423"},
      {u"0\"general\"", 2.4, u"2general"},
      {u"@", 1234.5, u"1234.5"},
      {u"# #/8", 3.125, u" 3 1/8"},
      {u"# #/8", 0.01, u" 0"},
      {u"# ?/?", 0.5, u" 0.5"},
      {u"# #/x", 0.5, u" 0"},
      {u"0.00E+00", 12340, u"1.2e+004"},
      {u"##0.0E+0", 12340, u"1.234e+004"},
      {u"_(#,##0_);(#,##0)", -5, u"5"},
      {u"#,##0.00;(#,##0.00)", -5, u"(5.00)"},
      {u"0.00;[Red]-0.00", -5, u"-5.00"},
      {u"0\\ _-;\\-0\\ _-", -5, u"-5 "},
      {u"#,##0", 1234567, u"1234567"},
      {u"0.00%", 0.1234, u"12.34%"},
      {u"0%", 0.25, u"25%"},
      {u"\"Rs.\"#,##0", 1500, u"Rs.1500"},
      {u"0\\.\" Std.\"", 5, u"5. Std."},
      {u"[$kr.-406] #,##0", 1234.5, u"1235"},
      {u"0.0\" \"%", 0.256, u"25.6 %"},
      {u"0.0\"/10\"", 7.5, u"7.5/10"},
      {u"0.0E+0\" Euro\"", 12340, u"1.2e+004 Euro"},
      {u"\"a;b \"0;0", 3, u"a;b 3"},
      {u"0", -0.3, u"-0"},
      {u"00000", 1067, u"01067"},
      {u"000.0", -5.25, u"-005.2"},
      {u"", 2.5, u"3"},
      {u"M/D/YY", 60, u"1900-02-29"},
      {u"M/D/YY", 59, u"1900-02-28"},
      {u"M/D/YY", 61, u"1900-03-01"},
      {u"M/D/YY", 0, u"1904-01-01", ExcelDates::kFrom1904},
      {u"M/D/YY h:mm", 37685.75, u"18:00 2003-03-05"},
      {u"yyyy\"年\"m\"月\"d\"日\"", 43890, u"2020-02-29"},
      {u"d\" de \"mm\" de \"yyyy", 43890, u"2020-02-29"},
      {u"yyyymmdd", 43890, u"2020-02-29"},
      {u"m/d/yy_)", 43890, u"2020-02-29"},
      {u"hh\"h\"mm", 0.75, u"18:00"},
      {u"h:mmAM/PM", 0.75, u"18:00"},
      {u"h:mm AM/PM", 0.75, u"18:00"},
      {u"[h]:mm:ss", 1.5, u"36:00:00"},
      {u"mm:ss.0", 750.5 / 86400, u"12:30:500"},
      {u"M/D/YY", 2958466, u"2958466"},
  };
  for (const Case& each : cases) {
    const auto text = FormatExcelNumber(each.dates, each.format, each.value);
    // A refused value turns into `?`, which no row expects. The format and value go into the
    // message because all rows share this line.
    EXPECT_EQ(CXString(text.value_or(u"?")).toUtf8(), CXString(each.text).toUtf8())
        << CXString(each.format).toUtf8() << " " << each.value;
  }
}

}  // namespace
