/*
 * Checks the conversions in both directions, their handling of damaged input and short buffers,
 * and the case tables used for comparing. Expected bytes are spelled out, so a change in the
 * system's own mappings shows up here as well. The last test guards all case mappings at once with
 * a checksum.
 */
#include "base/text/encoding.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <numeric>

#include "base/text/case_folding.h"
#include "base/text/code_page.h"

namespace {

TEST(Encoding, TablesConvertBothWays) {
  // Each row must hold both ways, so it may contain only characters whose code is the first choice
  // for encoding. U+FFFD qualifies for kEncodingWindows1252 because 0x81 is its lowest unassigned
  // byte.
  const std::tuple<TextEncoding, std::string, std::u16string> cases[] = {
      {kEncodingUtf8, "\xE2\x82\xAC\xF0\x9F\x98\x80", u"€😀"},
      {kEncodingDos437, "\x81\xE1\xFF", u"üß\u00A0"},
      {kEncodingDos850, "\x9B", u"ø"},
      {kEncodingDos852, "\x88", u"ł"},
      {kEncodingWindows1252, "\x80\x81\xFF", u"€\uFFFDÿ"},
      {kEncodingWindows1250, "\x81\xB3", u"\u0081ł"},
      {kEncodingLatin1, "\x80\xE9", u"\u0080é"},
      {kEncodingLatin2, "\x80\xB3", u"\uFFFDł"},
      {kEncodingLatin9, "\xA4", u"€"},
      {kEncodingMacRoman, "\x8E\xBD\xDB\xF0", u"é\u2126¤\uF7FF"},
      {kEncodingMacCyrillic, "\x80\xA2\xB6\xFF", u"А¢∂¤"},
      {kEncodingMacCentralEuropean, "\xB8", u"ł"},
      {kEncodingMacJapanese, "\x5C\x80\xB1\xFF\x82\xA0\x8A\xBF\xEA\xA4", u"¥\\ｱ…あ漢熙"},
      {kEncodingCodePage, "\x80\n", u"€\n"},
  };
  for (const auto& [encoding, bytes, units] : cases) {
    EXPECT_EQ(text::decode(encoding, bytes), units) << encoding;
    EXPECT_EQ(text::encode(encoding, units), bytes) << encoding;
  }
}

TEST(Encoding, BadInputAndLineBreaks) {
  EXPECT_EQ(text::decode(kEncodingLatin1, "a\r\nb\n\n"), u"a\rb\r\r");
  EXPECT_EQ(text::decode(kEncodingUtf8, "\x80"), u"\u0080");
  // The space is lost as the failed trail of the first 0x82; the last 0x82 has no trail at all.
  EXPECT_EQ(text::decode(kEncodingShiftJis, "\x82 a\x82"), u"?a?");
  EXPECT_FALSE(text::decode(kEncodingUtf8, "a\xE2\x82"));
  EXPECT_FALSE(text::decode(4711, "a"));
  EXPECT_EQ(text::encode(kEncodingLatin1, u"€"), "?");
  // The emoji takes two UTF-16 units but becomes a single "?".
  EXPECT_EQ(text::toCodePage(1253, u"α😀b"), "\xE1?b");
  // A long text ending in half a character must keep its 5000 letters and get one U+FFFD.
  EXPECT_EQ(text::fromCodePage(932, std::string(5000, 'a') + "\x82"), std::u16string(5000, u'a') + u"\uFFFD");
}

TEST(Encoding, SmallBuffersCutTablesButFailUtf8) {
  char bytes[3];
  // Starts at -1 to prove that a failed call writes the 0 itself.
  int32_t count = -1;
  EXPECT_FALSE(umfuMapFromUnicode(u"éé", 2, kEncodingUtf8, bytes, 3, &count));
  EXPECT_EQ(count, 0);
  // The first あ takes two bytes; the second finds room for one and becomes "?".
  ASSERT_TRUE(umfuMapFromUnicode(u"あああ", 3, kEncodingShiftJis, bytes, 3, &count));
  EXPECT_EQ(std::string(bytes, count), "\x82\xA0?");
}

TEST(CaseFolding, TellingRows) {
  EXPECT_EQ(text::upper(u"aÿſǅǆɘςϐᾀⅰⓐａµıƀșßﬁ"), u"AŸSǄǄƎΣΒᾈⅠⒶＡµıƀșßﬁ");
  EXPECT_EQ(text::lower(u"SΒÉ"), u"sβé");
  EXPECT_EQ(text::stripUpper(u"aéÉåÅæøœđłŉǆάἀёﬁａßñ"), u"AEEÅÅÆØŒDL'DΑΑЕFAßN");
  // ß is not expanded to SS. It is compared as the single unit 0xDF, which comes after "S".
  EXPECT_EQ(text::compareUpper(u"ß", u"SS"), 1);
  EXPECT_EQ(text::compareStripUpper(u"Café", u"cafe"), 0);
}

// Catalogs on disk are sorted by these tables. A new checksum means that their indexes are wrong.
TEST(CaseFolding, TablesAreFrozen) {
  // Holds each 16-bit value once, surrogates included, so a change to a single mapping alters the
  // checksum.
  std::u16string all(0x10000, 0);
  std::iota(all.begin(), all.end(), char16_t{0});
  const std::u16string folded = text::upper(all) + text::lower(all) + text::stripUpper(all);
  // The length is doubled because the checksum runs over bytes, two for each unit.
  EXPECT_EQ(crc32_z(0, reinterpret_cast<const Bytef*>(folded.data()), 2 * folded.size()), 0x82E9E7DCu);
}

}  // namespace
