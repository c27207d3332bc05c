/*
 * Builds small FreeHand documents in memory and checks how the filter tells their formats apart
 * and which previews it finds. Old documents end in a trailer that points back to an indexed
 * picture, while new ones are a chain of datasets. The preview functions are also called directly,
 * so that damaged input can be checked without the filter's substitute picture hiding a failure.
 */
#include "plugins/filters/freehand/freehand_pixmap.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

using Color = std::vector<uint8_t>;

// The defaults make a valid preview. Each test of damage changes a single value, so a refusal can
// be put down to that value.
struct Trailer {
  uint32_t rowBytes = 4;
  uint16_t bits = 8;
  uint16_t reserved = 0;
  uint32_t paletteSize = 6;
  std::string_view kind = "AGD2";
};

/// A picture of three by two pixels: red, green and one past the palette, then the reverse.
std::vector<uint8_t> oldDocument(std::string_view signature, const Trailer& trailer = {}) {
  ByteWriter bytes(ByteOrder::kBig);
  // The four bytes of the signature and 20 zeros put the header at 24. It takes 20 bytes, the
  // palette 6, the rows 8 and the trailer 12, which makes 70 in all.
  bytes.text(signature).zeros(20);
  const auto start = static_cast<uint32_t>(bytes.size());
  bytes.u16(3).u16(2).u16(trailer.bits).u32(trailer.rowBytes).u16(trailer.reserved).u32(trailer.paletteSize).u32(0);
  bytes.u8(255).zeros(3).u8(255).u8(0);
  // Rows have four bytes for three pixels, so the fourth is padding. Index 9 lies past the two
  // palette entries.
  for (const uint8_t pixel : {0, 1, 9, 0, 9, 1, 0, 0}) bytes.u8(pixel);
  return bytes.text("PRVW").text(trailer.kind).u32(start).take();
}

std::string dataset(uint8_t record, uint8_t number, std::string_view data) {
  ByteWriter bytes(ByteOrder::kBig);
  // 0x8004 marks an extended dataset, whose length is in the next four bytes.
  bytes.u8(0x1C).u8(record).u8(number).u16(0x8004).u32(static_cast<uint32_t>(data.size())).text(data);
  return {bytes.view().begin(), bytes.view().end()};
}

std::string picture(const std::string& arguments, const std::string& format) {
  const auto bytes = makePicture(arguments, format);
  return {bytes.begin(), bytes.end()};
}

std::vector<uint8_t> newDocument(const std::string& datasets) {
  // An empty dataset supplies the signature. The count of 5 is needed because the text contains
  // zero bytes.
  const std::string bytes = std::string("\x1C\x01\0\0\0", 5) + datasets;
  return {bytes.begin(), bytes.end()};
}

TEST(FreeHandFilter, TellsTheGenerationsApart) {
  const auto filter = loadFilter(CLSID_FhDocReader);
  const std::pair<std::vector<uint8_t>, CXString> cases[] = {
      {oldDocument("AGD1"), u"FreeHand 5"},
      {oldDocument("AGD4"), u"FreeHand 9"},
      {oldDocument("FH31"), u"FreeHand 3"},
      {newDocument(dataset(1, 30, "FreeHand11 for the Macintosh")), u"FreeHand 11"},
      {newDocument(dataset(2, 5, "x") + dataset(8, 10, "AGD5...")), u"FreeHand 10"},
      {newDocument(dataset(1, 30, "Free")), u""},
      {{'A', 'G', 'D', '1'}, u""},
  };
  for (const auto& [file, expected] : cases) {
    const auto record = readWith(filter, memoryAsset(u"a", file));
    EXPECT_EQ(record ? record->texts[kFileFormat] : CXString(), expected);
    EXPECT_TRUE(!record || record->pictures[kThumbnail]) << "a picture of a document, where it has none";
  }
}

TEST(FreeHandFilter, ShowsTheIndexedPreviewAtTheEnd) {
  const ReadPixels pixels(newTrailerPreview(newMemoryStream(oldDocument("AGD2"))));
  EXPECT_EQ(pixels.width, 3u);
  EXPECT_EQ(pixels.at(0, 0), (Color{255, 0, 0}));
  EXPECT_EQ(pixels.at(1, 0), (Color{0, 255, 0}));
  EXPECT_EQ(pixels.at(2, 0), (Color{0, 0, 0})) << "past the palette";
  EXPECT_EQ(pixels.at(1, 1), (Color{0, 255, 0}));
  // A palette size of 0xFFFFFFFF tests the width of the sum: 24 + 20 + 4294967295 would wrap to 43
  // in 32 bits and seem to lie inside the document.
  for (const Trailer& damaged :
       {Trailer{.rowBytes = 2}, Trailer{.rowBytes = 0xFFFFFFFF}, Trailer{.bits = 16}, Trailer{.reserved = 1},
        Trailer{.paletteSize = 0}, Trailer{.paletteSize = 0xFFFFFFFF}, Trailer{.kind = "AGD1"}}) {
    EXPECT_FALSE(newTrailerPreview(newMemoryStream(oldDocument("AGD2", damaged))));
  }
}

TEST(FreeHandFilter, ShowsTheFirstUsablePreviewAmongTheDatasets) {
  // The blue row on top is the last one stored in a bottom-up bitmap, so a reversed picture would
  // be noticed. Five pixels a row also need padding in both kinds, which the check of the last
  // column covers.
  const std::string colors = "-size 5x1 xc:blue -size 5x20 gradient:red-black -append -compress none";
  const auto preview = [](const std::string& datasets) {
    return newDatasetPreview(newMemoryStream(newDocument(datasets)));
  };
  for (const std::string type : {"-type TrueColor", "-type Palette"}) {
    const ReadPixels pixels(preview(dataset(2, 202, picture(colors + ' ' + type, "bmp3"))));
    EXPECT_EQ(pixels.at(4, 0), (Color{0, 0, 255})) << type;
    EXPECT_EQ(pixels.at(4, 1), (Color{255, 0, 0})) << type;
  }
  std::string coded = picture(colors, "bmp3");
  // Byte 30 is the first of the compression field, so this bitmap is no longer a plain one and the
  // search must go on to the JPEG.
  coded[30] = 1;
  EXPECT_EQ(ReadPixels(preview(dataset(2, 202, coded) + dataset(2, 202, picture("-size 9x9 xc:red", "jpg")))).width,
            9u);
  // Data that is neither a bitmap nor a JPEG ends the search, even with a good preview behind it.
  EXPECT_FALSE(preview(dataset(2, 202, "other") + dataset(2, 202, picture("-size 9x9 xc:red", "jpg"))));
}

}  // namespace
