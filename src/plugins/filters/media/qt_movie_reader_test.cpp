/*
 * Runs the media filter on pictures, movies and sounds that the tests make themselves, and checks
 * the fields, pixels and errors that come out. Most tests go through read(), which loads the
 * filter and yields a record, or null if the asset was turned down. Those that call GetAssetObject
 * need a format number, which is the position of the format in the media layer's table. The assets
 * live in memory, and their names matter because the filter goes by the extension first.
 */
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/plugins/field_support.h"
#include "interfaces/plugins/shared_findings.h"
#include "platform/media/formats.h"
#include "plugins/filters/media/qt_graphic.h"
#include "plugins/sdk/media/qt_movie.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using Bytes = std::vector<uint8_t>;

CInterfacePtr<NotingRecord> read(IAssetAccess* asset) { return readWith(loadFilter(CLSID_QtMovieReader), asset); }

TEST(MediaFilter, GivesSizeModeAndAnUprightThumbnailInEveryFormat) {
  for (const std::string format : {"jpg", "png", "tif", "gif", "bmp", "psd", "tga", "sgi", "pict"}) {
    SCOPED_TRACE(format);
    const auto record =
        read(memoryAsset("a." + format, makePicture(quadrantArguments(6000, 600) + " -orient TopLeft", format)));
    ASSERT_TRUE(record);
    // Size times resolution gives back the pixels, whatever resolution the format has stored. The
    // tolerance leaves room for rounding.
    EXPECT_NEAR(record->numbers[kWidth] * record->numbers[kHorizontalResolution], 6000, 0.01);
    EXPECT_NEAR(record->numbers[kHeight] * record->numbers[kVerticalResolution], 600, 0.01);
    EXPECT_EQ(record->numbers[kColorMode], color_mode::kColor);
    EXPECT_FALSE(record->texts[kFileFormat].isEmpty());
    const ReadPixels thumbnail(record->pictures[kThumbnail]);
    ASSERT_EQ(thumbnail.width, 256u);
    // At 256 pixels wide the thumbnail is about 26 high, so the two points lie in the upper and
    // lower left quarters. A thumbnail standing on its head would swap red and blue.
    EXPECT_LT(largestDifference(thumbnail.at(60, 4), Bytes{255, 0, 0}), 12);
    EXPECT_LT(largestDifference(thumbnail.at(60, 20), Bytes{0, 0, 255}), 12);
  }
}

TEST(MediaFilter, GreyComesWithWhiteAsZeroAndPreviewsAreLimited) {
  // 8190 is twice the limit of 4095, so the 20 rows shrink to about 10 and the point (9, 5) still
  // lies inside. The capital letters check that the case of an extension doesn't matter.
  const auto asset = memoryAsset(u"A.JPEG", makePicture("-size 8190x20 xc:black -type Grayscale", "jpg"));
  const auto record = read(asset);
  ASSERT_TRUE(record);
  EXPECT_EQ(record->numbers[kColorMode], color_mode::kGrayscale);
  CInterfacePtr<IPixmap> preview;
  // Format 0 has to be the one with the extension "jpeg"; if the table is reordered, this call
  // fails.
  ASSERT_OK(loadFilter(CLSID_QtMovieReader)->GetAssetObject(asset, 0, IPixmap::kIID, 0, 0, preview.outVoid()));
  const ReadPixels pixels(preview);
  EXPECT_EQ(pixels.width, 4095u);
  // One byte per pixel, and black is 255 because white is zero.
  EXPECT_EQ(pixels.at(9, 5), Bytes{255});
}

TEST(MediaFilter, DrawsAPictFileOfShapes) {
  ByteWriter pict(ByteOrder::kBig);
  // The drawing is 600 wide and 300 high, and its left half is red. In the 256x128 thumbnail the
  // edge lies at x = 128, between the two points checked below.
  pict.zeros(512).u16(0).u16(0).u16(0).u16(300).u16(600).u16(0x0011).u16(0x02FF).u16(0x0C00).zeros(24);
  pict.u16(0x1A).u16(0xFFFF).u16(0).u16(0).u16(0x31).u16(0).u16(0).u16(300).u16(300).u16(0xFF);
  const Bytes whole = pict.take();
  Bytes cutOff = whole;
  // Each byte goes in just before the last two, so the four keep their order. The file now ends
  // with a second 0x31 that has only four bytes after it, where the first one has eight.
  for (const int byte : {0, 0x31, 0, 0}) cutOff.insert(cutOff.end() - 2, static_cast<uint8_t>(byte));
  for (const Bytes& file : {whole, cutOff}) {
    const auto asset = memoryAsset(u"a.pict", file);
    const auto record = read(asset);
    ASSERT_TRUE(record);
    const ReadPixels thumbnail(record->pictures[kThumbnail]);
    EXPECT_EQ(std::pair(thumbnail.width, thumbnail.height), std::pair(256u, 128u));
    EXPECT_EQ(thumbnail.at(100, 60), (Bytes{255, 0, 0}));
    EXPECT_EQ(thumbnail.at(200, 60), (Bytes{255, 255, 255}));
    CInterfacePtr<IPixmap> every;
    // Both pointers lead into the same table, so their distance is the format number.
    const auto format = static_cast<int32_t>(media::formatForExtension("pict") - media::formats().data());
    const HRESULT result =
        loadFilter(CLSID_QtMovieReader)
            ->GetAssetObject(asset, format, IPixmap::kIID, kEveryPixel, kEveryPixel, every.outVoid());
    EXPECT_EQ(SUCCEEDED(result), file == whole) << "a new file would lack what is cut off";
    EXPECT_EQ(every ? ReadPixels(every).width : 0, file == whole ? 600u : 0);
  }
}

TEST(MediaFilter, TheMorePagesOfAFaxCanBeSelected) {
  const auto asset = memoryAsset(
      u"a.tif", makePicture("-size 40x20 xc:black -size 30x50 xc:white -size 10x10 xc:black -type Grayscale", "tiff"));
  const auto filter = loadFilter(CLSID_QtMovieReader);
  int32_t format = 0;
  // The counter goes up once more after the match, so the number wanted is format - 1. If no
  // format had this extension, the failing call past the last one would end the test.
  for (CXString extension; extension != u"tif"; ++format) ASSERT_OK(filter->GetFormatExtension(format, &extension));
  CInterfacePtr<IPixmap> preview;
  ASSERT_OK(filter->GetAssetObject(asset, format - 1, IPixmap::kIID, 0, 0, preview.outVoid()));
  const auto pages = preview.as<IMultiPage>();
  ASSERT_TRUE(pages);
  uint32_t count = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  EXPECT_OK(pages->GetPageCount(&count));
  EXPECT_OK(pages->GetMaxPageSize(&width, &height));
  // The width comes from the first page and the height from the second.
  EXPECT_EQ(std::tuple(count, width, height), std::tuple(3u, 40u, 50u));
  // GetMaxPageSize has been through all the pages, yet the first one must still be shown.
  EXPECT_EQ(ReadPixels(preview).width, 40u);
  EXPECT_OK(pages->SetPage(1));
  // The pages are 0 to 2. After the failure page 1 must go on answering, with its width of 30 and
  // its white as 0.
  EXPECT_EQ(pages->SetPage(3), E_FAIL);
  EXPECT_EQ(ReadPixels(preview).width, 30u);
  EXPECT_EQ(ReadPixels(preview).at(9, 5), Bytes{0});

  // With a single page the pixmap is handed out directly, without the paged picture around it.
  ASSERT_OK(filter->GetAssetObject(memoryAsset(u"a.tif", makePicture("-size 8x8 xc:black", "tiff")), format - 1,
                                   IPixmap::kIID, 0, 0, preview.outVoid()));
  EXPECT_FALSE(preview.as<IMultiPage>());
}

TEST(MediaFilter, ReportsDamageButNotAForeignExtension) {
  const Bytes junk(100, 7);
  // The extension turns this file down before anything is decoded, so no error may be left. The
  // same bytes named .jpg do reach the decoder and must report it.
  EXPECT_FALSE(read(memoryAsset(u"a.doc", junk)));
  EXPECT_EQ(pendingErrorCode(), 0);
  const ErrorKeeper keep;
  EXPECT_FALSE(read(memoryAsset(u"a.jpg", junk)));
  EXPECT_TRUE(isPendingError(MediaFilterError::kPictureUnreadable));
  uerIgnoreError();
}

TEST(MediaFilter, NamesAllItsFields) {
  const auto fields = loadFilter(CLSID_QtMovieReader).as<IFieldSupport>();
  int32_t index = 0;
  for (GUID uid; SUCCEEDED(fields->GetFieldUID(index, &uid)); ++index) {
    bool found = false;
    CXString name;
    EXPECT_TRUE(SUCCEEDED(fields->GetFieldName(uid, 0, &found, &name)) && found) << index;
  }
  // The loop stops at the first index without a field, so this is the number of fields. It has to
  // follow every change to the field list.
  EXPECT_EQ(index, 17);
}

// A record that can also carry what one filter found out for the next. It holds a reference, so
// the findings live as long as the record or until others replace them.
class SharingRecord final : public ComDerived<NotingRecord, ISharedFindings> {
 public:
  void SetFindings(IUnknown* findings) override { findings_ = findings; }
  IUnknown* PeekFindings() override { return findings_; }

 private:
  CInterfacePtr<IUnknown> findings_;
};

TEST(MediaFilter, OpensNoMovieThatAnotherFilterHasRead) {
  const TempFolder folder;
  runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "color=red:s=144x72:d=2", "-metadata", "copyright=Ann",
           folder / "a.mov"});
  const auto movie = makeObject<CQTMovie>(nullptr, memoryAsset(u"a.mov", bytesOf(folder.read("a.mov"))));
  ASSERT_TRUE(movie->OpenMovie());

  // What cannot be opened any more shows who still tries.
  const auto asset = memoryAsset(u"a.mov", bytesOf("nothing"));
  const auto other = memoryAsset(u"a.mov", bytesOf("nothing"));
  const auto record = makeObject<SharingRecord>();
  record->pictures[kThumbnail] = nullptr;
  LeaveMovieSummary(record, asset, MovieSummary(*movie->OpenMovie()));
  const auto filter = loadFilter(CLSID_QtMovieReader);
  const auto format = static_cast<int32_t>(media::formatForExtension("mov") - media::formats().data());
  const ErrorSilencer silence;
  EXPECT_TRUE(FAILED(filter->GetAssetInformation(other, format, record)));
  EXPECT_OK(filter->GetAssetInformation(asset, format, record));
  EXPECT_EQ(record->texts[kCopyrightNotice], u"Ann");
  // 144 pixels at 72 to the inch make 2 inches.
  EXPECT_EQ(record->numbers[kWidth], 2);
}

TEST(MediaFilter, ReadsMoviesAndSounds) {
  const TempFolder folder;
  runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "color=red:s=144x72:d=2", "-metadata", "copyright=One\nTwo",
           folder / "a.mov"});
  // The two escaped characters are single bytes, not UTF-8, and must still arrive as the right
  // letters.
  runTool({"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "sine=d=1", "-metadata", "copyright=\xA9 M\xFCller",
           folder / "a.wav"});

  const auto movie = read(memoryAsset(u"a.mov", bytesOf(folder.read("a.mov"))));
  ASSERT_TRUE(movie);
  EXPECT_NEAR(movie->numbers[kDuration], 2, 0.1);
  EXPECT_EQ(movie->numbers[kWidth], 2);
  // The line break in the notice has become a space.
  EXPECT_EQ(movie->texts[kCopyrightNotice], u"One Two");
  EXPECT_LT(largestDifference(ReadPixels(movie->pictures[kThumbnail]).at(9, 9), Bytes{255, 0, 0}), 12);

  runTool({"ffmpeg", "-v", "error", "-i", folder / "a.mov", folder / "a.ts"});
  EXPECT_TRUE(read(memoryAsset(u"a.ts", bytesOf(folder.read("a.ts")))));
  // A transport stream repeats the byte G every 188 bytes. This text starts with one but has
  // another character at position 188, so it must not pass for a recording.
  EXPECT_FALSE(read(memoryAsset(u"a.ts", bytesOf(std::string(1000, 'G').replace(188, 1, "<")))));

  const auto sound = read(memoryAsset(u"a.wav", bytesOf(folder.read("a.wav"))));
  ASSERT_TRUE(sound);
  EXPECT_NEAR(sound->numbers[kDuration], 1, 0.1);
  // A sound has no size in the record, but it does get a thumbnail.
  EXPECT_FALSE(sound->numbers.contains(kWidth));
  EXPECT_EQ(sound->texts[kCopyrightNotice], u"\u00A9 M\u00FCller");
  EXPECT_EQ(ReadPixels(sound->pictures[kThumbnail]).width, 128u);
}

}  // namespace
