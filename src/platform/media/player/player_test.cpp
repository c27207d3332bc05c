/*
 * Plays short generated clips against a clock that moves only when a test moves it, and judges the
 * player by the frames and samples that come out. The fixture encodes a clip with ffmpeg, opens
 * it, and gives the player a clock that answers `clock_` and a loudspeaker that appends to
 * `heard_`. A test seeks or advances `clock_`, then calls `update` until the awaited frame
 * arrives, so the speed of the machine does not change the expected values.
 */
#include "platform/media/player/player.h"

#include <thread>

#include "platform/media/formats.h"
#include "platform/media/movie_writer.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace media {
namespace {

/// Takes all that it is given, a tenth of a second at a time.
class Recorder final : public sound::Stream {
 public:
  explicit Recorder(std::vector<int16_t>& heard) : heard_(heard) {}

  size_t room() const override { return kSoundRate / 10 * kSoundChannels * sizeof(int16_t); }
  size_t backlog() const override { return 0; }
  void write(std::span<const uint8_t> bytes) override {
    const auto* samples = reinterpret_cast<const int16_t*>(bytes.data());
    heard_.insert(heard_.end(), samples, samples + bytes.size() / sizeof(int16_t));
  }
  void setVolume(double) override {}

 private:
  std::vector<int16_t>& heard_;
};

/// Four seconds at 25 frames. Each of the eight stripes is one bit of the frame's number. The noise gives the frames
/// a usual bulk, without which an MPEG file does not tell its length.
constexpr char kNumberedFrames[] =
    "color=black:128x32:25:4,geq=lum='16+219*mod(floor(N/pow(2,floor(X/16))),2)':cb=128:cr=128,"
    "noise=alls=30:allf=t";

// Samples the top row at the middle of each stripe, far from edges that scaling or compression
// blurs. In a frame 128 wide, bit 0 is read at x = 8 and bit 1 at x = 24; in one 64 wide, at 4 and
// 12. Frame 37 has stripes 0, 2 and 5 light: 1 + 4 + 32.
int numberOf(const Frame& frame) {
  int number = 0;
  for (uint32_t bit = 0; bit < 8; ++bit) {
    const uint32_t x = (2 * bit + 1) * frame.size.width / 16;
    number |= (frame.pixels[x * Frame::kPixelBytes] > 128) << bit;
  }
  return number;
}

class PlayerTest : public testing::Test {
 protected:
  void open(const std::string& extension) {
    // The old player still reads from the old source, so it goes before `source_` is replaced. A
    // failed assertion leaves only this function, which is why tests wrap the call in
    // ASSERT_NO_FATAL_FAILURE.
    player_.reset();
    source_ = openFileSource(folder_ / ("clip." + extension));
    const auto movie = Movie::open(*source_, extension);
    ASSERT_TRUE(movie);
    auto opened = Player::open(**movie, {[this] { return clock_; },
                                         [this](const sound::Format&) { return std::make_unique<Recorder>(heard_); }});
    ASSERT_TRUE(opened);
    player_ = std::move(*opened);
  }

  void encodeAndOpen(const std::string& filter, const std::string& extension) {
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", filter, folder_ / ("clip." + extension)});
    open(extension);
  }

  /// What a paused player comes to show.
  Frame settledFrame() {
    Frame shown;
    // Also ends for a playing movie if the clock is past its end, as `update` then pauses it.
    // While it loops, or plays with the clock short of the end, this would spin forever.
    for (; player_->isBusy(); std::this_thread::yield()) shown = player_->update().value_or(shown);
    return shown;
  }

  /// The first frame with that number or a higher one, while the clock stands still.
  int playUntil(int number) {
    for (;; std::this_thread::yield()) {
      if (const auto frame = player_->update(); frame && numberOf(*frame) >= number) return numberOf(*frame);
    }
  }

  TempFolder folder_;
  double clock_ = 100;
  std::vector<int16_t> heard_;
  std::unique_ptr<ByteSource> source_;
  // Declared last and so destroyed first, while the source, the clock and the samples that it
  // refers to still exist.
  std::unique_ptr<Player> player_;
};

TEST_F(PlayerTest, ShowsTheRightFrameAfterASeek) {
  for (const std::string extension : {"mp4", "mov", "avi", "mkv", "mpg", "ts", "wmv"}) {
    SCOPED_TRACE(extension);
    ASSERT_NO_FATAL_FAILURE(encodeAndOpen(kNumberedFrames, extension));
    EXPECT_TRUE(IsRegisteredMediaFile(*openFileSource(folder_ / ("clip." + extension))));
    EXPECT_EQ(numberOf(settledFrame()), 0);
    // The jumps go both forwards and back. Each aims at the very start of a frame, such as 37 / 25
    // = 1.48 s, so a time rounded down would show the neighbour before it.
    for (const int number : {37, 5, 60, 24, 0}) {
      player_->seek(number / 25.0);
      EXPECT_EQ(numberOf(settledFrame()), number);
    }
  }
}

TEST_F(PlayerTest, FollowsTheClockAndStopsOrLoopsAtTheEndOfItsRange) {
  ASSERT_NO_FATAL_FAILURE(encodeAndOpen(kNumberedFrames, "mp4"));
  player_->setRange(1, 3);
  player_->setFrameSize({64, 16});
  EXPECT_EQ(settledFrame().size, (Size{64, 16}));
  player_->play();
  // From the range's start at 1 this leads to 2.01 s, inside frame 50, which lasts from 2.00 to
  // 2.04.
  clock_ += 1.01;
  EXPECT_EQ(playUntil(50), 50);

  player_->pause();
  clock_ += 50;
  EXPECT_NEAR(player_->position(), 2.01, 1e-6);
  player_->setLooping(true);
  player_->play();
  // 2.01 + 1 passes the range's end at 3, so the player goes back to exactly 1 and does not carry
  // over the surplus 0.01.
  clock_ += 1;
  player_->update();
  EXPECT_TRUE(player_->isPlaying());
  EXPECT_EQ(player_->position(), 1);

  player_->setLooping(false);
  // Without looping the position stops at the end, 3 s, and frame 75 is the one that starts there.
  clock_ += 5;
  EXPECT_EQ(numberOf(settledFrame()), 75);
  EXPECT_EQ(player_->position(), 3);
}

TEST_F(PlayerTest, StopsAtTheEndOfAMovieThatDoesNotTellItsLength) {
  runTool(
      {"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", kNumberedFrames, "-live", "1", folder_ / "clip.mkv"});
  ASSERT_NO_FATAL_FAILURE(open("mkv"));
  ASSERT_EQ(player_->end(), 0);
  player_->play();
  clock_ += 4;
  // The clip has 100 frames, numbered from 0, so 99 is the last. Playing it through also reveals
  // the length.
  EXPECT_EQ(numberOf(settledFrame()), 99);
  EXPECT_EQ(player_->end(), 4);
}

TEST_F(PlayerTest, KeepsTheSoundWithTheClock) {
  // The level rises from 0 to the full 32768 in four seconds.
  ASSERT_NO_FATAL_FAILURE(encodeAndOpen("aevalsrc=t/4|t/4:s=22050:d=4", "flac"));
  const auto heardTime = [this] {
    heard_.clear();
    player_->update();
    // A level of 32768 * t / 4 is 8192 * t, so dividing by 8192 gives back the time. Silence gives
    // -1, which matches no expected time.
    return heard_.empty() ? -1 : heard_.at(200) / 8192.0;
  };
  player_->seek(1);
  player_->play();
  EXPECT_NEAR(heardTime(), 1, 0.01);
  clock_ += 0.1;
  EXPECT_NEAR(heardTime(), 1.1, 0.01);
  // The feed has written up to 1.2 s and the clock now says 3.1. That is more drift than it
  // tolerates, so it must jump; the step of 0.1 before continued without one.
  clock_ += 2;
  EXPECT_NEAR(heardTime(), 3.1, 0.01);
}

TEST_F(PlayerTest, PlaysWhatTheWriterWritesWithEveryCodec) {
  constexpr Size kOddSize{65, 33};
  for (const VideoCodec codec :
       {VideoCodec::kNone, VideoCodec::kJpeg, VideoCodec::kPng, VideoCodec::kMpeg4, VideoCodec::kH264}) {
    SCOPED_TRACE(static_cast<int>(codec));
    player_.reset();
    auto writer = MovieWriter::create(folder_ / "clip.mov", {kOddSize, codec});
    ASSERT_TRUE(writer);
    // The durations add up to 3000 units for 5 seconds, so 600 make a second. Grey 40 lasts until
    // 2 s, 120 only until 2.033 s, and 200 to the end.
    for (const auto& [grey, duration] : {std::pair{40, 1200}, {120, 20}, {200, 1780}}) {
      const std::vector<uint8_t> pixels(kOddSize.area() * Frame::kPixelBytes, static_cast<uint8_t>(grey));
      ASSERT_EQ((*writer)->addFrame(pixels, duration), Status::kOk);
    }
    ASSERT_EQ((*writer)->finish(), Status::kOk);

    ASSERT_NO_FATAL_FAILURE(open("mov"));
    EXPECT_EQ(player_->size(), kOddSize);
    EXPECT_NEAR(player_->end(), 5, 0.001);
    for (const auto& [time, grey] : {std::pair{1.9, 40}, {2.01, 120}, {4.9, 200}}) {
      player_->seek(time);
      EXPECT_NEAR(settledFrame().pixels.at(0), grey, 6);
    }
  }
  EXPECT_EQ(MovieWriter::create(folder_ / "missing/clip.mov", {kOddSize}).status(), Status::kCannotWrite);
}

}  // namespace
}  // namespace media
