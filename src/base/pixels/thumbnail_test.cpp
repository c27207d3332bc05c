/*
 * Tests thumbnails by compressing small maps and decoding them again, and by decoding packs whose
 * description was written by hand. The first kind shows which depth and compression are chosen and
 * what survives a change; the second can contradict its own data, to show that the decoders refuse
 * it.
 */
#include "base/pixels/thumbnail.h"

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace thumbnail;
using Bytes = std::vector<uint8_t>;

Pack compressed(const PixelMap& map, bool highQuality = false) {
  Pack pack;
  // EXPECT rather than ASSERT, because ASSERT returns without a value and this function has to
  // return a pack.
  EXPECT_TRUE(uthCompressThumbnail(map, highQuality, *pack.out()));
  return pack;
}

// Builds the pack item by item, without the compressing code, so that the description can disagree
// with the data. The height is 2 throughout.
Pack stored(int32_t width, int32_t depth, int32_t compression, ByteSpan data) {
  Pack pack = Pack::record();
  pack.putLong(kWidth, width);
  pack.putLong(kHeight, 2);
  pack.putLong(kDepth, depth);
  pack.putLong(kColorKind, depth > 8 ? kColor : kGrey);
  pack.putLong(kCompression, compression);
  pack.putBytes(kData, data);
  return pack;
}

TEST(Thumbnail, StoresAsFewBitsAsThePictureNeeds) {
  // Black and white fit in 1 bit; 0x55 is 85, a third of 255, and needs 2. Levels 90 and 91 need
  // all 8 bits, and unequal channels keep 24.
  const std::tuple<Bytes, int32_t, Compression> cases[] = {
      {{0, 0, 0, 255, 255, 255}, 1, kLzw},
      {{0x55, 0x55, 0x55, 255, 255, 255}, 2, kLzw},
      {{90, 90, 90, 91, 91, 91}, 8, kJpeg},
      {{200, 90, 90, 200, 90, 90}, 24, kJpeg},
  };
  for (const auto& [bytes, depth, compression] : cases) {
    const Pack pack = compressed(makePixelMap(2, 1, 24, bytes), true);
    EXPECT_EQ(pack.view().getLong(kDepth), depth);
    EXPECT_EQ(pack.view().getLong(kCompression), compression);
    OwnedPixelMap map;
    ASSERT_TRUE(uthDecompressThumbnail(pack.get(), 0, 0, map));
    // Back to 24 bits, so that the result can be compared with the input bytes whatever depth was
    // stored.
    ASSERT_TRUE(upmSetPixelType(map, 24, true, false));
    EXPECT_LE(largestDifference(packedBytes(map), bytes), compression == kLzw ? 0 : 4);
  }
}

TEST(Thumbnail, IsReducedMeasuredAndTurned) {
  const Pack pack = compressed(makePixelMap(160, 120, 8, Bytes(160 * 120, 55)), true);
  OwnedPixelMap map;
  ASSERT_TRUE(uthDecompressThumbnail(pack.get(), 50, 50, map));
  // Halving still covers the wanted 50 by 50; a quarter would be 40 by 30, which is too small.
  EXPECT_EQ(std::pair(map.width, map.height), std::pair(80, 60));

  int32_t mean = 0;
  int32_t deviation = 0;
  uthMeasureThumbnail(pack.get(), mean, deviation);
  // Level 55 in a grey map measures as 255 - 55 = 200, give or take the loss from JPEG.
  EXPECT_NEAR(mean, 200, 1);
  EXPECT_EQ(pack.view().getLong(kMean), mean);

  ASSERT_TRUE(uthRotateThumbnail(pack.get(), -1));
  // The old height is now the width. The quality was carried over, while the mean is gone because
  // the picture was packed anew.
  EXPECT_EQ(pack.view().getLong(kWidth), 120);
  EXPECT_EQ(pack.view().getLong(kHighQuality), 1);
  EXPECT_FALSE(pack.view().has(kMean));
}

TEST(Thumbnail, DecodesOnlyDataThatFitItsDescription) {
  const std::string black = "-size 2x2 xc:black -type Grayscale -depth 8";
  const std::pair<Compression, Bytes> cases[] = {
      {kUncompressed, Bytes(4, 0)}, {kJpeg, makePicture(black, "jpg")}, {kPng, makePicture(black, "png")}};
  for (const auto& [compression, data] : cases) {
    OwnedPixelMap map;
    // Four wrong descriptions of a 2 by 2 grey picture: too wide, too deep, half the data and an
    // unknown compression. The uncompressed case, for one, has 4 bytes where a width of 3 needs 6.
    EXPECT_FALSE(uthDecompressThumbnail(stored(3, 8, compression, data).get(), 0, 0, map));
    EXPECT_FALSE(uthDecompressThumbnail(stored(2, 24, compression, data).get(), 0, 0, map));
    EXPECT_FALSE(uthDecompressThumbnail(stored(2, 8, compression, {data.data(), data.size() / 2}).get(), 0, 0, map));
    EXPECT_FALSE(uthDecompressThumbnail(stored(2, 8, 5, data).get(), 0, 0, map));
    ASSERT_TRUE(uthDecompressThumbnail(stored(2, 8, compression, data).get(), 0, 0, map));
    // Black is 255 in a grey map.
    EXPECT_EQ(packedBytes(map), Bytes(4, 255));
  }
  // Refused data may leave an error pending, which must not reach the next test.
  uerResetError_func();
}

}  // namespace
