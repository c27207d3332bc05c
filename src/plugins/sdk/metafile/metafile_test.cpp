/*
 * Plays metafiles onto canvases and compares pixels of the result. The input is either a stored
 * drawing, a plain metafile put together by a small builder, or the header of a stored enhanced
 * one followed by records written by hand. Where a test needs only the picture, a helper opens the
 * canvas and returns a null image on refusal, so that one value tells both outcomes. Several tests
 * give window and canvas the same size, which makes coordinates and pixels agree.
 */
#include "plugins/sdk/metafile/metafile.h"

#include "base/bytes/byte_writer.h"
#include "plugins/sdk/canvas/canvas.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

constexpr gui::Color kRed{255, 0, 0};
constexpr gui::Color kGreen{0, 255, 0};
constexpr gui::Color kBlue{0, 0, 255};

/// What a metafile draws on a white canvas, fitted into the whole of it.
gui::Image played(ByteSpan metafile, gui::Size size) {
  tCanvas canvas;
  CanvasOpen(canvas, 24, size.width, size.height);
  return PlayMetafile(metafile, canvas, canvas.bounds()) ? canvas.surface->image : gui::Image();
}

// Red takes the lowest byte, so blue becomes 0xFF0000.
uint32_t packed(gui::Color color) { return color.red | color.green << 8 | color.blue << 16; }

/// Writes the records of a plain metafile; coordinates in the order of the format.
class PlainMetafile {
 public:
  // The header is 9 words long: three fields and 12 bytes that stay zero, among them the file size
  // and the number of objects.
  PlainMetafile() { bytes_.u16(1).u16(9).u16(0x300).zeros(12); }

  // The size counts words of 16 bits, of which 3 are the size itself and the record number; a
  // rectangle with four values has 7. `rest` needs an even length, because an odd byte would be
  // written but not counted. Negative values are stored as two's complement.
  PlainMetafile& add(uint16_t record, std::initializer_list<int> values, ByteSpan rest = {}) {
    bytes_.u32(static_cast<uint32_t>(3 + values.size() + rest.size() / 2)).u16(record);
    for (const int value : values) bytes_.u16(static_cast<uint16_t>(value));
    bytes_.bytes(rest);
    return *this;
  }
  // Sets the origin, then the extent. The format puts y before x, hence the height first.
  PlainMetafile& window(int width, int height) { return add(0x20B, {0, 0}).add(0x20C, {height, width}); }
  /// Becomes the next object, and is drawn with from now on.
  PlainMetafile& brush(gui::Color color) {
    // The colour is split into two words, the lower one first: blue gives 0 and 0xFF. The zeros
    // around them choose a solid brush without a hatch.
    const uint32_t value = packed(color);
    return add(0x2FC, {0, int(value & 0xFFFF), int(value >> 16), 0}).add(0x12D, {objects_++});
  }
  // The negative height asks for the size of the letters rather than of the line. The character
  // set is the upper byte of its word, next to the flag for struck out text. `family` may have at
  // most 32 bytes, the length of the name field.
  PlainMetafile& text(std::string_view family, uint8_t characterSet, std::string_view letters, int size) {
    ByteWriter name(ByteOrder::kLittle);
    name.text(family).zeros(32 - family.size());
    add(0x2FB, {-size, 0, 0, 0, 400, 0, characterSet << 8, 0, 0}, name.view()).add(0x12D, {objects_++});
    ByteWriter output(ByteOrder::kLittle);
    // The count is that of the letters alone, without the byte that pads them to a whole word. The
    // position follows as y and x.
    output.u16(static_cast<uint16_t>(letters.size())).text(letters).alignTo(2).u16(0).u16(0);
    return add(0x521, {}, output.view());
  }
  // Style 5 is the empty pen. Without it, shapes would get the outline of the default pen. It
  // takes an object number too, so a brush made next is object 1.
  PlainMetafile& withoutPen() { return add(0x2FA, {5, 0, 0, 0, 0}).add(0x12D, {objects_++}); }
  PlainMetafile& rectangle(int left, int top, int right, int bottom) { return add(0x41B, {bottom, right, top, left}); }
  std::vector<uint8_t> done() { return add(0, {}).bytes_.take(); }

 private:
  ByteWriter bytes_{ByteOrder::kLittle};
  // Nothing is ever deleted, so objects are numbered in the order of their creation. Those created
  // by calling `add` directly aren't counted here, and have to be selected by a number that the
  // test works out.
  int objects_ = 0;
};

/// A bitmap of two by one pixels, black on the left and white on the right.
std::vector<uint8_t> blackAndWhite() {
  // The header ends after 40 bytes. The only row has 6 bytes of colour and 2 of padding, as rows
  // fill multiples of 4 bytes.
  ByteWriter bytes(ByteOrder::kLittle);
  bytes.u32(40).u32(2).u32(1).u16(1).u16(24).zeros(24);
  return bytes.zeros(3).u8(255).u8(255).u8(255).zeros(2).take();
}

std::vector<uint8_t> fixture(const std::string& name) {
  const std::string file = readTestFile(METAFILE_FIXTURES "/" + name);
  return {file.begin(), file.end()};
}

// One drawing with shapes, text and a photo, exported in three formats by an office program.
TEST(Metafile, ShowsWhatTheSameDrawingShowsAsPicture) {
  const gui::Image expected = gui::Image::decode(fixture("drawing.png"));
  const auto plain = fixture("drawing.wmf");
  const auto enhanced = fixture("drawing.emf");
  constexpr size_t kPlaceableHeader = 22;
  for (const ByteSpan metafile : {ByteSpan(plain).subspan(kPlaceableHeader), ByteSpan(enhanced)}) {
    const gui::Image drawn = played(metafile, expected.size());
    ASSERT_FALSE(drawn.isNull());
    // Edges may lie half a pixel elsewhere, and letters have their own hinting.
    int different = 0;
    for (size_t i = 0; i < drawn.pixels().size(); ++i) {
      different += std::abs(drawn.pixels()[i] - expected.pixels()[i]) > 64;
    }
    // Of 411324 colour values, fewer than 8226, a fiftieth, may be off by more than 64.
    EXPECT_LT(different, 454 * 302 * 3 / 50);
  }
}

TEST(Metafile, KeepsToItsPlaceInTheCanvas) {
  const auto wide = PlainMetafile().window(200, 100).withoutPen().brush(kRed).rectangle(-500, -500, 900, 900).done();
  tCanvas canvas;
  CanvasOpen(canvas, 24, 60, 60);
  // The window of 200 by 100 fits into the 40 by 40 area as 40 by 20, in rows 20 to 39. The
  // rectangle exceeds the window on all sides, so the points above and below test the edge of the
  // picture, within the area, and those beside it test the area.
  ASSERT_TRUE(PlayMetafile(wide, canvas, {10, 10, 50, 50}));
  const gui::Image& image = canvas.surface->image;
  for (const gui::Point outside : {gui::Point{9, 30}, {50, 30}, {30, 19}, {30, 40}}) {
    EXPECT_EQ(image.pixel(outside), gui::kWhite) << outside.x << ',' << outside.y;
  }
  for (const gui::Point inside : {gui::Point{10, 20}, {49, 39}}) EXPECT_EQ(image.pixel(inside), kRed);
}

/// Appends a record with a box of bounds, as those that draw have.
void addDrawing(ByteWriter& bytes, uint32_t record, const std::vector<int32_t>& values) {
  // The 24 bytes are the record number, the size and the box, which stays empty.
  bytes.u32(record).u32(static_cast<uint32_t>(24 + 4 * values.size())).zeros(16);
  for (const int32_t value : values) bytes.i32(value);
}

TEST(Metafile, ClipsToAPathThatReachesFarBeyondThePicture) {
  const auto header = fixture("drawing.emf");
  ByteWriter bytes(ByteOrder::kLittle);
  // The header alone tells the size of the picture; the records of the stored drawing are left
  // out.
  bytes.bytes(ByteSpan(header).first(108));
  bytes.u32(59).u32(8);
  // Its left edge slants, so that it is no rectangle.
  addDrawing(bytes, 3, {4, -9'000'000, -9'000'000, 9'000'000, -9'000'000, 9'000'000, 9'000'000, -9'500'000, 9'000'000});
  // Ends the path and makes it the clip region; mode 5 replaces the region that was there.
  bytes.u32(60).u32(8).u32(67).u32(12).u32(5);
  // The high bit marks a stock object, here the black brush.
  bytes.u32(37).u32(12).u32(0x80000004);
  bytes.u32(43).u32(24).i32(-100'000).i32(-100'000).i32(100'000).i32(100'000);
  EXPECT_EQ(played(bytes.view(), {20, 20}).pixel({10, 10}), gui::kBlack);
}

TEST(Metafile, WithoutAWindowShowsAllThatIsDrawn) {
  // In tenths of a millimetre, which grow upwards.
  const auto metafile = PlainMetafile()
                            .add(0x103, {2})
                            .withoutPen()
                            .brush(kRed)
                            .rectangle(1000, 1000, 1100, 1100)
                            .brush(kBlue)
                            .rectangle(1000, 1100, 1100, 1200)
                            .done();
  // No window tells the size, so it follows from the shapes: 100 wide and 200 high, drawn at a
  // scale of 0.2. As y grows upwards, the blue rectangle with the larger y is on top.
  const gui::Image drawn = played(metafile, {20, 40});
  EXPECT_EQ(drawn.pixel({2, 2}), kBlue);
  EXPECT_EQ(drawn.pixel({17, 37}), kRed);
}

TEST(Metafile, ShowsSymbolsAsTheCharactersThatTheyStandFor) {
  const auto drawn = [](std::string_view family, uint8_t characterSet, std::string_view letters) {
    return played(PlainMetafile().window(100, 50).text(family, characterSet, letters, 40).done(), {100, 50});
  };
  // The two bytes are alpha and beta in the Greek character set, and Symbol has the same letters
  // at a and b.
  const gui::Image greek = drawn("Times New Roman", 161, "\xE1\xE2");
  const gui::Image symbols = drawn("Symbol", 2, "ab");
  EXPECT_TRUE(std::ranges::equal(symbols.pixels(), greek.pixels()));
  EXPECT_TRUE(std::ranges::equal(drawn("Symbol", 0, "ab").pixels(), greek.pixels())) << "without its character set";
  EXPECT_TRUE(std::ranges::equal(drawn("Wingdings", 2, "\x9F").pixels(), drawn("Times New Roman", 0, "\x95").pixels()))
      << "a bullet";
  // Blank pictures would pass the comparisons above, so this makes sure that letters appear.
  EXPECT_FALSE(std::ranges::equal(symbols.pixels(), drawn("Symbol", 2, "  ").pixels()));
}

TEST(Metafile, CombinesBitmapsWithWhatIsThere) {
  // In the last case, red, green and the inverted bitmap are joined by or: black turns to white
  // and covers all, white turns to black and leaves red with green, which is yellow.
  struct Case {
    uint32_t operation;
    gui::Color overBlack;
    gui::Color overWhite;
  };
  // Over red, with a green brush.
  for (const Case& each : {Case{0x00CC0020, gui::kBlack, gui::kWhite},  // copied
                           Case{0x008800C6, gui::kBlack, kRed},         // and
                           Case{0x00EE0086, kRed, gui::kWhite},         // or
                           Case{0x00C000CA, gui::kBlack, kGreen},       // copied through the brush
                           Case{0x00FB0A09, gui::kWhite, {255, 255, 0}}}) {
    // The bitmap's two pixels are stretched to 20 by 20 each, and the points tested stay clear of
    // the seam between them.
    const auto metafile =
        PlainMetafile()
            .window(40, 20)
            .withoutPen()
            .brush(kRed)
            .rectangle(0, 0, 40, 20)
            .brush(kGreen)
            .add(0xF43, {int(each.operation & 0xFFFF), int(each.operation >> 16), 0, 1, 2, 0, 0, 20, 40, 0, 0},
                 blackAndWhite())
            .done();
    const gui::Image drawn = played(metafile, {40, 20});
    EXPECT_EQ(drawn.pixel({2, 10}), each.overBlack) << std::hex << each.operation;
    EXPECT_EQ(drawn.pixel({37, 10}), each.overWhite) << std::hex << each.operation;
  }
}

TEST(Metafile, LeavesOutPatternsThatClaimTooMuchMemory) {
  constexpr int kPatterns = 100;
  constexpr int kSide = 256;
  ByteWriter bitmap(ByteOrder::kLittle);
  // Eight bits per pixel, run-length encoded, with a palette of one colour. Palette entries store
  // blue first, so 0xFF0000 is red here, unlike in brush records.
  bitmap.u32(40).u32(kSide).u32(kSide).u16(1).u16(8).u32(1).zeros(12).u32(1).u32(0).u32(0xFF0000);
  // Two bytes stand for up to 255 pixels of the first colour.
  for (int i = 0; i < kSide * kSide / 255 + 2; ++i) bitmap.u8(255).u8(0);
  PlainMetafile metafile;
  metafile.window(40, 20).withoutPen();
  for (int i = 0; i < kPatterns; ++i) metafile.add(0x142, {5, 0}, bitmap.view());
  // The empty pen is object 0, so the patterns are 1 to 100.
  metafile.add(0x12D, {1}).rectangle(0, 0, 20, 20).add(0x12D, {kPatterns}).rectangle(20, 0, 40, 20);
  const gui::Image drawn = played(metafile.done(), {40, 20});
  EXPECT_EQ(drawn.pixel({5, 10}), kRed);
  // White also shows that selecting a pattern that was left out doesn't keep the first one in use,
  // which would give red.
  EXPECT_EQ(drawn.pixel({35, 10}), gui::kWhite);
}

TEST(Metafile, DrawsPiecesOfEllipsesAndRestoresItsState) {
  // A pie from the right end to the top, counterclockwise, is the upper right quarter.
  const auto metafile = PlainMetafile()
                            .window(100, 100)
                            .withoutPen()
                            .brush(kRed)
                            .add(0x1E, {})
                            .brush(kBlue)
                            .add(0x416, {100, 100, 0, 50})
                            .add(0x127, {-1})
                            .add(0x81A, {0, 50, 50, 100, 100, 100, 0, 0})
                            .done();
  const gui::Image drawn = played(metafile, {100, 100});
  // The blue brush was selected after the state was saved, so red proves that restoring brought
  // the earlier brush back.
  EXPECT_EQ(drawn.pixel({65, 35}), kRed);
  // The last point lies in the quarter's box, but outside the curve.
  for (const gui::Point empty : {gui::Point{35, 35}, {35, 65}, {65, 65}, {97, 3}}) {
    EXPECT_EQ(drawn.pixel(empty), gui::kWhite) << empty.x << ',' << empty.y;
  }
}

TEST(Metafile, RefusesRecordsThatItCannotDraw) {
  const auto header = fixture("drawing.emf");
  ByteWriter bytes(ByteOrder::kLittle);
  bytes.bytes(ByteSpan(header).first(108));
  // A comment record that holds only the mark EMF+ and zeros, then the end record. The size is
  // known, but nothing gets drawn.
  bytes.u32(70).u32(28).u32(16).text("EMF+").zeros(12).u32(14).u32(20).zeros(12);
  EXPECT_TRUE(played(bytes.view(), {20, 20}).isNull());
}

TEST(Metafile, RefusesWhatTellsNoSize) {
  EXPECT_TRUE(played(bytesOf(std::string("no metafile, but long enough to be one")), {10, 10}).isNull());
  // Without a window or any shape, measuring finds no extent either.
  EXPECT_TRUE(played(PlainMetafile().done(), {10, 10}).isNull());
  auto flat = fixture("drawing.emf");
  // Bytes 24 to 39 hold the frame, after record number, size and bounds. Once it is empty the
  // picture is refused, although its records could still be drawn.
  std::fill_n(&flat[24], 16, uint8_t{0});
  EXPECT_TRUE(played(flat, {10, 10}).isNull());
}

}  // namespace
