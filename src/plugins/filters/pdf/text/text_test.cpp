/*
 * Checks the PDF text helpers with small literal inputs, from code maps, glyph names and font
 * encodings to radicals and the placing of texts. Several tests run a table of inputs and expected
 * texts through one loop. The collector tests build their input with placed, where letters of size
 * 10 turn a distance of 2 into 0.2 letter sizes.
 */
#include "plugins/filters/pdf/text/character_collections.h"
#include "plugins/filters/pdf/text/character_map.h"
#include "plugins/filters/pdf/text/encodings.h"
#include "plugins/filters/pdf/text/font_program.h"
#include "plugins/filters/pdf/text/glyph_names.h"
#include "plugins/filters/pdf/text/radicals.h"
#include "plugins/filters/pdf/text/text_collector.h"

namespace {

CCMapCustom mapOf(std::string_view program) { return CCMapCustom::ParseCMap(bytesOf(program)); }

// The array gives each code its own text, so 2 becomes two letters. An empty text and one of three
// bytes both yield nothing. Code 0x102 lies 2 behind the start of a range that begins at 7, hence
// 9.
TEST(PdfText, MapsTheCodesOfAFont) {
  const CCMapCustom map = mapOf(
      "2 beginbfrange <0020><0022><0041> <0001><0002>[<0061><00660066>] endbfrange "
      "4 beginbfchar <0530><> <094F><660074> <0041><0078> <80><42> endbfchar "
      "1 begincidrange <0100><01FF> 7 endcidrange");
  const std::pair<uint32_t, std::u16string_view> cases[] = {{0x20, u"A"}, {0x22, u"C"},   {1, u"a"},    {2, u"ff"},
                                                            {3, u""},     {0x530, u""},   {0x94F, u""}, {0x41, u"x"},
                                                            {0x80, u"B"}, {0x102, u"\x9"}};
  for (const auto& [code, text] : cases) EXPECT_EQ(map.find(code), text) << code;
  const CCMapCustom later = mapOf("beginbfrange <0001><FFFF><0041> endbfrange beginbfchar <0003><0078> endbfchar");
  // Code 3 is overridden, but the range goes on counting behind it: 4 is 3 past the start, and
  // 0x41 + 3 is D.
  EXPECT_EQ(later.find(2) + later.find(3) + later.find(4), u"BxD") << "the later text counts";
}

TEST(PdfText, KnowsHowLongCodesAre) {
  const CCMapCustom map = mapOf("2 begincodespacerange <00><80> <8140><9FFC> endcodespacerange");
  EXPECT_EQ(map.codeLength("A\x81"), 1u);
  EXPECT_EQ(map.codeLength("\x81\x40"), 2u);
  EXPECT_EQ(map.codeLength("\x81"), 1u) << "cut off";
  EXPECT_EQ(mapOf("").codeLength("A"), 0u);
}

// A suffix behind a dot is ignored, and parts joined by underscores are read one by one. After uni
// come groups of four digits, so three digits give nothing, and 110000 lies beyond Unicode's last
// code point, 10FFFF.
TEST(PdfText, KnowsGlyphsByName) {
  const std::pair<std::string_view, std::u16string_view> cases[] = {
      {"Euro", u"€"},         {"ydieresis", u"ÿ"}, {"Zcaron", u"Ž"},  {"ccaron", u"č"},  {"omega", u"ω"},
      {"afii10023", u"Ё"},    {"afii10097", u"я"}, {"f_f_i", u"ffi"}, {"A.small", u"A"}, {"uni0159", u"ř"},
      {"uni00660069", u"fi"}, {"u1F600", u"😀"},    {"u110000", u""},  {"uni015", u""},   {".notdef", u""},
      {"longs", u"ſ"},        {"g17", u""}};
  for (const auto& [name, text] : cases) EXPECT_EQ(pdf_text::glyphText(name), text) << name;
}

// The list ends at def, so the B behind it is not taken, and the loop that fills in .notdef leaves
// no entries.
TEST(PdfText, ReadsTheEncodingsOfFontPrograms) {
  const GlyphNames listed = readProgramEncoding(bytesOf(
      "%!\n/Encoding 256 array\n0 1 255 {1 index exch /.notdef put} for\ndup 12 /fi put\ndup 65 /A put\nreadonly def\n"
      "dup 66 /B put"));
  EXPECT_EQ(listed, (GlyphNames{{12, "fi"}, {65, "A"}}));
  EXPECT_EQ(readProgramEncoding(bytesOf("/Encoding StandardEncoding def")).at(0xAE), "fi");
  EXPECT_TRUE(readProgramEncoding({}).empty());

  using namespace std::string_view_literals;
  const std::string_view compact =
      "\1\0\4\1"                                 // The tables begin behind 4 bytes.
      "\0\1\1\1\2A"                              // The font's name.
      "\0\1\1\1\x9\x1C\0\x22\x0F\x1C\0\x27\x10"  // Where the names and the codes of the glyphs lie.
      "\0\1\1\1\7"
      "ccaron"              // A name of its own.
      "\0\x01\x87\x01\x0A"  // That one, and "ff".
      "\0\2\x10\x11"sv;
  EXPECT_EQ(readCompactEncoding(bytesOf(compact)), (GlyphNames{{0x10, "ccaron"}, {0x11, "ff"}}));
  // Each shorter prefix is read as well. No result is compared; the reader only has to come back
  // from each.
  for (size_t length = 0; length < compact.size(); ++length) readCompactEncoding(bytesOf(compact.substr(0, length)));
}

TEST(PdfText, KnowsCharactersByNumber) {
  const std::pair<uint16_t, std::u16string_view> cases[] = {
      {0, u"\uFFFD"}, {1, u" "}, {34, u"A"}, {61, u"¥"}, {633, u"\u3000"}, {842, u"ぁ"}, {1125, u"亜"}, {15444, u""}};
  for (const auto& [cid, text] : cases) EXPECT_EQ(japan1Text(cid), text) << cid;
  for (const auto& [cid, text] : {std::pair(34, u"A"), {940, u"啊"}, {4559, u"中"}, {30284, u""}}) {
    EXPECT_EQ(gb1Text(static_cast<uint16_t>(cid)), text) << cid;
  }
}

TEST(PdfText, DecodesDescriptionsInEveryForm) {
  using pdf_text::decodeTextString;
  EXPECT_EQ(decodeTextString(std::string_view("\xFE\xFF\0H\0i", 6)), u"Hi");
  EXPECT_EQ(decodeTextString(std::string_view("\xFF\xFEH\0i\0", 6)), u"Hi");
  EXPECT_EQ(decodeTextString("\xFE\xFF"), u"");
  // What stands between the two escape characters, here de, is dropped from the text.
  EXPECT_EQ(decodeTextString(std::string_view("\xFE\xFF\0\x1B\0d\0e\0\x1B\0H\0i", 14)), u"Hi");
  EXPECT_EQ(decodeTextString("\xEF\xBB\xBFč"), u"č");
  EXPECT_EQ(decodeTextString("a\x92\x84\xE4"), u"a(TM)-ä");
}

/// Letters of that size, which begin and end there.
PlacedText placed(std::u16string_view text, double size, PagePoint start, double width) {
  return {text, {size, 0, 0, size, start.x, start.y}, {start.x + width, start.y}};
}

TEST(PdfText, PutsLargeLettersFirstAndKeepsToTheLimit) {
  TextCollector grouped(true, 100);
  grouped.add(placed(u"small", 10, {0, 0}, 30));
  grouped.add(placed(u"Large", 24, {0, 50}, 60));
  // Begins where the first text ends. The large one came in between but lies on another line, so
  // this one goes back to the group of size 10.
  grouped.add(placed(u"er", 10, {30, 0}, 10));
  EXPECT_EQ(grouped.result(), u"Large\rsmaller\r");

  TextCollector limited(false, 4);
  // The first text fills the 4 bytes exactly, which is not full yet; the second makes 8. The
  // result is cut back to 4.
  for (int i = 0; i < 5; ++i) limited.add(placed(u"abä", 10, {0, 0}, 0));
  EXPECT_TRUE(limited.isFull());
  EXPECT_EQ(limited.result(), u"abä");
}

TEST(PdfText, PartsWordsAndLinesByTheirPlaces) {
  // Steps from the end at 20, in letter sizes: 0.09 along and 0.3 across stay in the word, 0.2
  // along parts words, 1.2 across starts a line, and 2 backwards parts words again.
  const std::tuple<PagePoint, std::u16string_view, std::u16string_view> cases[] = {
      {{20, 0}, u"b", u"ab"},   {{20.9, 3}, u"b", u"ab"},   {{22, 0}, u"b", u"a b"},
      {{22, 0}, u" b", u"a b"}, {{20, -12}, u"b", u"a\rb"}, {{0, 0}, u"b", u"a b"}};
  for (const auto& [start, text, expected] : cases) {
    TextCollector collector(false, 100);
    collector.add(placed(u"a", 10, {10, 0}, 10));
    collector.add(placed(text, 10, start, 10));
    EXPECT_EQ(collector.result(), expected) << start.x << ' ' << start.y;
  }
  TextCollector accents(false, 100);
  accents.add(placed(u"f", 10, {0, 0}, 3));
  // The accent begins 0.15 behind f and first gets a space. The next text begins 0.45 before the
  // accent's end, so accent and space go away and ü directly follows f.
  accents.add(placed(u"¨", 10, {4.5, 0}, 3));
  accents.add(placed(u"ur", 10, {3, 0}, 9));
  EXPECT_EQ(accents.result(), u"für") << "the accent comes first, and lies above the letter";
  TextCollector pages(false, 100);
  pages.add(placed(u"a", 10, {0, 0}, 10));
  pages.breakLine();
  pages.add(placed(u"b", 10, {10, 0}, 10));
  EXPECT_EQ(pages.result(), u"a\rb");
}

TEST(PdfText, KeepsRaisedAndLoweredLettersInTheirWord) {
  TextCollector grouped(true, 100);
  grouped.add(placed(u"CO", 10, {0, 0}, 15));
  // Gaps are divided by 10, the larger size: the digit is shifted by 0.2 and touches the word, so
  // it joins the group of size 10. The last text lies 0.4 away and gets a group of its own.
  grouped.add(placed(u"2", 6, {15, -2}, 3));
  grouped.add(placed(u"rises", 10, {21, 0}, 20));
  grouped.add(placed(u"note", 6, {45, 0}, 9));
  EXPECT_EQ(grouped.result(), u"CO2 rises\rnote\r");
}

TEST(PdfText, NamesTheCharacterThatASignStandsFor) {
  const std::pair<std::u16string, std::u16string_view> cases[] = {
      {u"\u2F50", u"比"}, {u"\u2ED3", u"长"}, {u"\u2E87", u"\U00020628"},
      {u"\u2FD5", u"龠"}, {u"比", u"比"},     {u"", u""}};
  for (auto [text, character] : cases) {
    pdf_text::replaceRadical(text);
    EXPECT_EQ(text, character);
  }
}

// In the second and third cases the parts come from right to left, and the gaps decide about
// spaces anew once they are sorted. In the fourth the zero fills 10 to 20, where a space would
// appear otherwise. Latin letters outnumber Hebrew ones in the sixth, so that line runs from left
// to right.
TEST(PdfText, PutsHebrewAndArabicIntoTheOrderOfReading) {
  struct Case {
    std::vector<std::pair<double, std::u16string_view>> parts;  ///< Where each is drawn, and what is seen there.
    std::u16string_view read;
  };
  for (const Case& each :
       {Case{{{0, u"םלוע םולש"}}, u"שלום עולם"}, Case{{{50, u"םולש"}, {0, u"םלוע"}}, u"שלום עולם"},
        Case{{{30, u"ש"}, {20, u"ל"}, {10, u"ו"}, {0, u"ם"}}, u"שלום"},
        Case{{{0, u"ם"}, {10, {u"\0", 1}}, {20, {u"ולש\0", 4}}}, u"שלום"},
        Case{{{0, u"םימי Writer 30 תנכות"}}, u"תוכנת Writer 30 ימים"},
        Case{{{0, u"see םולש now and then"}}, u"see שלום now and then"}, Case{{{0, u"ﺎﺒﺣﺮﻣ"}}, u"مرحبا"}}) {
    TextCollector collector(false, 100);
    collector.add(placed(u"a", 10, {0, 20}, 10));
    for (const auto& [x, text] : each.parts) collector.add(placed(text, 10, {x, 0}, 10.0 * double(text.size())));
    collector.add(placed(u"b", 10, {0, -20}, 10));
    EXPECT_EQ(std::u16string(collector.result()), u"a\r" + std::u16string(each.read) + u"\rb");
  }
  // The same letters as a drawn text would be turned round at the end of the line; the flag keeps
  // them out of its parts.
  TextCollector values(false, 100);
  PlacedText value = placed(u"שלום", 10, {0, 0}, 40);
  value.isInReadingOrder = true;
  values.add(value);
  EXPECT_EQ(values.result(), u"שלום") << "nobody has drawn it";
}

}  // namespace
