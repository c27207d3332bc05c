// Pictures that ffmpeg encoded, decoded here, and held against those that ffmpeg decodes.
#include <cmath>

#include "base/values/value_objects.h"
#include "plugins/sdk/video/h263_picture.h"
#include "plugins/sdk/video/video_reader.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace std::string_literals;
using Arguments = std::vector<std::string>;

// Runs the ffmpeg tool for both sides of a comparison: encode() makes the file to decode, and
// planesByFFmpeg() the samples to expect. Both write into the temporary folder of the test.
class VideoFramesTest : public testing::Test {
 protected:
  /// Two seconds of a moving test picture.
  std::string encode(const std::string& size, Arguments arguments, const std::string& name) {
    const std::string path = folder_ / name;
    Arguments command = {"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i", "testsrc2=d=2:s=" + size};
    // They stand behind the input, so ffmpeg applies them to the output.
    command.insert(command.end(), arguments.begin(), arguments.end());
    // For each format of a bare stream, newer versions of ffmpeg take only the codec that gave it its name.
    if (!name.ends_with(".flv")) command.insert(command.end(), {"-f", "rawvideo"});
    command.push_back(path);
    runTool(command);
    return path;
  }

  /// Y, Cb and Cr of the key frames as ffmpeg decodes them, all of the picture's size.
  std::string planesByFFmpeg(const std::string& path) {
    // Each call overwrites the same file, so the samples are returned as bytes and not as a path.
    const std::string planes = folder_ / "planes.yuv";
    // Only key frames are decoded, so frame n of the result is the key frame n of the stream.
    // Colour is brought to full size by repeating samples, not by blending them, which would
    // differ from planes that are filled by repetition.
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-y", "-skip_frame", "nokey", "-i", path, "-vsync", "0", "-sws_flags",
             "neighbor", "-pix_fmt", "yuv444p", "-f", "rawvideo", planes});
    return readTestFile(planes);
  }

  TempFolder folder_;
};

/// Decibels, over all three planes of that frame.
double likeness(const VideoPlanes& planes, media::Size size, std::string_view expected, size_t frame) {
  double errors = 0;
  size_t i = 0;
  // The expected frames follow each other without gaps: at 176x144 each takes 3 * 25344 = 76032
  // bytes.
  expected.remove_prefix(frame * size.area() * planes.samples.size());
  for (const auto& plane : planes.samples) {
    for (size_t y = 0; y < size.height; ++y) {
      for (size_t x = 0; x < size.width; ++x, ++i) {
        // The rows of our planes are `planes.width` apart, which may be more than the picture's
        // width, while `i` runs through the expected samples without gaps. Our samples may lie
        // outside a byte's range and are clamped first.
        const double ours = std::clamp<int>(plane[y * planes.width + x], 0, 255);
        errors += std::pow(ours - static_cast<uint8_t>(expected.at(i)), 2);
      }
    }
  }
  // Equal planes would divide by zero, so 100 stands for them. The 40 that the tests ask for means
  // a mean squared error below 65025 / 10000, about 6.5.
  return errors == 0 ? 100 : 10 * std::log10(255.0 * 255 * static_cast<double>(i) / errors);
}

TEST_F(VideoFramesTest, DecodesKeyFramesOfMpeg) {
  struct Case {
    std::string name;
    std::string size;
    Arguments arguments;
  };
  // 178x146 is no multiple of 16, so the last macroblocks reach beyond the picture. The other
  // cases change how coefficients are coded: their precision, table, scale, order and colour
  // format.
  const Case cases[] = {
      {"1.m1v", "176x144", {"-c:v", "mpeg1video", "-q:v", "2"}},
      {"odd.m1v", "178x146", {"-c:v", "mpeg1video", "-q:v", "9"}},
      {"2.m2v", "176x144", {"-c:v", "mpeg2video", "-q:v", "2"}},
      {"precise.m2v", "178x146", {"-c:v", "mpeg2video", "-q:v", "2", "-dc", "10", "-intra_vlc", "1"}},
      {"scale.m2v", "176x144", {"-c:v", "mpeg2video", "-q:v", "12", "-non_linear_quant", "1", "-qmax", "28"}},
      {"colour.m2v", "176x144", {"-c:v", "mpeg2video", "-pix_fmt", "yuv422p", "-q:v", "2"}},
      {"scan.m2v", "176x144", {"-c:v", "mpeg2video", "-q:v", "2", "-alternate_scan", "1"}},
  };
  for (const auto& [name, size, arguments] : cases) {
    SCOPED_TRACE(name);
    const std::string path = encode(size, arguments, name);
    const std::string expected = planesByFFmpeg(path);
    // By default ffmpeg makes 25 pictures a second and a key frame every 12, so these lie at 0,
    // 0.48 and 0.96. Second 1 accepts pictures from 0.6 on and gets the one at 0.96, which is
    // number 2: hence `seconds * 2`.
    for (const int seconds : {0, 1}) {
      CMpegVideo video(openFileStream(path));
      ASSERT_TRUE(video.DecodeMpegVideoFrame(seconds));
      const media::Size decoded{video.sequence().width, video.sequence().height};
      EXPECT_EQ(size, std::to_string(decoded.width) + 'x' + std::to_string(decoded.height));
      // takePlanes moves the planes out, so it can serve only once for each decoded picture.
      EXPECT_GT(likeness(video.takePlanes(), decoded, expected, seconds * 2), 40);
    }
  }
}

TEST_F(VideoFramesTest, DecodesKeyFramesOfH263) {
  // The first two sizes are standard formats of H.263. 324x244 is not, and needs the extended
  // header that h263p writes; it is no multiple of 16 either. A small -ps makes the encoder put
  // resynchronisation points within the pictures.
  const std::pair<std::string, Arguments> cases[] = {
      {"352x288", {"-c:v", "h263", "-q:v", "3"}},
      {"704x576", {"-c:v", "h263", "-q:v", "8", "-ps", "400"}},
      {"324x244", {"-c:v", "h263p", "-q:v", "3"}},
      {"352x288", {"-c:v", "h263p", "-q:v", "3", "-structured_slices", "1", "-ps", "400", "-umv", "1"}},
  };
  for (const auto& [size, arguments] : cases) {
    SCOPED_TRACE(testing::PrintToString(arguments));
    const std::string path = encode(size, arguments, "clip.h263");
    const std::string expected = planesByFFmpeg(path);
    for (const int seconds : {0, 1}) {
      const auto stream = openFileStream(path);
      // The search only answers where a picture starts; decoding begins there on the same stream.
      CH263Picture picture(stream, SeekH263Picture(stream, seconds));
      ASSERT_TRUE(picture.DecodeH263Picture());
      EXPECT_GT(likeness(picture.planes(), picture.size(), expected, seconds * 2), 40);
    }
  }
}

TEST_F(VideoFramesTest, DecodesKeyFramesOfFlashVideo) {
  for (const std::string size : {"178x146", "352x288"}) {
    SCOPED_TRACE(size);
    const std::string path = encode(size, {"-c:v", "flv", "-q:v", "2"}, "clip.flv");
    // The mark of a key frame in this codec, and then the start code.
    const size_t place = readTestFile(path).find("\x12\0\0\x84"s);
    ASSERT_NE(place, std::string::npos);
    // One byte on, behind the mark, the picture's own start code begins.
    CH263Picture picture(openFileStream(path), place + 1);
    ASSERT_TRUE(picture.DecodeSparkPicture());
    EXPECT_GT(likeness(picture.planes(), picture.size(), planesByFFmpeg(path), 0), 40);
  }
}

/// Where each picture starts, or whatever else has such a start code.
std::vector<size_t> findPictures(const std::string& bytes, std::string_view startCode) {
  std::vector<size_t> places;
  // Goes on one byte behind each find, so codes that overlap are found too.
  for (size_t at = bytes.find(startCode); at != bytes.npos; at = bytes.find(startCode, at + 1)) places.push_back(at);
  return places;
}

/// Some streams have only pictures that are predicted from others. What stands alone in them is shown.
TEST_F(VideoFramesTest, ReadsPredictedPictures) {
  const Arguments cases[] = {
      {"-c:v", "mpeg1video", "-bf", "2"},
      {"-c:v", "mpeg2video", "-bf", "2", "-flags", "+ildct+ilme", "-pix_fmt", "yuv422p"},
  };
  for (const auto& arguments : cases) {
    SCOPED_TRACE(testing::PrintToString(arguments));
    const std::string bytes = readTestFile(encode("176x144", arguments, "clip.m2v"));
    const auto pictures = findPictures(bytes, "\0\0\x01\0"s);
    for (size_t i = 0; i < 12; ++i) {
      // From one picture's start code to the next, so headers that lie between the two are carried
      // along.
      const std::string picture = bytes.substr(pictures[i], pictures[i + 1] - pictures[i]);
      // All that comes before the first group: the sequence header and its extensions, without
      // which no picture can be decoded.
      const std::string headers = bytes.substr(0, bytes.find("\0\0\x01\xB8"s));
      // The zeros are longer than the picture, which puts it in the second half of the stream.
      // Second 5 lies behind the end, so the search falls back to a picture from that half, and
      // takes one of any type when none stands alone.
      CMpegVideo video(newMemoryStream(bytesOf(headers + std::string(picture.size() + 99, '\0') + picture)));
      EXPECT_TRUE(video.DecodeMpegVideoFrame(5)) << i;
    }
  }
  for (const std::string codec : {"h263", "h263p"}) {
    SCOPED_TRACE(codec);
    const std::string bytes = readTestFile(encode("176x144", {"-c:v", codec, "-umv", "1"}, "clip.h263"));
    const auto stream = newMemoryStream(bytesOf(bytes));
    const auto pictures = findPictures(bytes, "\0\0\x80"s);
    // Here each place is given directly, so no search has to accept the predicted pictures.
    for (size_t i = 0; i < 12; ++i) EXPECT_TRUE(CH263Picture(stream, pictures[i]).DecodeH263Picture()) << i;
  }
}

/// Tells in each slice which details another stream holds: none.
std::string withPartitions(const std::string& video) {
  constexpr uint32_t kNone = 0x7F;
  constexpr size_t kCodeBytes = 4;
  auto units = findPictures(video, "\0\0\1"s);
  // The end of the video closes the last unit, as the next start code does for the others.
  units.push_back(video.size());
  std::string parted;
  for (size_t i = 0; i + 1 < units.size(); ++i) {
    const std::string unit = video.substr(units[i], units[i + 1] - units[i]);
    const auto code = static_cast<uint8_t>(unit[3]);
    const bool isSlice = code >= mpeg::kFirstSlice && code <= mpeg::kLastSlice;
    parted += isSlice ? unit.substr(0, kCodeBytes) : unit;
    // Behind the sequence extension, whose number is 1, goes one with number 5, which announces
    // the partitions. Without it the bits added to the slices would be read as part of their usual
    // header.
    if (code == mpeg::kExtension && unit[kCodeBytes] >> 4 == 1) parted += "\0\0\1\xB5\x50\0"s;
    if (!isSlice) continue;
    uint32_t bits = kNone;
    // Puts seven one bits before the slice and moves the rest along. The bytes 12 34 become FE 24
    // and so on: 7F12 >> 7 is FE, the low seven bits of 12 are carried, and 1234 >> 7 is 24. The
    // zero byte at the end pushes out the last seven bits.
    for (const char byte : unit.substr(kCodeBytes) + '\0') {
      bits = (bits & 0x7F) << 8 | static_cast<uint8_t>(byte);
      parted += static_cast<char>(bits >> 7);
    }
  }
  return parted;
}

TEST_F(VideoFramesTest, DecodesTheMainOneOfTwoPartitions) {
  const std::string path = encode("176x144", {"-c:v", "mpeg2video", "-q:v", "2"}, "clip.m2v");
  CMpegVideo video(newMemoryStream(bytesOf(withPartitions(readTestFile(path)))));
  ASSERT_TRUE(video.DecodeMpegVideoFrame(0));
  // The second partition holds nothing, so the picture must match what ffmpeg makes of the
  // unchanged file.
  EXPECT_GT(likeness(video.takePlanes(), {176, 144}, planesByFFmpeg(path), 0), 40);
}

}  // namespace
