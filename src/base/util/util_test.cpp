#include <gtest/gtest.h>

#include "base/util/ampersand.h"
#include "base/util/numbers.h"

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

}  // namespace
