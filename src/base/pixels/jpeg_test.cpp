/*
 * Checks decoding, encoding and lossless turning against pictures made by outside tools. Most
 * tests make a JPEG in memory, run it through the library and compare size, depth or pixels; lossy
 * results are given a tolerance where colours are converted. The turning test uses jpegtran as its
 * reference, and the stream test checks that old contents of the target are gone.
 */
#include "base/pixels/jpeg_utilities.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Asks for the same size on both sides, 0 meaning full scale. A failure is recorded but does not
// stop the calling test.
OwnedPixelMap decoded(ByteSpan jpeg, int32_t wanted = 0) {
  OwnedPixelMap map;
  EXPECT_TRUE(upmNewPixelMapFromJPEG(jpeg, RowAlignment::kByte, wanted, wanted, map));
  return map;
}

TEST(Jpeg, DecodesAtTheSmallestScaleThatCovers) {
  const Bytes jpeg = makePicture("-size 1000x500 xc:black -type Grayscale", "jpg");
  // 128 stops at a quarter, because an eighth would be 125 wide; 10 would allow less, but an
  // eighth is the limit.
  for (const auto& [wanted, width] : {std::pair{0, 1000}, {128, 250}, {10, 125}}) {
    const auto map = decoded(jpeg, wanted);
    EXPECT_EQ(map.width, width);
    EXPECT_TRUE(map.isGrey8());
    EXPECT_EQ(*map.row(0), 255);
  }
}

TEST(Jpeg, ShowsCmykInItsTrueColours) {
  const Bytes jpeg = makePicture("-size 8x8 xc:red -colorspace CMYK", "jpg");
  EXPECT_EQ(decoded(jpeg).depth, 32);
  OwnedPixelMap map;
  ASSERT_TRUE(upmNewDisplayPixelMapFromJPEG(jpeg, RowAlignment::kByte, 1, 1, map));
  // The wanted size of 1 brings the 8x8 picture down to a single pixel, hence three bytes.
  EXPECT_LE(largestDifference(packedBytes(map), Bytes{255, 0, 0}), 4);
}

TEST(Jpeg, RefusesCutOffData) {
  const Bytes jpeg = makePicture("-size 64x64 -seed 1 plasma:", "jpg");
  // Half the data cannot be refused for its length alone, as 64x64 needs only 8 bytes to be
  // plausible. Decoding has to run dry, and turning has to see more than a mere warning.
  for (const size_t length : {size_t{0}, size_t{3}, size_t{100}, jpeg.size() / 2}) {
    OwnedPixelMap map;
    OwnedHandle turned;
    EXPECT_FALSE(upmNewPixelMapFromJPEG({jpeg.data(), length}, RowAlignment::kByte, 0, 0, map));
    EXPECT_FALSE(jpegTransformBuffer({jpeg.data(), length}, JpegTransform::kRotate90, false, *turned.out()));
  }
}

TEST(Jpeg, EncodesAnyDepthAndStopsWhenTheWriterDoes) {
  // Each 0xFF is a row of eight set bits, which are black in a map and so come back as grey 0.
  const auto map = makePixelMap(8, 8, 1, Bytes(8, 0xFF));
  Bytes jpeg;
  ASSERT_TRUE(upmPixelMapToJPEGStream(map, 90, [&](ByteSpan piece) {
    jpeg.insert(jpeg.end(), piece.begin(), piece.end());
    return true;
  }));
  EXPECT_EQ(convertPicture(jpeg, "-depth 8", "gray"), Bytes(64, 0));
  EXPECT_FALSE(upmPixelMapToJPEGStream(map, 90, [](ByteSpan) { return false; }));
}

TEST(Jpeg, TransformsAsJpegtranDoesAndKeepsMarkers) {
  const std::vector<std::string> options[] = {{"-flip", "horizontal"}, {"-flip", "vertical"}, {"-transpose"},
                                              {"-transverse"},         {"-rotate", "90"},     {"-rotate", "180"},
                                              {"-rotate", "270"}};
  // With 2x1 sampling the blocks that move together cover 16x8 pixels, so 70x45 leaves 6 columns
  // and 5 rows over. Both edges are then partial, and trimming makes a difference.
  const Bytes jpeg = makePicture("-size 70x45 -seed 1 plasma: -sampling-factor 2x1 -set comment keepsake", "jpg");
  const TempFolder folder;
  const std::string input = folder.write("in.jpg", std::string(jpeg.begin(), jpeg.end()));
  for (const bool trim : {false, true}) {
    // The code is the list position plus one, so the options must stay in the order of the enum's
    // values.
    for (int code = 1; code <= std::ssize(options); ++code) {
      std::vector<std::string> command{"jpegtran", "-outfile", folder / "out.jpg"};
      command.insert(command.end(), options[code - 1].begin(), options[code - 1].end());
      if (trim) command.push_back("-trim");
      command.push_back(input);
      runTool(command);

      OwnedHandle ours;
      ASSERT_TRUE(jpegTransformBuffer(jpeg, JpegTransform{code}, trim, *ours.out()));
      // Pixels are compared, not files, because the two may differ in markers.
      EXPECT_EQ(packedBytes(decoded(ours.bytes())), packedBytes(decoded(bytesOf(folder.read("out.jpg"))))) << code;
      EXPECT_FALSE(std::ranges::search(ours.bytes(), std::string_view("keepsake")).empty());
    }
  }
}

TEST(Jpeg, WorksOnStreams) {
  const auto source = newMemoryStream(makePicture("-size 320x160 -seed 1 plasma:", "jpg"));
  // A megabyte of filler is no JPEG, and any of it left behind the result would show in the final
  // size check.
  const auto target = newMemoryStream(Bytes(1 << 20, 7));
  EXPECT_FALSE(jpegIsJPEGStream(target));
  EXPECT_FALSE(jpegTransformStream(source, JpegTransform::kNone, false, source));
  ASSERT_TRUE(jpegTransformStream(source, JpegTransform::kRotate90, false, target));
  int32_t width = 0;
  int32_t depth = 0;
  ASSERT_TRUE(jpegGetInfoStream(target, &width, nullptr, &depth));
  EXPECT_EQ(std::pair(width, depth), std::pair(160, 24));
  EXPECT_LT(streams::size(target), 1U << 20);
}

}  // namespace
