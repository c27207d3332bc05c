/*
 * Checks the prefixed strings at their edges: text that outgrows its buffer, positions out of
 * range, sources that are their own destination, and line breaks that fit or don't. Several tests
 * carry one buffer through a chain of calls, so the order of the calls matters.
 */
#include <gtest/gtest.h>

#include "base/error/error.h"
#include "base/text/cxstring.h"
#include "base/text/handle_text.h"
#include "base/text/narrow_text.h"
#include "base/text/pascal_string.h"

namespace {

uisString255 iso(std::u16string_view text) {
  uisString255 result{};
  return *uisAssign(text, &result);
}

TEST(IsoString, EditsStayInsideTheBuffer) {
  const uisString255 insertion = iso(u"XY");
  uisString255 text = iso(u"abc");
  // Four units of room: "aXYbc" loses its c, and the unit behind must still be the zero from iso.
  uisInsert(&insertion, &text, 1, uisByteSize(4));
  EXPECT_EQ(uisView(&text), u"aXYb");
  EXPECT_EQ(text.chars[4], 0);
  EXPECT_EQ(uisView(uisAppend(&text, &text, sizeof text)), u"aXYbaXYb");
  // XY stands at 1 and 5, and the one at 5 does not start before 5.
  EXPECT_EQ(uisPosRev(&insertion, 5, &text), 1);
  uisDelete(&text, 5, 100);
  uisDelete(&text, 0, -1);
  EXPECT_EQ(uisView(uisCopyPart(&text, 2, 100, &text, sizeof text)), u"Yba");
  uisSwapString(&text, false);
  EXPECT_EQ(text.length, 0x03000000);
  // The count is in foreign order by now, hence true.
  uisSwapString(&text, true);
  EXPECT_EQ(uisView(&text), u"Yba");
}

TEST(IsoString, SplitsWords) {
  const uisString255 text = iso(u"foo-bar baz");
  std::vector<std::u16string> words;
  uisString255 word{};
  for (int32_t position = 0; uisGetNextWord(&text, &position, &word, sizeof word);) words.emplace_back(uisView(&word));
  EXPECT_EQ(words, (std::vector<std::u16string>{u"foo", u"-", u"bar", u" ", u"baz"}));
}

TEST(IsoString, LivesInHandles) {
  const OwnedHandle handle = OwnedHandle::create();
  const uisString255 part = iso(u"é\r");
  ASSERT_TRUE(oiuCStrToIsoHdl("ab", handle));
  ASSERT_TRUE(uisInsertPtrIntoHdl(&part, handle, 1));
  // The text is "aé\rb", four units, so index 5 lies past its end.
  EXPECT_FALSE(uisInsertPtrIntoHdl(&part, handle, 5));
  EXPECT_TRUE(isPendingError(Error::kBadArgument));
  uisDeleteFromHdl(handle, 0, 1);
  // Four bytes of count and three units, now that the a is gone.
  EXPECT_EQ(handle.size(), 10);

  const OwnedHandle bytes = OwnedHandle::create();
  ASSERT_TRUE(oiuIsoHdlToHdl(handle, bytes));
  unsigned char pascal[kPascalCapacity];
  EXPECT_EQ(upsView(upsHandle2PStr(bytes, pascal, sizeof pascal)), "é\r\nb");
}

TEST(IsoString, TellsWhenLineFeedsDidNotFit) {
  const uisString255 text = iso(u"a\rb");
  char buffer[5];
  EXPECT_FALSE(oiuIStrToCStr(&text, 4, buffer));
  EXPECT_STREQ(buffer, "a\rb");
  // Expanded, the text takes four bytes and the terminator a fifth.
  EXPECT_TRUE(oiuIStrToCStr(&text, 5, buffer));
  EXPECT_STREQ(buffer, "a\r\nb");
}

TEST(PascalString, Edits) {
  unsigned char text[kPascalCapacity];
  unsigned char dots[4];
  upsAssign("ABCDEFGHIJKLMNOPQRSTUVWXYZ", text);
  EXPECT_EQ(upsView(upsShortenString(text, 20, upsAssign("...", dots, sizeof dots))), "ABCDEFM...QRSTUVWXYZ");
  EXPECT_EQ(upsPos(dots, text), 8);
  EXPECT_EQ(upsView(upsCopy(text, text, 6)), "ABCDE");
  EXPECT_EQ(ups2Type(text), 0x41424344u);
  EXPECT_EQ(upsView(upsDelete(text, 0, 1)), "BCDE");
  EXPECT_EQ(upsView(upsDelete(text, 99, 5)), "BCD");
  // "B...CD" would need seven bytes with its length, so six cut the D.
  EXPECT_EQ(upsView(upsInsert(dots, text, 2, 6)), "B...C");
  EXPECT_EQ(upsPosUpper(upsChar2PStr('c'), text), 5);
  // No decimal separator is left in the result, so the user's locale doesn't matter here.
  EXPECT_EQ(upsView(upsFixed2PStr(100 << 16, 2, text)), "100");
}

}  // namespace
