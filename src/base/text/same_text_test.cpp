#include "base/text/same_text.h"

#include <gtest/gtest.h>

TEST(SameText, MayBeBrokenCutOrGarbledButNotCorrected) {
  using text::isSameText;
  EXPECT_TRUE(isSameText(u"Anna\rTim", u"Anna; Tim"));
  EXPECT_TRUE(isSameText(u"Am Alten Markt in der Hansestadt Kiel", u"Am Alten Markt in der Hansestadt"));
  EXPECT_FALSE(isSameText(u"Am Alten Markt in der Hansestadt Kiel", u"Am Alten Markt in der Hansestadt", true));
  EXPECT_FALSE(isSameText(u"Boats in the harbour of Kiel, 2024", u"Boats in the harbour of Kiel"));
  // UTF-8 that was taken for Latin-1, and letters that this doesn't have.
  EXPECT_TRUE(isSameText(u"Möwe in Łódź", u"MÃ¶we in Å\u0081Ã³dÅº"));
  EXPECT_TRUE(isSameText(u"Möwe in Łódź", u"Möwe in ?ód?"));
  EXPECT_TRUE(isSameText(u"Порт", u"????"));
  EXPECT_TRUE(isSameText(u"Möwe 😀", u"Möwe ?"));
  EXPECT_TRUE(isSameText(u"Möwe 😀", u"Möwe ??"));
  EXPECT_TRUE(isSameText(u"Порт", u"РџРѕСЂС‚"));
  // Encodings of Russia, Poland and old Macintosh programs.
  EXPECT_TRUE(isSameText(u"Порт", u"Ïîðò"));
  EXPECT_TRUE(isSameText(u"Łódź", u"£ódŸ"));
  EXPECT_TRUE(isSameText(u"Möwe in Łódź", u"Mšwe in ?—d?"));
  // Other words, of as many letters as the first one has bytes.
  for (const auto& [text, other] :
       {std::pair(u"Порт", u"Море"), {u"Море", u"Каникулы"}, {u"Юг", u"Мама"}, {u"海", u"水族館"}}) {
    EXPECT_FALSE(isSameText(text, other));
  }
  EXPECT_FALSE(isSameText(u"Mowe", u"Möwe"));
  EXPECT_FALSE(isSameText(u"Müwe", u"Möwe"));
  EXPECT_FALSE(isSameText(u"Boats", u"Boats?"));
}
