/*
 * Checks pixel-map formats, conversions, geometry, tones and filters against small pictures worked
 * out by hand. The tests build a map with makePixelMap, change it through the public functions and
 * compare packedBytes with the expected values. Stored grey values count from white, so 0 is white
 * and 255 black in the expectations.
 */
#include "base/error/error.h"
#include "base/pixels/pixel_transforms.h"
#include "tests/support/test_pictures.h"

namespace {

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;

TEST(PixelMap, PadsRowsAndRefusesImpossibleFormats) {
  PixelMap map;
  // A hundred 1-bit pixels fill 12.5 bytes, which round up to 13, 14 or 16.
  for (const auto& [alignment, rowBytes] :
       {std::pair{RowAlignment::kByte, 13}, {RowAlignment::kWord, 14}, {RowAlignment::kLong, 16}}) {
    ASSERT_TRUE(upmInitPixelMap(map, 100, 1, 1, alignment, false, false));
    EXPECT_EQ(map.rowBytes, rowBytes);
  }
  EXPECT_FALSE(upmInitPixelMap(map, 1, 1, 4, RowAlignment::kByte, true, false));
  EXPECT_FALSE(upmInitPixelMap(map, 1, 1, 24, RowAlignment::kByte, true, true));
  // Two negative sides could give a harmless-looking product, so the signs must be checked by
  // themselves.
  EXPECT_FALSE(upmInitPixelMap(map, -1, -1, 8, RowAlignment::kByte, false, false));
  // A row has 2^32 bits, which would wrap to 0 in 32-bit arithmetic.
  EXPECT_FALSE(upmInitPixelMap(map, 1 << 27, 16, 32, RowAlignment::kByte, true, false));
  // 2^31 bytes is just one more than the limit.
  EXPECT_FALSE(upmInitPixelMap(map, 1 << 16, 1 << 15, 8, RowAlignment::kByte, false, false));
}

TEST(PixelMap, RealignsAndKeepsItsPixelsWhenLocked) {
  const Bytes bytes{1, 2, 3, 4, 5, 6, 7, 8, 9};
  auto map = makePixelMap(3, 300, 8, bytes);
  const Bytes before = packedBytes(map);
  upmLockPixels(map);
  // Going from 8 to 24 bits needs a larger handle, which a locked map must refuse.
  EXPECT_FALSE(upmSetPixelType(map, 24, true, false));
  upmUnlockPixels(map);
  uerResetError_func();
  // Growing the rows from 3 to 4 bytes and shrinking them again exercises both directions of the
  // overlapping moves.
  for (const RowAlignment alignment : {RowAlignment::kLong, RowAlignment::kByte}) {
    ASSERT_TRUE(upmSetAlignment(map, alignment));
    EXPECT_EQ(packedBytes(map), before);
  }
}

TEST(PixelMap, ConvertsBetweenTypes) {
  struct Case {
    int32_t depth;
    Bytes from;
    int32_t toDepth;
    bool toColor;
    Bytes to;
  };
  // Pure green has luminance 4 * 255 / 7 = 145, stored as 255 - 145 = 110. Level 8 becomes 1 in
  // five bits, and 1 * 255 / 31 gives 8 again. 0xFC00 equals 0x7C00 but for the unused top bit,
  // which must not affect the colour. The 2-bit index 1 becomes 255 / 3 = 0x55.
  const Case cases[] = {
      {24, {255, 255, 255, 0, 255, 0}, 8, false, {0, 110}},
      {24, {255, 255, 255, 0, 0, 0}, 8, true, {0, 255}},
      {24, {255, 0, 0, 0, 8, 255}, 16, true, {0x7C, 0x00, 0x00, 0x3F}},
      {16, {0xFC, 0x00, 0x00, 0x3F}, 24, true, {255, 0, 0, 0, 8, 255}},
      {32, {1, 2, 3, 9, 4, 5, 6, 9}, 24, true, {1, 2, 3, 4, 5, 6}},
      {2, {0b0111'0000}, 8, false, {0x55, 0xFF}},
      {1, {0b1000'0000}, 24, true, {0, 0, 0, 255, 255, 255}},
  };
  for (const Case& c : cases) {
    auto map = makePixelMap(2, 1, c.depth, c.from);
    ASSERT_TRUE(upmSetPixelType(map, c.toDepth, c.toColor, false));
    EXPECT_EQ(packedBytes(map), c.to) << c.depth << " to " << c.toDepth;
  }
}

TEST(PixelMap, DithersMiddleGreyToACheckerboard) {
  auto map = makePixelMap(8, 2, 24, Bytes(48, 128));
  ASSERT_TRUE(upmSetPixelType(map, 1, false, true));
  // The bits alternate along each row, and the second row is the inverse of the first.
  EXPECT_THAT(packedBytes(map), ElementsAre(0x55, 0xAA));
}

TEST(PixelTransforms, TurnsClockwiseAtEveryDepth) {
  // The picture is black and white only, so it survives each depth exactly and one expected result
  // serves them all.
  for (const int32_t depth : {1, 2, 4, 8, 16, 24, 32}) {
    for (const auto& [turns, expected] : {std::pair{1, Bytes{0, 255, 0, 255, 255, 0}},
                                          {2, Bytes{255, 0, 0, 0, 255, 255}},
                                          {-1, Bytes{0, 255, 255, 0, 255, 0}}}) {
      auto map = makePixelMap(3, 2, 8, {255, 255, 0, 0, 0, 255});
      ASSERT_TRUE(upmSetPixelType(map, depth, depth > 8, false));
      ASSERT_TRUE(upmRotatePixelMap(map, turns));
      ASSERT_TRUE(upmSetPixelType(map, 8, false, true));
      EXPECT_EQ(map.width, turns == 2 ? 3 : 2);
      EXPECT_EQ(packedBytes(map), expected) << "depth " << depth << ", turns " << turns;
    }
  }
}

TEST(PixelTransforms, CropsWithinTheMap) {
  auto map = makePixelMap(3, 3, 8, {1, 2, 3, 4, 5, 6, 7, 8, 9});
  EXPECT_FALSE(upmCropPixelMap(map, 4, 0, 1, 1));
  // Left plus the huge width would wrap in 32 bits; the result must be clipped to the two columns
  // that remain.
  ASSERT_TRUE(upmCropPixelMap(map, 1, 0, UINT32_MAX, UINT32_MAX));
  EXPECT_EQ(map.rowBytes, 4);
  EXPECT_THAT(packedBytes(map), ElementsAre(2, 3, 5, 6, 8, 9));

  auto bits = makePixelMap(16, 1, 1, {0b0001'0110, 0b1010'0000});
  ASSERT_TRUE(upmCropPixelMap(bits, 3, 0, 8, 1));
  // The eight bits start at bit 3 and cross a byte boundary, so they cannot be copied as whole
  // bytes.
  EXPECT_THAT(packedBytes(bits), ElementsAre(0b1011'0101));
}

TEST(PixelTransforms, MeasuresAndStretches) {
  int32_t mean = 0;
  int32_t deviation = 0;
  ASSERT_TRUE(upmMeasurePixelMap(makePixelMap(8, 1, 1, {0xF0}), mean, deviation));
  // Four black and four white pixels have a mean of 127.5, cut to 127. The distances 127 and 128
  // then average 127.5, cut likewise.
  EXPECT_EQ(std::pair(mean, deviation), std::pair(127, 127));

  auto map = makePixelMap(3, 1, 24, {100, 100, 100, 150, 150, 150, 200, 200, 200});
  ASSERT_TRUE(upmOptimizePixelMap(map));
  // The middle value becomes (150 - 100) * 255 / 100 = 127.
  EXPECT_THAT(packedBytes(map), ElementsAre(0, 0, 0, 127, 127, 127, 255, 255, 255));

  auto plain = makePixelMap(1, 1, 24, {200, 200, 200});
  ASSERT_TRUE(upmOptimizePixelMap(plain));
  EXPECT_THAT(packedBytes(plain), ElementsAre(200, 200, 200));
}

TEST(PixelTransforms, Filters) {
  using enum PixelFilterKind;
  const Bytes spot{0, 0, 0, 0, 200, 0, 0, 0, 0};
  auto map = makePixelMap(3, 3, 8, spot);
  // The first two calls succeed without changing a pixel and the unknown kind fails, so the spot
  // must still be intact.
  EXPECT_TRUE(upmFilterPixelMap(map, {kSharpen, 1, 0}));
  EXPECT_TRUE(upmFilterPixelMap(map, {kDiscBlur, 1e12}));
  EXPECT_FALSE(upmFilterPixelMap(map, {PixelFilterKind{4}, 1}));
  EXPECT_EQ(packedBytes(map), spot);

  // The weights are 1, 0.5 and 0.086, of 3.343; reflection shows the spot twice to a side and four times to a corner.
  ASSERT_TRUE(upmFilterPixelMap(map, {kDiscBlur, 1}));
  // Centre and sides get 200 / 3.343 = 59.8, rounded to 60; corners get 200 * 4 * 0.086 / 3.343 =
  // 20.6, rounded to 21.
  EXPECT_THAT(packedBytes(map), ElementsAre(21, 60, 21, 60, 60, 60, 21, 60, 21));

  // The radius exceeds the height of one row, and an even colour must still come out unchanged.
  auto thin = makePixelMap(20, 1, 24, Bytes(60, 77));
  ASSERT_TRUE(upmFilterPixelMap(thin, {kGaussianBlur, 4}));
  EXPECT_EQ(packedBytes(thin), Bytes(60, 77));
}

}  // namespace
