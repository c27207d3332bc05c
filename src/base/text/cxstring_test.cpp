/*
 * Pins down how texts, number conversion and URL escaping behave at their edges: bytes that are
 * not valid UTF-8, buffers too small for the result, texts used as their own source, and numbers
 * that can be read in two ways. Several tests walk a table of inputs and expected results, so a
 * new case is often just one more row. The tests share no state; each builds its own texts.
 */
#include "base/text/cxstring.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/resources/module_resources.h"
#include "base/text/iso_string.h"
#include "base/text/number_text.h"
#include "base/text/url_escape.h"
#include "tests/support/printers.h"

namespace {

TEST(CXString, AnyBytesRoundTrip) {
  EXPECT_EQ(CXString("é€😀"), u"é€😀");
  // A byte that is not valid UTF-8 is kept as the lone surrogate 0xDC00 + byte, here 0xFF as
  // 0xDCFF, which lets toUtf8 give the same byte back.
  EXPECT_EQ(CXString("a\xFF")[1], 0xDCFF);
  // The fixed seed makes each run try the same byte strings, so a failure can be repeated.
  std::mt19937 random(1);
  // Mixes lead bytes of several lengths with continuation bytes, so that six random picks often
  // form sequences that are cut short, overlong or out of range. CR and LF are there because the
  // round trip must not touch line breaks.
  const std::string alphabet = "a\r\n\x80\x90\xA0\xB2\xBF\xC0\xC3\xE0\xE2\xED\xF0\xF4\xF8\xFF";
  for (int round = 0; round < 20000; ++round) {
    std::string bytes;
    for (int i = 0; i < 6; ++i) bytes += alphabet[random() % alphabet.size()];
    ASSERT_EQ(CXString(bytes).toUtf8(), bytes);
  }
}

TEST(CXString, BuffersGetWholeCharactersAndLineFeedsThatFit) {
  // With four bytes, one of them for the terminator, "a\r" can grow to "a\r\n", but "a\rb" would
  // need five and keeps its bare CR. In "abé" the two bytes of é no longer fit together, so
  // neither is written.
  const std::pair<const char*, const char*> cases[] = {
      {"a\r", "a\r\n"}, {"a\rb", "a\rb"}, {"abcd", "abc"}, {"abé", "ab"}, {"😀", ""}};
  for (const auto& [text, expected] : cases) {
    char buffer[4];
    CXString(text).getChars(buffer, sizeof buffer);
    EXPECT_STREQ(buffer, expected);
  }
}

TEST(CXString, CopiesFollowChangesAndMayBeAskedForByManyThreads) {
  CXString text(std::u16string(1000, u'x'));
  std::vector<std::jthread> readers;
  for (int i = 0; i < 4; ++i) {
    readers.emplace_back([&] {
      EXPECT_EQ(std::strlen(text.getCharBuf()), 1000u);
      EXPECT_EQ(uisView(text.getIsoStrPtr()).size(), 1000u);
    });
  }
  // Destroying the jthreads joins them, so no reader is left when the text changes below.
  readers.clear();
  // The source lies inside the text's own buffer, so it must be read before that buffer is
  // replaced. Two of the 1000 units remain, and adding the text to itself makes four.
  text.setChars(text.getCharBuf() + 998);
  text += text;
  // A uint16_t is appended as a number, hence "65" and not "A", while a char is appended as a
  // character.
  EXPECT_STREQ((text + uint16_t{65} + '\r').getCharBuf(), "xxxx65\r\n");
  // The UTF-16 form was already asked for when the text had 1000 units; it must now show the new
  // content.
  EXPECT_EQ(uisView(text.getIsoStrPtr()), u"xxxx");
}

TEST(CXString, ComparesAndSearches) {
  const CXString text = "abcabc";
  EXPECT_TRUE(CXString("é").equals("É", kCompareIgnoreCase));
  // An exact comparison goes by code unit, where "a" (0x61) comes after "B" (0x42); ignoring case
  // reverses the order.
  EXPECT_EQ(CXString("a").compareTo("B"), 1);
  EXPECT_EQ(CXString("a").compareTo("B", kCompareIgnoreCase), -1);
  EXPECT_FALSE(text.startsWith(""));
  EXPECT_FALSE(text.endsWith(""));
  EXPECT_TRUE(CXString().endsWith(""));
  EXPECT_TRUE(text.endsWith("BC", kCompareIgnoreCase));
  EXPECT_FALSE(text.startsWith("bcd", 4, kCompareExact));
  EXPECT_EQ(text.lastIndexOf("abc"), 3);
  // The position is exclusive: a match has to begin before it. The "abc" at 3 is therefore passed
  // over for the one at 0, and the "c" at index 2 is not found from 2.
  EXPECT_EQ(text.lastIndexOf("abc", 3), 0);
  EXPECT_EQ(text.lastIndexOf('c', 2), CXString::kNotFound);
  EXPECT_EQ(text.substring(9, 2), u"");
}

TEST(CXString, ReplacesFromTheEnd) {
  // A match must begin before the previous one but may reach into its replacement. Four spaces
  // thus shrink to three, two and one, a count of 3, and removing the inner "ab" of "aabb" forms
  // another that goes too. Working from the end turns "aaa" into "ab", not "ba".
  const struct {
    CXString text, find, replacement, expected;
    int count;
  } cases[] = {{"aaa", "a", "aa", "aaaaaa", 3},
               {"aaa", "aa", "b", "ab", 1},
               {"aabb", "ab", "", "", 2},
               {"a    b", "  ", " ", "a b", 3},
               {"ab", "", "x", "ab", 0}};
  // Taken by value, since the replacement changes the text and the table is const.
  for (auto each : cases) {
    EXPECT_EQ(each.text.replaceAllSubstrings(each.find, each.replacement), each.count);
    EXPECT_EQ(each.text, each.expected);
  }
}

TEST(CXString, FormatsSafely) {
  // %lu reads 32 bits, so -1 shows as 4294967295. The "% s" in "100% sure" stays as it is,
  // although printf would take it for a conversion with a space flag.
  EXPECT_EQ(CXString::formatted("%s|%5d|%-3s|%03d|%lu|%2.2X|100% sure %%", "é", -12, "a", -5, -1, 10),
            u"é|  -12|a  |-05|4294967295|0A|100% sure %");
  // %n is copied as plain text and uses up no argument, a number may stand under %s, and a
  // conversion without an argument stays visible.
  EXPECT_EQ(CXString::formatted("%s %n %s %s %", 7, "x"), u"7 %n x %s %");
  CXString text = "<%s>";
  // The text is format, argument and destination at once, so the result "<<%s>>", six characters
  // long, must be complete before the text is overwritten.
  EXPECT_EQ(text.Format(text, text), 6);
}

TEST(CXString, ShowsAndReadsByteCounts) {
  // A unit is kept up to 9999 and then gives way to the next with four digits: 9999 × 1024 =
  // 10238976 is still KB, one byte more is MB.
  const std::pair<uint64_t, CXString> cases[] = {{9999, "9999 bytes"},
                                                 {10000, "9.766 KB"},
                                                 {10238976, "9999 KB"},
                                                 {10238977, "9.765 MB"},
                                                 {uint64_t{50} << 30, "50.00 GB"}};
  for (const auto& [bytes, expected] : cases) {
    CXString text;
    text.byteCountToString(bytes);
    EXPECT_EQ(text, expected);
    EXPECT_NEAR(text.byteCountFromString(), bytes, bytes / 1000);
  }
}

TEST(CXString, MeasurementsNameTheirUnit) {
  using enum MeasurementUnit;
  // The value is in inches and 300 is the resolution: 5 × 300 = 1500 px, 5 × 72 = 360 pt, 5 × 6 =
  // 30 picas.
  const std::pair<MeasurementUnit, CXString> cases[] = {{kInches, "5 in"},        {kCentimetres, "12.7 cm"},
                                                        {kMillimetres, "127 mm"}, {kPoints, "360 pt"},
                                                        {kPixels, "1500 px"},     {kPicas, "30p00"}};
  for (const auto& [unit, expected] : cases) {
    CXString text;
    text.measurementToString(5, unit, 300);
    EXPECT_EQ(text, expected);
    // Millimetres are only the unit for a text that names none; the unit in the text wins, so each
    // row reads back as 5 inches.
    EXPECT_DOUBLE_EQ(text.measurementFromString(kMillimetres, 300), 5);
  }
}

TEST(CXString, ResolvesResourcesAndPlaceholders) {
  EXPECT_EQ(CXString::fromRsrc(GetModuleRsrcFile("Orvid_Lib"), 987654), u"*** 987654 ***");
  CXString text = "__APPLICATION__ by __COMPANY__";
  text.AdaptToProduct();
  EXPECT_EQ(text, u"Folionix by Orvid");
}

TEST(NumberText, Decimals) {
  // The number of decimals is an upper limit: trailing zeros after the point are dropped, but
  // those of 100 stay. A negative value that rounds to zero keeps its sign.
  const std::tuple<double, int, const char*> cases[] = {{1234.5, 2, "1234.5"}, {2, 2, "2"},
                                                        {0.05, 1, "0.1"},      {-0.004, 2, "-0"},
                                                        {100, 0, "100"},       {1e20, 2, "100000000000000000000"}};
  for (const auto& [value, decimals, expected] : cases) EXPECT_EQ(text::formatDecimal(value, decimals, '.'), expected);
  EXPECT_EQ(text::parseDecimal("-1 000,5 cm"), -1000.5);
  EXPECT_EQ(text::parseInteger("+12x3"), 12);
  // A comma before exactly three digits groups them, otherwise it ends the whole number. The last
  // row is the stored form of -5, whose digits are 2^64 - 5.
  const std::pair<const char*, int64_t> wide[] = {
      {"12.5", 12}, {"-12,5 m2", -12}, {"1,200", 1200}, {"1 200", 1200}, {"-18446744073709551611", -5}};
  for (const auto& [text, expected] : wide) EXPECT_EQ(text::parseInteger64(text), expected) << text;
}

TEST(NumberText, ReadsOnlyWhatMeansOneNumber) {
  using enum text::NumberRest;
  // A separator other than the expected point is refused when it may be grouping: "1,200" with a
  // point expected could mean 1.2 or 1200. "12,5" and "0,125" cannot be grouped numbers, so they
  // are read.
  const std::tuple<const char*, char, std::optional<double>> decimals[] = {{" -1200.25 ", ',', -1200.25},
                                                                           {"12,5", '.', 12.5},
                                                                           {"1,200", ',', 1.2},
                                                                           {"0,125", '.', 0.125},
                                                                           {"1,200", '.', {}},
                                                                           {"1.234,56", ',', {}},
                                                                           {"1,234.56", '.', {}},
                                                                           {"12 345", ',', {}},
                                                                           {"12\u202F345,6", ',', {}},
                                                                           {"1'200", '.', {}},
                                                                           {"1,500,000", ',', {}},
                                                                           {"Miller & Sons", '.', {}}};
  for (const auto& [typed, point, number] : decimals) {
    EXPECT_EQ(text::readDecimal(typed, kUnit, point), number) << typed;
  }
  const std::tuple<const char*, char, std::optional<double>> typed[] = {
      {"1.250", ',', {}}, {"1,250", ',', 1.25}, {"12.5", ',', 12.5}, {"1.250", '.', 1.25}, {"1,250", '.', {}}};
  for (const auto& [text, point, number] : typed) EXPECT_EQ(text::readTypedDecimal(text, kUnit, point), number) << text;
  EXPECT_EQ(text::readDecimal("5p06", kUnit), 5);
  EXPECT_EQ(text::readDecimal("5 cm", kNothing), std::nullopt);
  // An "e" counts as an exponent only when digits follow, so "5 em" is 5. "12e-1" is no whole
  // number and "1e19" exceeds int64_t, so both give nothing.
  const std::pair<const char*, std::optional<int64_t>> integers[] = {
      {"2e5", 200000}, {"-1.5E+06 cells", -1500000}, {"5 em", 5}, {"12e-1", {}}, {"1e19", {}}};
  for (const auto& [typed, number] : integers) EXPECT_EQ(text::readInteger(typed, kUnit), number) << typed;
  for (const double number : {52.520008, -1e-7, 1.0 / 3, 1e21}) {
    EXPECT_EQ(text::readDecimal(text::exactDecimal(number)), number);
    EXPECT_EQ(text::parseDecimal(text::exactDecimal(number)), number);
  }
}

TEST(NumberText, StoredFormOfNegativeInt64) {
  CXString text;
  uiuInt64ToString(-5, &text);
  // The digits are the 64 bits read as unsigned, 2^64 - 5, behind a minus sign. They carry the
  // value alone, which is why the sign of "-1,234" has no effect below.
  EXPECT_EQ(text, u"-18446744073709551611");
  EXPECT_EQ(uiuStringToInt64(text), -5);
  EXPECT_EQ(uiuStringToInt64("-1,234"), 1234);
}

TEST(UrlEscape, EscapesAndNeverCutsAnEscape) {
  EXPECT_EQ(EscapeSpecialChars("a b-1."), "a%20b-1%2E");
  // The second argument lists what to escape, so the point stays here. Both UTF-8 bytes of é are
  // escaped without being listed.
  EXPECT_EQ(EscapeSpecialChars("a.b/é", "/ :?&="), "a.b%2F%C3%A9");
  char buffer[4];
  // "ab" and the terminator leave one byte, too little for "%20", so the output ends before the
  // escape.
  EscapeSpecialChars("ab c", buffer, sizeof buffer, nullptr);
  EXPECT_STREQ(buffer, "ab");
}

}  // namespace
