/*
 * Takes small pictures from a pixel map to a DIB and back, and out to BMP data that convertPicture
 * then reads. Each result is reduced to RGB bytes before it is compared, so differences in depth,
 * row order and channel order between the formats do not count, only the colours do.
 */
#include "base/pixels/windows_bitmap.h"

#include "base/pixels/png_pixmap.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes asRgb(PixelMap& map) {
  EXPECT_TRUE(upmSetPixelType(map, 24, true, false));
  return packedBytes(map);
}

TEST(WindowsBitmap, KeepsThePictureThroughADibAndAFile) {
  const TempFolder folder;
  for (const int32_t depth : {1, 2, 4, 8, 16, 24, 32}) {
    auto map = makePixelMap(3, 2, 24, {255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255, 0, 0, 0, 255, 255, 0});
    ASSERT_TRUE(upmSetPixelType(map, depth, depth > 8, false));
    WindowsBitmap bitmap;
    OwnedHandle dib;
    ASSERT_TRUE(opmConvertToNativeBitmap(map, bitmap) && opmCreateWindowsDIB(bitmap, *dib.out()));
    ASSERT_TRUE(opmSaveToBitmapFile(bitmap, folder / "a.bmp"));

    OwnedPixelMap back;
    // A block that lacks just its last byte must be refused, so the size check has to reach the
    // end of the last row.
    EXPECT_FALSE(opmConvertFromWindowsDIB(dib.bytes().first(dib.size() - 1), back));
    ASSERT_TRUE(opmConvertFromWindowsDIB(dib.bytes(), back));
    const int tolerance = depth == 16 ? 7 : 0;
    // `map` was already reduced to the tested depth, so colours lost by that step are not counted
    // here. A 16-bit pixel keeps about five bits of a channel, in steps of 8, hence the tolerance
    // of 7. `asRgb` changes `map` itself, which is harmless now that the bitmap has been made.
    EXPECT_LE(largestDifference(asRgb(back), asRgb(map)), tolerance) << depth;
    const Bytes judged = convertPicture(bytesOf(folder.read("a.bmp")), "-depth 8", "rgb");
    EXPECT_LE(largestDifference(judged, asRgb(map)), tolerance) << depth;
  }
}

TEST(WindowsBitmap, WritesAPixmapAsAFile) {
  for (const std::string type : {"-type TrueColor", "-colorspace Gray"}) {
    const Bytes png = makePicture(quadrantArguments(6, 4) + type, "png");
    CInterfacePtr<IPixmap> pixmap;
    // Starts with 5000 bytes, far more than so small a picture needs, so the writer has to replace
    // longer contents.
    const auto stream = newMemoryStream(Bytes(5000, 1));
    ASSERT_TRUE(CPNGPixmap::CreateFromMemory(png, pixmap.out()) && opmWritePixmapToBMP(pixmap, stream));
    EXPECT_EQ(convertPicture(*streams::readAll(stream), "-depth 8", "rgb"), convertPicture(png, "-depth 8", "rgb"));
  }
}

}  // namespace
