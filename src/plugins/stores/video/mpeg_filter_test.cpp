/*
 * Encodes short test videos with ffmpeg, hands their bytes to the filter from memory and checks
 * the record that comes back. encode() leaves the file in a temporary folder and returns its
 * bytes, and probe() measures that same file with ffprobe, so it has to follow encode(). Every
 * read() loads the filter with the shared options_, so options saved in a test hold for the reads
 * after it.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

#include "platform/system/process.h"
#include "plugins/sdk/video/video_reader.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/filter/filter_options.h"
#include "plugins/stores/video/video_fields.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace movie_field_uid;
using namespace record_field_uid;
using namespace video_field_uid;
using Arguments = std::vector<std::string>;

class VideoFilter : public testing::Test {
 protected:
  // The default video is three seconds of red and three of lime, as long as the sine tone. The
  // options come after the inputs, so that ffmpeg applies them to the output, and "1:a" can only
  // be mapped when there is sound.
  std::string encode(const std::string& name, const Arguments& options, bool withSound = true,
                     const std::string& video = "color=red:352x288:25:3[a];color=lime:352x288:25:3[b];[a][b]concat") {
    Arguments command = {"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i", video};
    if (withSound) command.insert(command.end(), {"-f", "lavfi", "-i", "sine=r=44100:d=6"});
    command.insert(command.end(), options.begin(), options.end());
    command.push_back(folder_ / name);
    runTool(command);
    return folder_.read(name);
  }
  struct Probed {
    double width = 0;  ///< With square pixels.
    double height = 0;
    double duration = 0;  ///< This and the next are 0 when ffprobe cannot tell.
    double bitRate = 0;
  };
  Probed probe(const std::string& name) const {
    const auto output = platform::runForOutput({"ffprobe", "-v", "error", "-select_streams", "v:0", "-show_entries",
                                                "stream=width,height,sample_aspect_ratio:format=duration,bit_rate",
                                                "-of", "flat", folder_ / name});
    const std::string text = output ? output->output : std::string();
    // Reads the number after "key=", and a divisor if a slash or colon follows: "16:15" gives
    // 1.0667. A missing key or "N/A" leaves the number 0 and the divisor 1, so the result is 0.
    const auto valueOf = [&](const std::string& key) {
      const size_t found = text.find(key + '=');
      std::string value = found == text.npos ? std::string() : text.substr(found + key.size() + 1);
      std::erase(value, '"');
      double number = 0;
      double divisor = 1;
      char sign = 0;
      std::istringstream stream(value);
      if (stream >> number && stream.get(sign) && (sign == '/' || sign == ':')) stream >> divisor;
      return number / divisor;
    };
    // An aspect of 16:15 makes 720 stored pixels 768 wide. An unknown aspect counts as square.
    const double aspect = valueOf("sample_aspect_ratio");
    return {valueOf("width") * (aspect > 0 ? aspect : 1), valueOf("height"), valueOf("duration"), valueOf("bit_rate")};
  }
  CInterfacePtr<NotingRecord> read(const std::string& name, std::string_view bytes) const {
    return readWith(loadFilter(CLSID_MPEGFilter, options_), memoryAsset(CXString(name), bytesOf(bytes)));
  }

  const TempFolder folder_;
  const CInterfacePtr<MemoryOptions> options_ = makeObject<MemoryOptions>();
};

TEST_F(VideoFilter, TellsTheMeasuresOfEveryFormatAsFfprobeDoes) {
  struct Case {
    std::string name;
    Arguments options;
    std::string format;
    bool hasSound = true;
  };
  const Case cases[] = {
      {"a.mp4", {}, "MPEG Video"},
      {"a.mov", {}, "QuickTime Movie"},
      {"a.avi", {"-c:v", "mpeg4"}, "AVI Video"},
      {"a.flv", {}, "Flash Video"},
      {"1.mpg", {"-c:v", "mpeg1video"}, "MPEG Video"},
      {"2.mpg", {"-c:v", "mpeg2video"}, "MPEG Video"},
      {"a.ts", {"-c:v", "mpeg2video"}, "MPEG Video"},
      {"new.ts", {"-c:v", "libx264"}, "MPEG Video"},
      {"a.m2v", {"-c:v", "mpeg2video"}, "MPEG Video", false},
      {"a.mxf", {"-c:v", "mpeg2video", "-ar", "48000"}, "MXF Video"},
      {"a.3gp", {"-c:v", "h263", "-ar", "8000", "-ac", "1", "-c:a", "aac"}, "3GPP Video"},
      {"a.dv", {"-s", "720x576", "-ar", "48000", "-ac", "2"}, "DV Video"},
      {"a.swf", {}, "Flash Animation"},
      {"a.rm", {"-ac", "1"}, "RealMedia Video"},
      {"a_352x288_25.yuv", {"-f", "rawvideo", "-pix_fmt", "yuv420p"}, "Raw YUV Video", false},
  };
  for (const auto& [name, options, format, hasSound] : cases) {
    SCOPED_TRACE(name);
    const auto record = read(name, encode(name, options, hasSound));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kFileFormat], CXString(format));
    // Raw YUV has no header for ffprobe to read, so its size is given here, as it stands in the
    // file name.
    const Probed probed = name.ends_with(".yuv") ? Probed{352, 288} : probe(name);
    // The record holds inches at 72 pixels each: 352 pixels are about 4.89, and multiplying by 72
    // brings them back.
    EXPECT_NEAR(record->numbers[kWidth] * 72, probed.width, 0.01);
    EXPECT_NEAR(record->numbers[kHeight] * 72, probed.height, 0.01);
    EXPECT_NEAR(record->numbers[kFrameRate], 25, 0.01);
    EXPECT_NEAR(record->numbers[kDuration], probed.duration > 0 ? probed.duration : 6, 0.1);
    // The record counts kilobits and ffprobe bits per second. They are compared only where both
    // know the rate.
    if (const double total = record->numbers[kTotalBitRate]; total > 0 && probed.bitRate > 0) {
      EXPECT_NEAR(total, probed.bitRate / 1000, 1);
    }
    // Red is expected, so the thumbnail has to come from the first three seconds.
    const auto pixel = ReadPixels(record->pictures[kThumbnail]).at(80, 70);
    EXPECT_GT(pixel[0], 180);
    EXPECT_LT(pixel[1], 90);
  }
}

TEST_F(VideoFilter, RefusesWhatIsNoVideo) {
  // Maps only the tone, so the result is an MP4 file without any video.
  const std::string sound = encode("a.mp4", {"-map", "1:a"});
  EXPECT_FALSE(read("a.mp4", sound));
  EXPECT_FALSE(read("a.m4b", sound));
  const std::string stream = encode("a.mpg", {});
  // The same MPEG bytes are refused under one extension and accepted under another, so the name
  // can rule a file out before its contents count.
  EXPECT_FALSE(read("a.TMP", stream));
  EXPECT_TRUE(read("a.txt", stream)) << "known by its first bytes";
  // This is a real video, but not one for this filter.
  EXPECT_FALSE(read("a.wmv", encode("a.wmv", {})));
  EXPECT_FALSE(read("a.mov", "no movie at all"));
}

TEST_F(VideoFilter, KnowsH263ByItsFirstBytes) {
  const auto record = read("a.bin", encode("a.h263", {"-c:v", "h263"}, false));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kFileFormat], u"H.263 Video");
  // The source has 25 frames per second, but 29.97 is expected, the picture clock of H.263. The
  // comparison is exact, so 30000/1001 would not pass.
  EXPECT_EQ(record->numbers[kFrameRate], 29.97);
  EXPECT_GT(ReadPixels(record->pictures[kThumbnail]).at(80, 70)[0], 180);
}

TEST_F(VideoFilter, TakesTheThumbnailWhereItIsTold) {
  const std::string black = "color=black:352x288:25:2[a];color=lime:352x288:25:2[b];[a][b]concat";
  // Black lasts only the first half second. With the default options the thumbnail must come from
  // the red behind it.
  const std::string dark =
      encode("a.mp4", {}, false, "color=black:352x288:25:0.5[a];color=red:352x288:25:3[b];[a][b]concat");
  const auto colourOf = [&](const std::string& bytes) {
    return ReadPixels(read("a.mp4", bytes)->pictures[kThumbnail]).at(80, 70);
  };
  EXPECT_GT(colourOf(dark)[0], 180) << "a black start shows nothing";
  const std::string late = encode("b.mp4", {}, false, black);
  // Saved only after the first check, which needs the defaults. Second 3 lies within the lime
  // part, which runs from 2 to 4.
  kVideoFilterOptions.save(options_, {.thumbnailAtStart = false, .thumbnailSeconds = 3});
  EXPECT_GT(colourOf(late)[1], 180);
}

}  // namespace
