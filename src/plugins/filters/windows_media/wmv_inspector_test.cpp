#include "plugins/filters/windows_media/wmv_inspector.h"

#include "base/bytes/byte_writer.h"
#include "interfaces/fields/plug_in_fields.h"
#include "plugins/filters/windows_media/wmv_options.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace movie_field_uid;
using namespace record_field_uid;
using namespace sound_field_uid;
using namespace std::string_literals;
using Pixel = std::vector<uint8_t>;

CInterfacePtr<NotingRecord> read(std::string_view file, IOptions* options = nullptr, const CXString& name = u"a.WMV") {
  return readWith(loadFilter(CLSID_WmvInspector, options), memoryAsset(name, bytesOf(file)));
}

/// Two black seconds, then two red, then two green ones, with sound.
std::string makeClip() {
  const TempFolder folder;
  runTool({"ffmpeg",
           "-v",
           "error",
           "-f",
           "lavfi",
           "-i",
           "color=black:s=144x72:r=25:d=2",
           "-f",
           "lavfi",
           "-i",
           "color=red:s=144x72:r=25:d=2",
           "-f",
           "lavfi",
           "-i",
           "color=lime:s=144x72:r=25:d=2",
           "-f",
           "lavfi",
           "-i",
           "sine=d=6:r=22050",
           "-filter_complex",
           "[0][1][2]concat=n=3",
           "-metadata",
           "title=Clip",
           "-metadata",
           "author=Ana",
           "-metadata",
           "copyright=Me",
           "-c:v",
           "wmv2",
           "-g",
           "10",
           "-c:a",
           "wmav2",
           "-ac",
           "1",
           folder / "a.wmv"});
  return folder.read("a.wmv");
}

TEST(WindowsMediaFilter, MeasuresMoviesAndTakesTheChosenFrame) {
  const std::string clip = makeClip();
  const auto options = makeObject<MemoryOptions>();
  kWmvOptions.save(options, {.useFirstFrame = false, .seconds = 5});
  const auto record = read(clip, options);
  ASSERT_TRUE(record);
  EXPECT_NEAR(record->numbers[kDuration], 6, 0.1);
  EXPECT_NEAR(record->numbers[kFrameRate], 25, 0.01);
  EXPECT_EQ(record->numbers[kWidth], 2);
  EXPECT_EQ(record->numbers[kHeight], 1);
  EXPECT_EQ(record->numbers[kSampleRate], 22050);
  EXPECT_GT(record->numbers[kTotalBitRate], record->numbers[kAudioBitRate]);
  EXPECT_EQ(record->texts[kChannelMode], u"Mono");
  EXPECT_EQ(record->texts[kTitle], u"Clip");
  EXPECT_EQ(record->texts[kAuthor], u"Ana");
  EXPECT_EQ(record->texts[kCopyrightNotice], u"Me");
  EXPECT_EQ(record->texts[kVideoCodec], u"WMV2");
  EXPECT_FALSE(record->texts[kAudioCodec].isEmpty());
  EXPECT_LT(largestDifference(ReadPixels(record->pictures[kThumbnail]).at(70, 30), Pixel{0, 255, 0}), 30);

  // The first frame is black, and the one behind the end is the first.
  kWmvOptions.save(options, {.useFirstFrame = false, .seconds = 30});
  const auto poster = read(clip.substr(0, clip.size() / 2), options);
  ASSERT_TRUE(poster);
  EXPECT_EQ(ReadPixels(poster->pictures[kThumbnail]).width, 144u);
}

TEST(WindowsMediaFilter, DescribesMoviesThatCannotBePlayedByTheirHeader) {
  std::string clip = makeClip();
  const size_t data = clip.find("\x36\x26\xB2\x75\x8E\x66\xCF\x11");
  ASSERT_NE(data, clip.npos);
  const std::string unknown = clip.substr(0, data) + std::string(200, 'x');
  const auto record = read(unknown);
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kTitle], u"Clip");
  EXPECT_NEAR(record->numbers[kDuration], 6, 0.2);
  EXPECT_EQ(record->numbers[kWidth], 2);
  EXPECT_EQ(ReadPixels(record->pictures[kThumbnail]).at(5, 5), (Pixel{0, 0, 0}));
}

/// Values that cannot be read are passed over, and an object that is shorter than its own start ends the header.
TEST(WindowsMediaFilter, ReadsWhatItCanOfADamagedHeader) {
  constexpr GUID kApplication = "57E632E8-931C-47C4-B30F-3CBF7AC374C2"_guid;
  constexpr size_t kStart = 24;
  ByteWriter values;
  const auto add = [&](std::u16string_view name, const std::string& value) {
    values.u16(static_cast<uint16_t>(2 * name.size())).utf16(name).u16(0);
    values.u16(static_cast<uint16_t>(value.size())).text(value);
  };
  values.u16(3);
  add(u"Empty", "");
  add(u"Odd", "abc");
  add(u"Application", "P\0a\0"s);
  ByteWriter objects;
  objects.guid("D2D0A440-E307-11D2-97F0-00A0C95EA850"_guid).u64(kStart + values.size()).bytes(values.view());
  objects.guid("75B22633-668E-11CF-A6D9-00AA0062CE6C"_guid).u64(3).zeros(99);
  ByteWriter file;
  file.guid("75B22630-668E-11CF-A6D9-00AA0062CE6C"_guid).u64(kStart + 6 + objects.size()).u32(2).u8(1).u8(2);
  const auto bytes = file.bytes(objects.view()).zeros(99).take();
  const auto record = read(std::string(bytes.begin(), bytes.end()));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kApplication], u"Pa");
}

TEST(WindowsMediaFilter, GoesByExtensionAndSignature) {
  EXPECT_FALSE(read("abc", nullptr, u"a.mpg"));
  const auto playlist = read("<asx version=\"3.0\"/>", nullptr, u"a.asx");
  ASSERT_TRUE(playlist);
  EXPECT_EQ(playlist->texts.size(), 1u);
  EXPECT_EQ(playlist->numbers.size(), 0u);
  EXPECT_EQ(pendingErrorCode(), 0);
}

}  // namespace
