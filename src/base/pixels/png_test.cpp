/*
 * Tests PNG reading on three levels: the pixmap against a second decoder, the guard around libpng
 * against chunks that state a huge length, and the header functions against shortened data. The
 * pictures are made on the fly by makePicture, so a case is a string of picture options rather
 * than a stored file. The cut positions count back from the end of the data and rely on the
 * closing IEND chunk being 12 bytes long: length, type and checksum, 4 bytes each.
 */
#include "base/error/error.h"
#include "base/pixels/png_pixmap.h"
#include "base/pixels/png_utilities.h"
#include "base/values/value_objects.h"
#include "platform/media/codecs/png_guard.h"
#include "tests/support/test_pictures.h"

namespace {

using Bytes = std::vector<uint8_t>;

// The fixed seed keeps the noise repeatable. The excluded chunks would carry a background colour
// and colour calibration, which two decoders may apply differently.
constexpr char kNoise[] = "-size 19x13 -seed 1 plasma: -define png:exclude-chunks=bKGD,gAMA,cHRM ";
constexpr char kHalfClear[] = "-alpha set -channel A -evaluate set 50% +channel ";

TEST(PngPixmap, MatchesAnotherDecoderInMemoryAndOnDisk) {
  const std::pair<std::string, uint32_t> cases[] = {
      {"-depth 8", 24},
      {"-depth 16", 24},
      {"-colors 12 -type Palette", 24},
      {"-depth 8 -interlace PNG", 24},
      {std::string(kHalfClear) + "-depth 8", 24},
      {std::string(kHalfClear) + "-depth 16 -interlace PNG", 24},
      {"-colorspace Gray -depth 2", 8},
      {std::string("-colorspace Gray -define png:color-type=4 -depth 8 ") + kHalfClear, 8},
  };
  for (const auto& [options, expectedDepth] : cases) {
    const Bytes png = makePicture(kNoise + options, "png");
    const std::string flatten = "-background white -alpha remove -depth 8";
    // Depth 8 pixmaps count 0 as white and 255 as black, so the grey reference is negated before
    // comparing.
    const Bytes expected =
        expectedDepth == 8 ? convertPicture(png, flatten + " -negate", "gray") : convertPicture(png, flatten, "rgb");
    // The picture takes at most 19 * 13 * 3 = 741 bytes: the first limit keeps it in memory, and 0
    // sends it to the temporary file.
    for (const uint64_t memoryLimit : {1 << 20, 0}) {
      const auto pixmap = makeObject<CPNGPixmap>(memoryLimit);
      ASSERT_TRUE(pixmap->LoadFromDataStream(newMemoryStream(png))) << options;
      Bytes pixels(19 * 13 * expectedDepth / 8);
      ASSERT_EQ(pixmap->getPixels(0, 0, 19, 13, pixels.size(), pixels.data()), S_OK) << options;
      // Two levels of slack absorb different rounding when alpha is blended or 16 bits become 8.
      EXPECT_LE(largestDifference(pixels, expected), 2) << options;
    }
  }
}

TEST(PngPixmap, ChecksBlocksAndForgivesOnlyTheLastChecksum) {
  const Bytes png = makePicture(quadrantArguments(4, 2), "png24");
  CInterfacePtr<IPixmap> pixmap;
  // Five bytes less cuts into the type of IEND, which is an error; four bytes less, as below,
  // loses just its checksum.
  EXPECT_FALSE(CPNGPixmap::CreateFromMemory({png.data(), png.size() - 5}, pixmap.out()));
  EXPECT_TRUE(isPendingError(Error::kBadImageData));
  uerResetError_func();

  ASSERT_TRUE(CPNGPixmap::CreateFromMemory({png.data(), png.size() - 4}, pixmap.out()));
  Bytes block(6);
  // The right and bottom edges are exclusive: columns 1 and 2 of the top row straddle the red and
  // green quadrants.
  ASSERT_EQ(pixmap->getPixels(1, 0, 3, 1, 6, block.data()), S_OK);
  EXPECT_EQ(block, (Bytes{255, 0, 0, 0, 255, 0}));
  // Two pixels need 6 bytes, so 5 are refused; the next call fails because column 4 lies outside a
  // picture 4 wide.
  EXPECT_EQ(pixmap->getPixels(1, 0, 3, 1, 5, block.data()), E_FAIL);
  EXPECT_EQ(pixmap->getPixels(3, 0, 5, 1, 6, block.data()), E_FAIL);
}

TEST(PngReadGuard, TakesNoMemoryForWhatAChunkMerelyClaims) {
  // 8 bytes of signature and 25 of IHDR: length, type, 13 bytes of data and checksum.
  constexpr size_t kAfterHeader = 33;
  const Bytes sound = makePicture("xc:red", "png24");
  for (const std::string type : {"tEXt", "zTXt", "iTXt", "sPLT", "pCAL", "sCAL"}) {
    struct Source {
      std::string bytes;
      size_t largestBuffer = 0;
    } source{std::string(sound.begin(), sound.begin() + kAfterHeader) + "\x01\x01\x01\x01" + type};
    media::PngReadGuard guard;
    png_set_read_fn(guard.png(), &source, [](png_structp png, png_bytep buffer, size_t size) {
      auto& [bytes, largestBuffer] = *static_cast<Source*>(png_get_io_ptr(png));
      // Noted before the size check, so that a request which then fails counts too.
      largestBuffer = std::max(largestBuffer, size);
      if (size > bytes.size()) png_error(png, "cut off");
      bytes.erase(0, bytes.copy(reinterpret_cast<char*>(buffer), size));
    });
    EXPECT_FALSE(guard.run([&] { png_read_info(guard.png(), guard.info()); }));
    EXPECT_LT(source.largestBuffer, 1u << 20) << type;
  }
}

TEST(PngUtilities, ReadsTheHeader) {
  const Bytes png = makePicture(quadrantArguments(6, 4), "png8");
  int32_t width = 0;
  int32_t height = 0;
  int32_t depth = 0;
  bool isColor = false;
  ASSERT_TRUE(pngGetInfoBuffer({png.data(), png.size() - 4}, width, height, depth, isColor));
  EXPECT_EQ(std::tuple(width, height, depth, isColor), std::tuple(6, 4, 8, true));
  // 14 bytes less removes IEND and two bytes of the checksum before it, which is not forgiven.
  EXPECT_FALSE(pngGetInfoBuffer({png.data(), png.size() - 14}, width, height, depth, isColor));
  EXPECT_FALSE(pngIsPNGBuffer({png.data(), 7}));
  EXPECT_TRUE(pngIsPNGStream(newMemoryStream(png)));
}

}  // namespace
