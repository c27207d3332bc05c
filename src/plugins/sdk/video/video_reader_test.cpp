#include "plugins/sdk/video/video_reader.h"

#include <cmath>

#include "plugins/sdk/video/video_kind.h"
#include "tests/support/filter_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace std::string_literals;
using Arguments = std::vector<std::string>;
using Color = std::vector<uint8_t>;

const Color kRed = {255, 0, 0};
const Color kGreen = {0, 255, 0};
/// The colours of small videos are meant for another standard than that of the conversion.
constexpr int kColourTolerance = 64;

/// Two seconds in red, then two in green, with a tone.
constexpr char kVideo[] = "color=red:176x144:25:2[a];color=lime:176x144:25:2[b];[a][b]concat";

class VideoReaderTest : public testing::Test {
 protected:
  std::unique_ptr<CVideoReader> encode(Arguments arguments, const std::string& name, bool withSound = true) {
    Arguments command = {"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i", kVideo};
    if (withSound) command.insert(command.end(), {"-f", "lavfi", "-i", "sine=r=44100:d=4"});
    command.insert(command.end(), arguments.begin(), arguments.end());
    command.push_back(folder_ / name);
    runTool(command);
    return open(name);
  }
  std::unique_ptr<CVideoReader> open(const std::string& name) {
    return std::make_unique<CVideoReader>(openFileStream(folder_ / name), name);
  }

  static void expectColor(IPixmap* picture, const Color& color) {
    ASSERT_TRUE(picture);
    EXPECT_LE(largestDifference(ReadPixels(picture).at(80, 70), color), kColourTolerance);
  }

  TempFolder folder_;
};

TEST_F(VideoReaderTest, FindsMpegVideoInEveryCarrier) {
  struct Case {
    std::string name;
    Arguments arguments;
    int32_t version;
    bool hasPacks;
    bool hasSound;
  };
  const Case cases[] = {
      {"1.mpg", {"-c:v", "mpeg1video"}, 1, true, true},
      {"2.mpg", {"-c:v", "mpeg2video"}, 2, true, true},
      {"2.vob", {"-c:v", "mpeg2video", "-c:a", "mp2"}, 2, true, true},
      {"2.ts", {"-c:v", "mpeg2video", "-c:a", "mp2", "-b:v", "1M"}, 2, false, true},
      {"2.m2v", {"-c:v", "mpeg2video"}, 2, false, false},
  };
  for (const auto& [name, arguments, version, hasPacks, hasSound] : cases) {
    SCOPED_TRACE(name);
    const auto reader = encode(arguments, name, hasSound);
    ASSERT_TRUE(reader->GetMpegVideoFrame(0));
    expectColor(reader->MakeFramePixmap(), kRed);
    ASSERT_TRUE(reader->GetMpegVideoFrame(3));
    expectColor(reader->MakeFramePixmap(), kGreen);
    EXPECT_EQ(reader->decodedSize(), (media::Size{176, 144}));
    EXPECT_EQ(reader->mpeg().sequence.version, version);
    EXPECT_EQ(reader->mpeg().muxRate.has_value(), hasPacks);
    ASSERT_EQ(reader->mpeg().audio.has_value(), hasSound);
    EXPECT_EQ(hasSound ? reader->mpeg().audio->layer : 2, 2u);
  }
}

/// What encoders write for a varying bit rate says nothing about the length.
TEST_F(VideoReaderTest, MeasuresVideosOfVaryingBitRate) {
  VideoInfo info;
  const auto movie = encode({"-c:v", "mpeg1video"}, "a.mpg");
  ASSERT_TRUE(movie->ReadQuickTimeInfo(info));
  EXPECT_NEAR(info.duration, 4, 0.2);
  EXPECT_LT(info.videoBitRate, 1000000);
  EXPECT_EQ(info.videoBitRate + info.audioBitRate, info.bitRate);

  VideoInfo stream;
  const auto bare = encode({"-c:v", "mpeg1video"}, "a.m1v", false);
  ASSERT_TRUE(bare->ReadQuickTimeInfo(stream));
  EXPECT_EQ(stream.duration, 0);
  ASSERT_TRUE(bare->GetMpegVideoFrame(0));
  EXPECT_NEAR(bare->mpeg().duration, 4, 0.01);
}

TEST_F(VideoReaderTest, StretchesFramesToTheSizeAsShown) {
  const auto reader = encode({"-c:v", "mpeg2video", "-aspect", "16:9"}, "a.m2v", false);
  VideoInfo info;
  ASSERT_TRUE(reader->ReadQuickTimeInfo(info) && reader->GetMpegVideoFrame(0));
  EXPECT_EQ(info.size, (media::Size{256, 144}));
  const auto frame = reader->MakeFramePixmap(info.size);
  EXPECT_EQ(ReadPixels(frame).width, 256u);
  expectColor(frame, kRed);
}

TEST_F(VideoReaderTest, HandsOnTheTextsOfAnMpegStream) {
  encode({"-c:v", "mpeg2video"}, "a.m2v", false);
  std::string bytes = folder_.read("a.m2v");
  const std::string text(300, 'x');
  const std::string captions = "GA94\x03\xFF";
  bytes.insert(bytes.find("\0\0\x01\xB8"s), "\0\0\x01\xB2"s + text + "\0\0\x01\xB2"s + captions);
  folder_.write("a.m2v", bytes);
  const auto reader = open("a.m2v");
  ASSERT_TRUE(reader->GetMpegVideoFrame(0));
  EXPECT_EQ(reader->mpeg().userData, CXString(text));
}

TEST_F(VideoReaderTest, ReadsFlashVideo) {
  struct Case {
    std::string codec;
    int32_t number;
  };
  for (const auto& [codec, number] : {Case{"flv", 2}, Case{"flashsv", 3}}) {
    SCOPED_TRACE(codec);
    const auto reader = encode({"-c:v", codec, "-g", "25"}, codec + ".flv");
    FlvInfo info;
    ASSERT_TRUE(reader->ReadFlvInfo(info));
    EXPECT_NEAR(info.duration, 4, 0.2);
    EXPECT_EQ(info.width, 176);
    EXPECT_EQ(info.height, 144);
    EXPECT_EQ(info.frameRate, 25);
    EXPECT_EQ(info.videoCodec, number);
    EXPECT_EQ(info.audioCodec, 2);
    EXPECT_TRUE(info.encoder.toUtf8().starts_with("Lavf"));
    EXPECT_EQ(reader->GetFlvFrameRate(), 25);
    expectColor(reader->GetFlvFrame(25, 0), kRed);
    expectColor(reader->GetFlvFrame(25, 3), kGreen);
  }
}

/// A picture header that means nothing, and a block that unpacks to another size than it covers.
TEST_F(VideoReaderTest, ShowsDamagedFlashFramesInBlack) {
  for (const auto& [codec, start, place] : {std::tuple("flv", "\x12\0\0\x84"s, 1), {"flashsv", "\x13\x30\xB0"s, 4}}) {
    SCOPED_TRACE(codec);
    encode({"-c:v", codec}, "a.flv");
    std::string bytes = folder_.read("a.flv");
    bytes.at(bytes.find(start) + place) ^= 1;
    folder_.write("a.flv", bytes);
    expectColor(open("a.flv")->GetFlvFrame(25, 0), {0, 0, 0});
  }
}

TEST_F(VideoReaderTest, ReadsFlashMovies) {
  const auto plain = encode({"-c:v", "flv"}, "plain.swf", false);
  const std::string bytes = folder_.read("plain.swf");
  std::string packed(bytes.size() + 100, '\0');
  auto size = static_cast<uint32_t>(bytes.size() - 8);
  auto packedSize = static_cast<uint32_t>(packed.size());
  ASSERT_TRUE(SUCCEEDED(newZLibCodec()->compress(bytes.data() + 8, &size, packed.data(), &packedSize)));
  folder_.write("packed.swf", "C" + bytes.substr(1, 7) + packed.substr(0, packedSize));
  for (const std::string name : {"plain.swf", "packed.swf"}) {
    SCOPED_TRACE(name);
    const auto reader = open(name);
    VideoInfo info;
    ASSERT_TRUE(reader->ReadSwfInfo(info));
    EXPECT_EQ(info.size, (media::Size{176, 144}));
    EXPECT_EQ(info.frameRate, 25);
    EXPECT_NEAR(info.duration, 4, 0.1);
    expectColor(reader->GetQuickTimeFrame(0), kRed);
  }
}

TEST(FlashMovies, TellTheirStageByTheirHeader) {
  const std::string stage = "\x78\0\5\x5F\0\0\x0F\xA0\0"s;
  for (const auto& [rate, frameRate, duration] : {std::tuple("\x80\x18"s, 24.5, 2.0), {"\0\0"s, 0.0, 0.0}}) {
    const std::string bytes = "FWS\6\0\0\0\0"s + stage + rate + "\x31\0\x43\2\1\2\3"s;
    CVideoReader reader(newMemoryStream(bytesOf(bytes)));
    VideoInfo info;
    ASSERT_TRUE(reader.ReadSwfInfo(info));
    EXPECT_EQ(info.size, (media::Size{550, 400}));
    EXPECT_EQ(info.frameRate, frameRate);
    EXPECT_EQ(info.duration, duration);
    EXPECT_EQ(ReadPixels(reader.GetSwfFrame({1, 1})).bytes, (Color{1, 2, 3}));
  }
}

TEST_F(VideoReaderTest, ReadsTheHeadersOfAviAndRealMedia) {
  VideoInfo avi;
  ASSERT_TRUE(encode({"-c:v", "mpeg4", "-vtag", "XVID", "-c:a", "pcm_s16le"}, "a.avi")->ParseAviHeaders(avi));
  EXPECT_EQ(avi.size, (media::Size{176, 144}));
  EXPECT_EQ(avi.frameRate, 25);
  EXPECT_EQ(avi.sampleRate, 44100);
  EXPECT_EQ(avi.channels, 1);
  EXPECT_EQ(avi.audioBitRate, 44100 * 16);
  EXPECT_EQ(avi.videoCodec, CXString("XVID"));

  VideoInfo real;
  RealMediaTexts texts;
  const auto reader =
      encode({"-metadata", "title=Ånn", "-metadata", "copyright=" + std::string(300, 'c'), "-b:a", "64k"}, "a.rm");
  ASSERT_TRUE(reader->ReadRealMediaInfo(real, texts));
  EXPECT_EQ(real.audioBitRate, 64000);
  EXPECT_EQ(real.sampleRate, 44100);
  EXPECT_EQ(texts.content[0], CXString("Ånn"));
  EXPECT_EQ(texts.content[2], CXString(std::string(300, 'c')));
  expectColor(reader->GetQuickTimeFrame(3), kGreen);
}

TEST_F(VideoReaderTest, TakesTheSizeOfRawVideoFromItsName) {
  const std::string frame =
      std::string(176 * 144, '\x51') + std::string(88 * 72, '\x5A') + std::string(88 * 72, '\xF0');
  folder_.write("raw", frame + frame + std::string(frame.size(), '\x80'));
  const auto read = [&](const std::string& name, VideoInfo& info) {
    return CVideoReader(openFileStream(folder_ / "raw"), name).ReadYuvInfo(info);
  };
  for (const char* name : {"a_175x144_15.yuv", "a_176x144.yuv", "a_176x146_15.yuv", "a__176x144_15.yuv",
                           "a_176x144_0.yuv", "a_176x144_15x.yuv", "a.yuv", "_"}) {
    VideoInfo info;
    EXPECT_FALSE(read(name, info)) << name;
  }
  VideoInfo info;
  ASSERT_TRUE(read("a_176_144_29.97_b.yuv", info));
  EXPECT_EQ(info.frameRate, 29.97);
  info = {};
  ASSERT_TRUE(read("a_176x144_15.yuv", info));
  EXPECT_EQ(info.videoBitRate, 4561000);
  EXPECT_DOUBLE_EQ(info.duration, 0.2);
  CVideoReader reader(openFileStream(folder_ / "raw"));
  expectColor(reader.GetYuvFrame(info, 0), kRed);
  expectColor(reader.GetYuvFrame(info, 1), kRed);
  expectColor(reader.GetYuvFrame(info, 0.14), {130, 130, 130});
}

}  // namespace
