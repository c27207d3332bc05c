/*
 * Tests the memory pixmap on small pictures whose bytes can be worked out by hand. pixmapOf turns
 * a Block into a pixmap, and pixelsOf reads the whole result back as packed rows for comparison.
 * The cases cover refused arguments, scaling with depth conversion, pixels inside a byte, copying
 * in bands, and the way through thumbnail and JPEG and back.
 */
#include "components/pixmap/memory_pixmap.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "components/component_error.h"
#include "components/pixmap/pixmap_factory.h"
#include "interfaces/values/pack.h"
#include "tests/support/test_pictures.h"

namespace {

using Bytes = std::vector<uint8_t>;

struct Block {
  uint32_t depth;
  uint32_t width;
  uint32_t height;
  Bytes bytes;
};

// The tests leave `bytes` empty where they want a picture that starts out as zeros.
CInterfacePtr<CMemoryPixmap> pixmapOf(const Block& block) {
  return makeObject<CMemoryPixmap>(makePixelMap(block.width, block.height, block.depth, block.bytes));
}

Bytes pixelsOf(IPixmap* pixmap) {
  Block block{};
  EXPECT_EQ(pixmap->getDimensions(&block.depth, &block.width, &block.height), S_OK);
  block.bytes.resize(packedRowBytes(block.depth, block.width) * block.height);
  EXPECT_EQ(pixmap->getPixels(0, 0, block.width, block.height, block.bytes.size(), block.bytes.data()), S_OK);
  return block.bytes;
}

// Clears the error afterwards, so that the next check cannot pass on an old one.
void expectError(HRESULT result, ComponentError error) {
  EXPECT_EQ(result, E_FAIL);
  EXPECT_TRUE(isPendingError(error));
  uerResetError_func();
}

TEST(MemoryPixmap, ChecksItsArguments) {
  const auto pixmap = makeObject<CMemoryPixmap>();
  Bytes buffer(300);
  expectError(pixmap->rotate(1), ComponentError::kNoData);
  // As an int32_t this width is negative. The pixmap is still empty, so the failure is reported.
  expectError(pixmap->setFormat(24, 1U << 31, 1), ComponentError::kNoMemory);
  ASSERT_EQ(pixmap->setFormat(24, 10, 10), S_OK);
  expectError(pixmap->getPixels(0, 0, 11, 1, 300, buffer.data()), ComponentError::kOutOfRange);
  // Ten rows of 10 pixels with 3 bytes each need 300 bytes.
  expectError(pixmap->getPixels(0, 0, 10, 10, 299, buffer.data()), ComponentError::kOutOfRange);
  // 65536 * 65536 is 0 in 32 bits, so this catches a size computed too narrowly.
  expectError(pixmap->setPixels(24, 1 << 16, 1 << 16, 300, buffer.data(), 0, 0, 1, 1), ComponentError::kOutOfRange);
  // An empty area needs no buffer.
  EXPECT_EQ(pixmap->getPixels(4, 0, 4, 10, 0, nullptr), S_OK);
  EXPECT_EQ(pixmap->crop(10, 0, 1, 1), S_FALSE);
}

TEST(MemoryPixmap, ResamplesAndConverts) {
  // At depths 1 and 8 a higher value is darker, at 24 and 32 lighter. The first case averages 0,
  // 10, 20 and 30 to 15; the last averages 10 and 30 to 20, which is 235 as a colour.
  const std::pair<Block, Block> cases[] = {
      {{8, 4, 2, {0, 10, 100, 110, 20, 30, 120, 130}}, {8, 2, 1, {15, 115}}},
      {{24, 2, 1, {255, 255, 255, 0, 0, 0}}, {8, 2, 1, {0, 255}}},
      {{8, 2, 1, {127, 128}}, {1, 2, 1, {0b0100'0000}}},
      {{1, 4, 1, {0b1011'0000}}, {8, 2, 1, {127, 255}}},
      {{24, 2, 1, {10, 20, 30, 30, 40, 50}}, {32, 1, 1, {20, 30, 40, 0}}},
      {{8, 2, 2, {0, 200, 0, 200}}, {8, 3, 2, {11, 100, 200, 11, 100, 200}}},
      {{8, 2, 1, {10, 30}}, {24, 1, 2, {235, 235, 235, 235, 235, 235}}},
  };
  for (const auto& [from, to] : cases) {
    const auto resampled = pixmapOf(from);
    ASSERT_EQ(resampled->setFormat(to.depth, to.width, to.height), S_OK);
    EXPECT_EQ(pixelsOf(resampled), to.bytes);

    const auto drawn = pixmapOf({to.depth, to.width, to.height, {}});
    ASSERT_EQ(drawn->copyFromPixmap(pixmapOf(from), 0, 0, to.width, to.height), S_OK);
    EXPECT_EQ(pixelsOf(drawn), to.bytes);
  }
}

TEST(MemoryPixmap, AddressesBitsAtAnyOffset) {
  const auto pixmap = pixmapOf({1, 16, 1, {}});
  const uint8_t bits = 0b1011'0000;
  // The bits 1011 land in columns 6 to 9, two on each side of the byte border.
  ASSERT_EQ(pixmap->setPixels(1, 4, 1, 1, &bits, 6, 0, 10, 1), S_OK);
  EXPECT_EQ(pixelsOf(pixmap), (Bytes{0b0000'0010, 0b1100'0000}));
  uint8_t block = 0xFF;
  ASSERT_EQ(pixmap->getPixels(5, 0, 9, 1, 1, &block), S_OK);
  // Columns 5 to 8 read 0101, and the four bits behind them are cleared although the buffer held
  // ones.
  EXPECT_EQ(block, 0b0101'0000);
}

TEST(MemoryPixmap, CopiesALargeSourceBandByBand) {
  // 3,000,000 bytes exceed the band limit of 1 MiB, so the copy takes at least three bands.
  Block source{8, 2000, 1500, Bytes(2000 * 1500, 40)};
  std::fill(source.bytes.begin() + 2000 * 750, source.bytes.end(), 200);
  const auto pixmap = pixmapOf({8, 1, 32, {}});
  ASSERT_EQ(pixmap->copyFromPixmap(pixmapOf(source), 0, 1, 1, 31), S_OK);
  const Bytes column = pixelsOf(pixmap);
  // Rows 0 and 31 lie outside the target area and must stay untouched.
  EXPECT_EQ(std::ranges::count(column, 0), 2);
  EXPECT_EQ(column[1], 40);
  EXPECT_EQ(column[30], 200);
  // Rising values show that no band landed in the wrong place; the untouched last row is left out.
  EXPECT_TRUE(std::is_sorted(column.begin(), column.end() - 1));
}

TEST(MemoryPixmap, TravelsAsAThumbnailAndAsJpeg) {
  const Block greys{8, 2, 2, {0, 0x55, 0xAA, 0xFF}};
  CInterfacePtr<IPack> thumbnail;
  ASSERT_EQ(pixmapOf(greys)->getThumbnailPack(thumbnail.out()), S_OK);
  EXPECT_EQ(pixelsOf(newMemoryPixmapFromThumbnail(thumbnail, 0, 0)), greys.bytes);

  // The 9000 old bytes must be gone after writing.
  const auto stream = newMemoryStream(Bytes(9000, 1));
  ASSERT_EQ(pixmapOf(greys)->writeJPEG(1.7, stream), S_OK);
  EXPECT_LE(largestDifference(pixelsOf(newMemoryPixmapFromJPEG(*streams::readAll(stream), 0, 0)), greys.bytes), 8);

  CInterfacePtr<IPixmap> none;
  expectError(newMemoryPixmapFromThumbnail(newRecordPack(), 0, 0).handOut(none.out()),
              ComponentError::kCannotInitialize);
}

}  // namespace
