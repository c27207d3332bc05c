#include "plugins/filters/pdf/text/encodings.h"
#include "plugins/filters/pdf/text/japan1.h"
#include "plugins/filters/pdf/text/text_collector.h"
#include "plugins/filters/pdf/text/unicode_map.h"

namespace {

std::optional<std::u16string> mapped(const std::string& sections, std::string_view codes, bool areTwoBytes = true,
                                     const std::string& space = "<0000> <FFFF>") {
  const std::string program = "/CMapName /X def begincodespacerange " + space + " endcodespacerange " + sections;
  const auto map = CCMapCustom::ParseToUnicodeCMap(bytesOf(program));
  return map ? std::optional(map->map(codes, areTwoBytes)) : std::nullopt;
}

TEST(PdfText, MapsTheCodesOfAFont) {
  const std::string ranges = "2 beginbfrange <0020><0022><0041> <0001> <0002> [<0061> <00660066>] endbfrange";
  EXPECT_EQ(mapped(ranges, std::string_view("\0\x20\0\x22\0\1\0\2\0\3", 10)), u"ACaff.");
  EXPECT_EQ(mapped(ranges, "\x20\x21", false), u"AB");
  EXPECT_EQ(mapped("1 beginbfchar <80> <0041> endbfchar", "", false, "<00> <7F>"), std::nullopt);
  EXPECT_EQ(mapped("", "", false, "<00> <00>"), std::nullopt);
  const std::string later = "beginbfrange <0001><FFFF><0041> endbfrange beginbfchar <0003> <0078> endbfchar";
  EXPECT_EQ(mapped(later, std::string_view("\0\0\0\2\0\3\0\4", 8)), u".BxD") << "the later text counts";
}

TEST(PdfText, KnowsJapaneseCharactersByNumber) {
  const std::pair<uint16_t, std::u16string_view> cases[] = {
      {0, u"\uFFFD"}, {1, u" "}, {34, u"A"}, {61, u"¥"}, {633, u"\u3000"}, {842, u"ぁ"}, {1125, u"亜"}, {15444, u""}};
  for (const auto& [cid, text] : cases) EXPECT_EQ(japan1Text(cid), text) << cid;
}

TEST(PdfText, DecodesDescriptionsInBothForms) {
  using pdf_text::decodeTextString;
  EXPECT_EQ(decodeTextString(std::string_view("\xFE\xFF\0H\0i", 6)), u"Hi");
  EXPECT_EQ(decodeTextString(std::string_view("\xFE\xFF\0\x1B\0d\0e\0\x1B\0H\0i", 14)), u"Hi");
  EXPECT_EQ(decodeTextString("a\x92\x84\xE4"), u"a(TM)-ä");
  EXPECT_EQ(pdf_text::glyphText("Euro"), u"€");
  EXPECT_EQ(pdf_text::glyphText("ydieresis"), u"ÿ");
  EXPECT_EQ(pdf_text::glyphText("Zcaron"), u"Ž");
}

TEST(PdfText, PutsLargeLettersFirstAndKeepsToTheLimit) {
  TextCollector grouped(true, 100);
  grouped.add(10, u"small");
  grouped.add(24, u"Large");
  grouped.add(10, u"er");
  EXPECT_EQ(grouped.result(), u"Large\rsmaller\r");

  TextCollector limited(false, 4);
  for (int i = 0; i < 5; ++i) limited.add(10, u"abä");
  EXPECT_TRUE(limited.isFull());
  EXPECT_EQ(limited.result(), u"abä");
}

}  // namespace
