/*
 * Checks the metafile filter through a loaded filter and assets in memory, and calls the header
 * reader directly where its numbers are what matters. The input comes from two drawings; the other
 * cases are made by cutting or overwriting bytes of them, so the offsets used here follow the
 * layout of the file headers.
 */
#include "plugins/filters/metafile/metafile_info.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace record_field_uid;

std::vector<uint8_t> fixture(const std::string& name) {
  const std::string file = readTestFile(METAFILE_FIXTURES "/" + name);
  return {file.begin(), file.end()};
}

// In inches, the unit of the widths and heights compared below.
constexpr double kCentimetre = 1 / 2.54;

TEST(WmfFilter, StoresSizeAndPictureOfEachKind) {
  const auto placeable = fixture("drawing.wmf");
  const auto enhanced = fixture("drawing.emf");
  // Without its leading header a placeable file is a plain one, which tells no size of its own;
  // 640 by 480 pixels at 96 per inch are expected for it.
  const std::vector<uint8_t> plain(placeable.begin() + kPlaceableHeaderSize, placeable.end());
  struct Case {
    std::vector<uint8_t> file;
    CXString format;
    double width;
    double height;
    uint32_t thumbnailHeight;
    uint32_t previewWidth;
  };
  const auto filter = loadFilter(CLSID_WmfReader);
  // Twelve centimetres are 12 / 2.54 * 96 = 453.5 pixels, cut to 453. The thumbnail is 256 wide
  // and 256 * 8 / 12 = 170.7, cut to 170, high.
  for (const Case& each : {Case{plain, u"Windows Metafile", 640 / 96.0, 5, 192, 640},
                           Case{enhanced, u"Enhanced Metafile", 12 * kCentimetre, 8 * kCentimetre, 170, 453},
                           Case{placeable, u"Placeable Metafile", 12 * kCentimetre, 8 * kCentimetre, 170, 453}}) {
    SCOPED_TRACE(each.format.toUtf8());
    // The name has no extension, so the kind must be found in the content.
    const auto asset = memoryAsset(u"any name", each.file);
    const auto record = readWith(filter, asset);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kFileFormat], each.format);
    EXPECT_NEAR(record->numbers[kWidth], each.width, 0.001);
    EXPECT_NEAR(record->numbers[kHeight], each.height, 0.001);
    EXPECT_EQ(record->numbers[kHorizontalResolution], 96);
    EXPECT_EQ(record->numbers[kColorMode], color_mode::kColor);
    const ReadPixels thumbnail(record->pictures[kThumbnail]);
    EXPECT_EQ(thumbnail.width, 256u);
    EXPECT_EQ(thumbnail.height, each.thumbnailHeight);
    EXPECT_EQ(thumbnail.at(50, 40), (std::vector<uint8_t>{0xC0, 0, 0})) << "the red box";

    CInterfacePtr<IPixmap> preview;
    for (int32_t format = 0; format < 3 && !preview; ++format) {
      filter->GetAssetObject(asset, format, IPixmap::kIID, 0, 0, preview.outVoid());
    }
    EXPECT_EQ(ReadPixels(preview).width, each.previewWidth);
  }
}

TEST(WmfFilter, RefusesWrongLengthsAndEmptyDrawings) {
  const auto filter = loadFilter(CLSID_WmfReader);
  const auto placeable = fixture("drawing.wmf");
  std::vector<uint8_t> cut(placeable.begin() + kPlaceableHeaderSize, placeable.end() - 2);
  EXPECT_FALSE(readWith(filter, memoryAsset(u"a.wmf", cut)));
  auto withoutUnits = placeable;
  // These two bytes of the placeable header are the units per inch, without which its bounds give
  // no size.
  withoutUnits[14] = withoutUnits[15] = 0;
  EXPECT_FALSE(readWith(filter, memoryAsset(u"a.wmf", withoutUnits)));
  auto flat = fixture("drawing.emf");
  // The right edge of the frame: at zero it leaves the drawing no width.
  std::fill_n(&flat[32], 4, uint8_t{0});
  EXPECT_FALSE(readWith(filter, memoryAsset(u"a.emf", flat)));
}

TEST(WmfFilter, ScalesDownWhatClaimsToBeHuge) {
  auto enhanced = fixture("drawing.emf");
  // The right and bottom edges count hundredths of a millimetre, so INT32_MAX is about 845,000
  // inches.
  storeValue<int32_t>(&enhanced[32], INT32_MAX);
  storeValue<int32_t>(&enhanced[36], INT32_MAX);
  tMetafileInfo info;
  ASSERT_TRUE(ReadMetafileInfo(newMemoryStream(enhanced), MetafileKind::kEnhanced, &info));
  EXPECT_GT(info.width, 800000);
  EXPECT_LT(int64_t{info.pixelWidth} * info.pixelHeight, 32 << 20);

  // The program's name ends at the first zero; one that lies outside the file is left out.
  const std::u16string text(u"Draw\0Harbour\0", 13);
  // Taken before the text is appended, so it is the offset where the text begins.
  const auto end = static_cast<uint32_t>(enhanced.size());
  enhanced.insert(enhanced.end(), bytesOf(text).begin(), bytesOf(text).end());
  for (const auto& [length, expected] : {std::pair(13u, u"Draw"), std::pair(0x7FFFFFFFu, u"")}) {
    storeValue<uint32_t>(&enhanced[60], length);
    storeValue<uint32_t>(&enhanced[64], end);
    ASSERT_TRUE(ReadMetafileInfo(newMemoryStream(enhanced), MetafileKind::kEnhanced, &info));
    EXPECT_EQ(info.description, expected);
  }
}

}  // namespace
