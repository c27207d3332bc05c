/*
 * Builds small profiles in memory and checks which description is read from each text layout,
 * which ones give none, and that the creation time is plausible.
 */
#include "plugins/sdk/metadata/icc_profile.h"

#include "base/bytes/byte_writer.h"

namespace {

// The header takes 128 bytes, the number of tags 4, and the only table entry 12.
constexpr uint32_t kTagStart = 144;

/// With this description, whose length is not stated rightly.
std::vector<uint8_t> profile(const ByteWriter& description, uint8_t version = 2) {
  ByteWriter bytes(ByteOrder::kBig);
  // The version lands at byte 8, the date at 24, the signature at 36, and the header ends at 128.
  bytes.zeros(8).u8(version).zeros(15).u16(2020).u16(1).u16(2).zeros(6).text("acsp").zeros(88);
  return bytes.u32(1).text("desc").u32(kTagStart).u32(4).bytes(description.view()).take();
}

ByteWriter plain(std::string_view text, std::u16string_view unicode, uint32_t extraLength = 0) {
  ByteWriter tag(ByteOrder::kBig);
  tag.text("desc").u32(0).u32(static_cast<uint32_t>(text.size()) + extraLength).text(text).u32(0);
  tag.u32(static_cast<uint32_t>(unicode.size()));
  for (const char16_t unit : unicode) tag.u16(unit);
  return tag;
}

TEST(ICCProfile, TellsItsDescriptionInEachForm) {
  ByteWriter localized(ByteOrder::kBig);
  // The text starts 28 bytes into the tag, and its length of 4 bytes is two letters.
  localized.text("mluc").u32(0).u32(2).u32(12).text("enUS").u32(4).u32(28).u16(u'R').u16(u'G');
  const std::pair<std::vector<uint8_t>, CXString> cases[] = {
      {profile(plain("sRGB", u"")), u"sRGB"},
      {profile(plain("", u"\xFEFFsRGB")), u"sRGB"},
      {profile(plain("\xEF\xBB\xBF\xC3\xA4", u"")), u"ä"},
      {profile(localized, 4), u"RG"},
      {profile(plain("a", u"", 0xFFFFFFFF)), u""},
      {profile(plain("sRGB", u""), 1), u""},
  };
  for (const auto& [bytes, name] : cases) EXPECT_EQ(CICCProfile(bytes).GetDescription(), name);
  EXPECT_FALSE(CICCProfile({}).isOpen());
  // The bound lies more than a day before 2 January 2020, so it holds in each time zone.
  EXPECT_GT(CICCProfile(cases[0].first).GetCreationTime(), 1577800000);
}

}  // namespace
