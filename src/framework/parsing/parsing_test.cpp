/*
 * Checks the text splitter and the calendar date by their results alone: tokens fetched one by one
 * until a number has none, and dates compared through their formatted text.
 */
#include <gtest/gtest.h>

#include "framework/parsing/date.h"
#include "framework/parsing/parser.h"

namespace {

TEST(Parser, EveryDelimiterEndsAToken) {
  // Longer than a 16-bit length can tell, so a token cut to such a length would show.
  const std::string longText(70000, 'x');
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {"a,,b", {"a", "", "b"}}, {",a,", {"", "a"}}, {"\"x,y\"", {"x", "y"}}, {longText + ",z", {longText, "z"}}};
  for (const auto& [text, expected] : cases) {
    ZT_Parser parser;
    ASSERT_TRUE(parser.Parse(text, ",", true));
    std::vector<std::string> tokens;
    for (std::string token; parser.GetToken(tokens.size() + 1, token);) tokens.push_back(token);
    EXPECT_EQ(tokens, expected);
  }
}

TEST(Date, DayNumbersCrossTheCalendarReform) {
  EXPECT_EQ(ZT_Date("1/1/2000").GetJulian(), 2451544u);
  // The day after 4 October 1582 is the 15th, as the reform left out ten dates.
  EXPECT_EQ((ZT_Date("10/4/1582") + 1).Format(), "Friday, October 15, 1582");
  EXPECT_EQ(ZT_Date("25.12.99", kDateFormat_Abbreviated, kDateInput_DMY).Format(), "Sat, Dec 25, 1999");
  EXPECT_FALSE(ZT_Date("") != ZT_Date("1/1/2000"));
  // Read as month first, 25 is no month, so the date is invalid.
  EXPECT_EQ(ZT_Date("25/12/99").Format(), "--");
}

TEST(Date, MonthsEndOnTheirLastDay) {
  const std::tuple<const char*, int, const char*> cases[] = {{"1/31/2024", 1, "2/29/2024"},
                                                             {"3/15/2024", -14, "1/15/2023"},
                                                             {"2/29/2024", 12, "2/28/2025"},
                                                             {"1/31/2024", -2, "11/30/2023"}};
  for (const auto& [from, months, to] : cases)
    EXPECT_EQ(ZT_Date(from).AddMonths(months).Format(), ZT_Date(to).Format());
}

}  // namespace
