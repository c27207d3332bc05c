/*
 * Builds small version 2 pictures in memory and checks the pixels that
 * CGWorldPixmap::CreateFromPicture makes of them. PictWriter puts down the frame and header, and
 * each test appends operations and the end opcode. Coordinates in the pictures are 5 greater than
 * those of the pixels checked, because of the frame's corner.
 */
#include "plugins/sdk/pict/mac_pict_pixmap.h"

#include "plugins/sdk/pixmaps/gworld_pixmap.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"

namespace {

using Pixel = std::vector<uint8_t>;

const Pixel kRed{255, 0, 0};
const Pixel kBlue{0, 0, 255};
const Pixel kWhite{255, 255, 255};

/// Of 40 x 30 units, with its corner at (5, 5).
class PictWriter : public ByteWriter {
 public:
  PictWriter() : ByteWriter(ByteOrder::kBig) {
    // The word behind 0x0C00 is zero, so the header is not an extended one and the first frame
    // stands.
    u16(0).u16(5).u16(5).u16(35).u16(45).u16(0x0011).u16(0x02FF).u16(0x0C00).zeros(24);
  }
  PictWriter& color(uint16_t red, uint16_t green, uint16_t blue) {
    u16(0x1A).u16(red).u16(green).u16(blue);
    return *this;
  }
  // Takes left before top but writes top before left, as the format has it.
  PictWriter& shape(uint16_t opcode, uint16_t left, uint16_t top, uint16_t right, uint16_t bottom) {
    u16(opcode).u16(top).u16(left).u16(bottom).u16(right);
    return *this;
  }
  PictWriter& end() {
    u16(0x00FF);
    return *this;
  }
};

ReadPixels draw(const PictWriter& picture, media::Size box = {}) {
  CInterfacePtr<IPixmap> pixmap;
  EXPECT_OK(CGWorldPixmap::CreateFromPicture(picture.view(), pixmap.out(), box));
  return ReadPixels(pixmap);
}

TEST(MacPict, DrawsShapesInTheirColors) {
  PictWriter picture;
  picture.color(0xFFFF, 0, 0).shape(0x31, 5, 5, 15, 15);
  // The line borrows shape(), since its two points have the same layout as a rectangle. It runs
  // along unit row 30, which is pixel row 25.
  picture.color(0, 0, 255).shape(0x51, 25, 5, 45, 25).shape(0x20, 5, 30, 45, 30).end();
  const ReadPixels pixels = draw(picture);
  EXPECT_EQ(pixels.width, 40u);
  EXPECT_EQ(pixels.height, 30u);
  EXPECT_EQ(pixels.at(5, 5), kRed);
  EXPECT_EQ(pixels.at(30, 10), kBlue);
  // Inside the oval's box but outside its curve, so a plain rectangle would fail here.
  EXPECT_EQ(pixels.at(21, 1), kWhite);
  EXPECT_EQ(pixels.at(20, 25), kBlue);
  EXPECT_EQ(draw(picture, {80, 60}).width, 80u);
}

TEST(MacPict, DrawsPolygonsAndText) {
  PictWriter picture;
  picture.color(0xFFFF, 0, 0).u16(0x71).u16(22).zeros(8).u16(5).u16(5).u16(5).u16(25).u16(25).u16(5);
  // The text has seven bytes of operands; the zero behind it brings the end opcode to an even
  // position.
  picture.u16(0x0D).u16(16).u16(0x28).u16(34).u16(28).u8(2).text("MM").u8(0);
  picture.end();
  const ReadPixels pixels = draw(picture);
  EXPECT_EQ(pixels.at(3, 3), kRed);
  size_t inked = 0;
  // Glyph shapes depend on the font, so a few inked pixels above the baseline are enough.
  for (size_t x = 23; x < 40; ++x) inked += pixels.at(x, 24) != kWhite;
  EXPECT_GT(inked, 2u);
}

TEST(MacPict, FailsWithoutAnythingToShow) {
  CInterfacePtr<IPixmap> pixmap;
  PictWriter empty;
  empty.end();
  EXPECT_EQ(CGWorldPixmap::CreateFromPicture(empty.view(), pixmap.out()), E_FAIL);
  EXPECT_EQ(CGWorldPixmap::CreateFromPicture(bytesOf("no picture at all"), pixmap.out()), E_FAIL);
}

}  // namespace
