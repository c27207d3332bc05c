/*
 * Checks the ampersand, clamping and rectangle helpers on small edge cases with the expected
 * results written out.
 */
#include <gtest/gtest.h>

#include "base/util/ampersand.h"
#include "base/util/numbers.h"
#include "base/util/rectangles.h"

namespace {

TEST(Ampersand, OnlyTheFirstSingleOneIsRemoved) {
  const std::pair<std::u16string, std::u16string> cases[] = {
      {u"A&&B&C&D", u"A&&BC&D"}, {u"A&", u"A&"}, {u"&&&A", u"&&A"}, {u"&&", u"&&"}, {u"", u""}};
  for (auto [text, expected] : cases) {
    uRemoveFirstAmpersandPrefix(text.data());
    EXPECT_EQ(text.c_str(), expected);
  }
}

TEST(Numbers, LimitTellsWhetherItClamped) {
  int32_t value = 5;
  EXPECT_FALSE(limit32(&value, 0, 3));
  EXPECT_EQ(value, 3);
  EXPECT_TRUE(limit32(&value, 0, 3));
}

TEST(Rectangles, MapInPlaceWithRoundingAndFromAnEmptyFrame) {
  struct Box {
    int32_t left, top, right, bottom;
    bool operator==(const Box&) const = default;
  };
  // The left edge gives 100 + (1 * 10 + 1) / 3 = 103 and the right one 100 + (2 * 10 + 1) / 3 =
  // 107. The source frame has no height, so both y values become 7.
  Box box{11, 5, 12, 5};
  mapRect(&box, box, Box{10, 5, 13, 5}, Box{100, 7, 110, 50});
  EXPECT_EQ(box, (Box{103, 7, 107, 7}));
}

}  // namespace
