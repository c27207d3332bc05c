/*
 * Tests the kit's bitmap reader, run-length decoders, resource forks, canvas, picture pixmaps,
 * file tests, picture fields and early results. Inputs are built byte by byte in memory, and
 * results are compared as pixels, bytes or stored numbers. The two helpers at the top build a
 * bitmap header and open a bitmap from bytes; the bitmap tests feed one into the other.
 */
#include "base/bytes/byte_reader.h"
#include "plugins/sdk/canvas/canvas_drawing.h"
#include "plugins/sdk/canvas/canvas_pixmap.h"
#include "plugins/sdk/filter/early_result.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/picture_fields.h"
#include "plugins/sdk/mac/mac_res_file.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/pixmaps/bmp_pixmap.h"
#include "plugins/sdk/pixmaps/dib_rle.h"
#include "plugins/sdk/pixmaps/picture_pixmap.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"

namespace {

using Bytes = std::vector<uint8_t>;
using testing::ElementsAre;
using testing::ElementsAreArray;

// The fields add up to the 40 bytes that the first of them states: three of 4 bytes, two of 2,
// then 4 for the compression and 20 zeros.
ByteWriter infoHeader(int32_t width, int32_t height, uint16_t depth, DibCompression compression = {}) {
  ByteWriter header;
  header.u32(40).i32(width).i32(height).u16(1).u16(depth).write(compression).zeros(20);
  return header;
}

// Stays null when the header is refused or no pixmap is created, which is what the refusal tests
// check for.
CInterfacePtr<IPixmap> openDIB(ByteSpan bytes) {
  const auto stream = newMemoryStream(bytes);
  tDIBInfo info;
  CInterfacePtr<IPixmap> pixmap;
  if (ReadDIBHeader(stream, &info)) CBMPPixmap::CreatePixmap(stream, info, pixmap.out());
  return pixmap;
}

TEST(BitmapPixmap, FindsThePixelsBehindEachKindOfTable) {
  const Bytes redThenBlue = {255, 0, 0, 0, 0, 255};
  // Each bitmap must read as red, then blue. The first is stored bottom row first, so its blue
  // comes first; the negative height of the second turns that order round. The 16-bit ones use
  // 5-5-5 bits and then 5-6-5 by explicit masks. The last two are palettes with one bit per pixel,
  // where 0x40 is 01 in its top bits and so picks entry 0, then 1; the very last has the 12-byte
  // header and palette entries of three bytes.
  const Bytes bitmaps[] = {
      infoHeader(1, 2, 24).u32(0x0000FF).u32(0xFF0000).take(),
      infoHeader(1, -2, 32).u32(0xFF0000).u32(0x0000FF).take(),
      infoHeader(2, 1, 16).u16(0x7C00).u16(0x001F).take(),
      infoHeader(2, 1, 16, DibCompression::kBitFields).u32(0xF800).u32(0x7E0).u32(0x1F).u16(0xF800).u16(0x1F).take(),
      infoHeader(2, 1, 1).u32(0xFF0000).u32(0x0000FF).u32(0x40).take(),
      ByteWriter().u32(12).u16(2).u16(1).u16(1).u16(1).bytes(Bytes{0, 0, 255, 255, 0, 0}).u32(0x40).take(),
  };
  // The pointer difference prints the index of the bitmap that failed.
  for (const Bytes& bitmap : bitmaps) EXPECT_EQ(ReadPixels(openDIB(bitmap)).bytes, redThenBlue) << &bitmap - bitmaps;
}

TEST(BitmapPixmap, RefusesSizesThatTheDataCannotHave) {
  // At 4 bytes a pixel this row takes 0x100000004 bytes, which 32 bits would cut to 4, and four
  // such rows would seem to fit in the 64 bytes given.
  EXPECT_FALSE(openDIB(infoHeader(0x40000001, 4, 32).zeros(64).view()));
  EXPECT_FALSE(openDIB(infoHeader(-4, 4, 24).zeros(64).view()));
  // The palette takes 1024 of the 1100 bytes, which leaves 76 bytes of runs for 3.6 billion
  // pixels.
  EXPECT_FALSE(openDIB(infoHeader(60000, 60000, 8, DibCompression::kRle8).zeros(1100).view()));
}

TEST(BitmapPixmap, RunLengthsFollowDeltasAndEmptyRows) {
  Bytes rows(12);
  // Rows are 4 wide. 0 0 ends the first row while it is empty; 0 2 1 0 moves one to the right, and
  // the run of nine sevens stops at the row's end after three. 0 3 copies three literal bytes and
  // skips a padding byte. The last delta goes 200 rows down, so the run of fives after it writes
  // nothing.
  DecodeRLE8(Bytes{0, 0, 0, 2, 1, 0, 9, 7, 0, 0, 0, 3, 1, 2, 3, 0, 0, 2, 0, 200, 5, 5}, rows, 4);
  EXPECT_THAT(rows, ElementsAreArray({0, 0, 0, 0, 0, 7, 7, 7, 1, 2, 3, 0}));
  rows.assign(4, 0);
  // Three pixels alternate 1 2 1, the delta skips one, and the literals 4 5 6 follow. Two pixels
  // share a byte, hence 12 10 45 60. The literals fill two bytes, so no padding comes after them.
  DecodeRLE4(Bytes{3, 0x12, 0, 2, 1, 0, 0, 3, 0x45, 0x60, 0, 1}, rows, 4);
  EXPECT_THAT(rows, ElementsAre(0x12, 0x10, 0x45, 0x60));
}

TEST(ResourceFork, ReadsAndReplacesAResourceBesideOthers) {
  const auto stream = newMemoryStream(makeResourceFork({{"ANPA"_fcc, "old"}, {"TEXT"_fcc, "kept"}}));
  // The new data is longer than the old, so the other resource has to survive a change of layout.
  ASSERT_TRUE(CMacResFile::ReplaceFirst(stream, "ANPA"_fcc, bytesOf(std::string("longer"))));
  CMacResFile fork;
  ASSERT_TRUE(fork.OpenStream(stream));
  Handle data = nullptr;
  ASSERT_TRUE(fork.GetIndResource("ANPA"_fcc, 0, &data));
  EXPECT_EQ(ByteReader(handleBytes(data)).text(data->size), "longer");
  ASSERT_TRUE(fork.GetResource("TEXT"_fcc, 128, &data));
  EXPECT_EQ(ByteReader(handleBytes(data)).text(data->size), "kept");
  // Indexes count from 0, so 1 is already past the only TEXT resource.
  EXPECT_FALSE(fork.GetIndResource("TEXT"_fcc, 1, &data));
  int16_t free = 0;
  EXPECT_TRUE(fork.UniqueID("TEXT"_fcc, &free) && free == 129);
}

TEST(ResourceFork, RefusesCountsAndLengthsBeyondTheFork) {
  const Bytes sound = makeResourceFork({{"TEXT"_fcc, "text"}});
  // The data starts at 16 with a resource's length. Its 4 bytes of length and 4 of text put the
  // map at 24, and the type list starts 28 bytes into that. The first type's own count comes after
  // the 2-byte type count and the 4-byte code, hence 6.
  constexpr size_t kLength = 16, kTypeCount = 24 + 28, kResourceCount = kTypeCount + 6;
  for (const size_t place : {kLength, kTypeCount, kResourceCount}) {
    // Written over the high byte, these make the number huge when read as signed and positive, or
    // negative.
    for (const uint8_t value : {0x7F, 0x80}) {
      Bytes damaged = sound;
      damaged[place] = value;
      CMacResFile fork;
      Handle data = nullptr;
      EXPECT_FALSE(fork.OpenStream(newMemoryStream(damaged)) && fork.GetResource("TEXT"_fcc, 128, &data)) << place;
    }
  }
}

TEST(Canvas, DrawsShapesWithinTheClip) {
  const auto pixmap = makeObject<CCanvasPixmap>();
  uint8_t byte = 0;
  EXPECT_FAILS(pixmap->getPixels(0, 0, 1, 1, 1, &byte), plug_in::KitError::kNoImage);
  ASSERT_OK(pixmap->Open(20, 20, 24));
  tCanvas& canvas = pixmap->canvas();
  CanvasSetFillColor(canvas, CanvasRGBColor(0xFFFF, 0x8000, 0));
  CanvasShapeOval(canvas, canvas.bounds(), shape_flag::kFrame);
  // The oval's frame is drawn before the clip is set, and the polygon after it covers the whole
  // canvas. Only rows 0 to 7 may take the fill: row 4 is orange, while row 12 stays white inside
  // the oval.
  CanvasClipRect(canvas, {0, 0, 20, 8});
  CanvasShapePolygon(canvas, {{0, 0}, {20, 0}, {20, 20}, {0, 20}}, shape_flag::kFill);
  const ReadPixels pixels(pixmap);
  EXPECT_THAT(pixels.at(10, 4), ElementsAre(255, 128, 0));
  EXPECT_THAT(pixels.at(10, 12), ElementsAre(255, 255, 255));
  EXPECT_FAILS(pixmap->getPixels(0, 0, 1, 1, 1, &byte), plug_in::KitError::kBadBlock);
}

TEST(Canvas, ReducesABitmapThatReachesOutside) {
  // 0x0B is 00 00 10 11 in pairs. Drawn at half size from column -1, the first pair falls outside,
  // and the others become white, half grey and black. The pixmap is one row high, so the lower
  // half of the source is left out too.
  Bytes rows = {0x0B, 0x0B, 0x00, 0x00};
  tCanvas source;
  CanvasInitHeader(source, 1, {8, 4}, 1, rows);
  const auto pixmap = makeObject<CCanvasPixmap>();
  ASSERT_OK(pixmap->Open(3, 1, 8));
  CanvasDrawCanvas(source, {-1, 0, 3, 2}, pixmap->canvas());
  EXPECT_THAT(ReadPixels(pixmap).bytes, ElementsAre(255, 128, 0));
}

TEST(PicturePixmap, FitsWithoutEnlargingOrVanishing) {
  const auto pixmap = makeObject<CPicturePixmap>();
  // The limit is 64 a side: a small picture keeps its size, a large one is halved, and a width
  // that would shrink to a fraction of a pixel stays 1.
  for (const auto& [size, fitted] :
       {std::pair<gui::Size, gui::Size>{{50, 20}, {50, 20}}, {{128, 64}, {64, 32}}, {{1, 900}, {1, 64}}}) {
    ASSERT_OK(pixmap->SetPicture(newBitmapPicture(gui::Image(size, {10, 20, 30})), 64));
    const ReadPixels pixels(pixmap);
    EXPECT_EQ((gui::Size{int32_t(pixels.width), int32_t(pixels.height)}), fitted);
    EXPECT_THAT(pixels.at(0, 0), ElementsAre(10, 20, 30));
  }
  EXPECT_EQ(pixmap->SetPicture(newBitmapPicture({}), 64), E_FAIL);
}

TEST(FirstTests, KnowAFileByItsExtensionAndItsFirstBytes) {
  using namespace std::string_view_literals;
  // The sv suffix keeps the zero byte and what follows; a plain literal would end at it.
  const auto asset = memoryAsset(u"a.TiFF", bytesOf("II\0rest"sv));
  EXPECT_TRUE(filter::hasExtension(asset, {"tif", "tiff"}));
  EXPECT_FALSE(filter::hasExtension(asset, {"tif", "tifff", ""}));
  EXPECT_TRUE(filter::startsWith(asset, "II\0"sv));
  EXPECT_FALSE(filter::startsWith(asset, "II*"));
  EXPECT_FALSE(filter::startsWith(asset, "II\0rest and more"sv));

  const std::string whole(100, 'x');
  EXPECT_TRUE(filter::startsWith(memoryAsset(u"a", bytesOf(whole)), whole));
  // Differs from the content in its last byte alone, so a comparison that stops early would be
  // caught.
  EXPECT_FALSE(filter::startsWith(memoryAsset(u"a", bytesOf(whole)), whole.substr(1) + 'y'));
}

TEST(PictureFields, TakeAScreensResolutionForNone) {
  using namespace record_field_uid;
  const auto record = makeObject<NotingRecord>();
  // The callback gives no thumbnail, so the result is false, yet the five numbers are stored: 144
  // / 72 = 2 and 300 / 300 = 1.
  EXPECT_FALSE(filter::storePicture(record, {144, 300}, {0, 300}, color_mode::kGrayscale, [] { return nullptr; }));
  EXPECT_EQ(record->numbers, (std::map<GUID, double>{{kColorMode, color_mode::kGrayscale},
                                                     {kHorizontalResolution, 72},
                                                     {kVerticalResolution, 300},
                                                     {kWidth, 2},
                                                     {kHeight, 1}}));
}

class RecordWithEarlyResult final : public ComObject<IReadAheadHolder> {
 public:
  explicit RecordWithEarlyResult(CInterfacePtr<IReadAhead> work) : work_(std::move(work)) {}
  IReadAhead* PeekReadAhead() override { return work_; }

 private:
  const CInterfacePtr<IReadAhead> work_;
};

TEST(EarlyResult, IsGivenOnceAndOnlyForItsAssetAndKind) {
  const auto asset = memoryAsset(u"a", {});
  // The unique_ptr makes the lambda movable but not copyable, so newReadAhead has to take such
  // work as well.
  const auto work = filter::newReadAhead(asset, [owned = std::make_unique<int>(7)] { return std::optional(*owned); });
  const auto record = makeObject<RecordWithEarlyResult>(work);
  EXPECT_FALSE(filter::takeReadAhead<int>(record, asset)) << "before it has run";
  work->Run();
  // An asset of the same name is still another asset. Neither this failed attempt nor the next
  // uses up the result, which the right request then takes once.
  EXPECT_FALSE(filter::takeReadAhead<int>(record, memoryAsset(u"a", {})));
  EXPECT_FALSE(filter::takeReadAhead<unsigned>(record, asset));
  EXPECT_EQ(filter::takeReadAhead<int>(record, asset), 7);
  EXPECT_FALSE(filter::takeReadAhead<int>(record, asset));
}

}  // namespace
