/*
 * Tests reading movies from end to end. The fixture has ffmpeg encode small files into a temporary
 * folder, opens them through Movie::open and compares length, size and colours with what was asked
 * for. Other tests patch bytes of such a file to get headers that ffmpeg would not write, or put a
 * ByteSource of their own underneath to imitate huge files and count what is read.
 */
#include "platform/media/movie.h"

#include <sys/resource.h>

#include <map>

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace media {
namespace {

using namespace std::string_literals;
using Bytes = std::vector<uint8_t>;

class MovieTest : public testing::Test {
 protected:
  // The result is always named "movie." and the extension, which tests rely on to read it back; a
  // second call with the same extension replaces it. The path goes last, because ffmpeg applies
  // the options before it to that output.
  Result<std::unique_ptr<Movie>> encode(std::vector<std::string> arguments, const std::string& extension) {
    const std::string path = folder_ / ("movie." + extension);
    arguments.insert(arguments.begin(), {"ffmpeg", "-nostdin", "-v", "error", "-y"});
    arguments.push_back(path);
    runTool(arguments);
    return open(path, extension);
  }

  Result<std::unique_ptr<Movie>> open(const std::string& path, const std::string& extension) {
    // A movie needs its source for as long as it lives, so the fixture keeps each one until the
    // test ends. The vector may grow, since only the pointers move.
    return Movie::open(*sources_.emplace_back(openFileSource(path)), extension);
  }

  static void expectColor(const Result<Picture>& picture, const Bytes& color) {
    ASSERT_TRUE(picture);
    // Compares the top left pixel alone, and leaves some tolerance for lossy codecs.
    EXPECT_LE(largestDifference({picture->row(0), 3}, color), 12);
  }

  TempFolder folder_;
  std::vector<std::unique_ptr<ByteSource>> sources_;
};

/// Red for 0.8 seconds, then green until the second 2, then blue until the second 3.
constexpr char kThreeColors[] =
    "color=red:64x48:25:0.8[a];color=lime:64x48:25:1.2[b];color=blue:64x48:25:1[c];[a][b][c]concat=3";

TEST_F(MovieTest, GivesItsLengthPosterAndFrames) {
  for (const std::string extension : {"mp4", "mov", "avi", "mkv", "mpg", "m2ts", "wmv", "flv", "swf", "rm"}) {
    SCOPED_TRACE(extension);
    auto opened = encode({"-f", "lavfi", "-i", kThreeColors}, extension);
    ASSERT_TRUE(opened);
    Movie& movie = **opened;
    // Flash movies have no times, only a number of frames that is not read here.
    EXPECT_NEAR(movie.info().duration, extension == "swf" ? 0 : 3, extension == "mpg" ? 1.5 : 0.2);
    EXPECT_EQ(movie.info().size, (Size{64, 48}));
    EXPECT_NEAR(movie.info().frameRate, 25, 0.1);
    // 64x48 fitted into 32x32 is halved, which gives 32x24.
    EXPECT_EQ(movie.poster({32, 32})->size, (Size{32, 24}));
    // The poster is taken at one second, which lies in the green part from 0.8 to 2. The calls
    // after it jump past the end and then back to the start, so seeking backwards is covered too.
    expectColor(movie.poster(), {0, 255, 0});
    expectColor(movie.frameAt(100), {0, 0, 255});
    expectColor(movie.frameAt(0), {255, 0, 0});
  }
}

TEST_F(MovieTest, IsShownAsItsHeaderTurnsAndMirrorsIt) {
  // Red, lime
  // blue, white
  ASSERT_TRUE(encode({"-f", "lavfi", "-i",
                      "color=red:64x48[a];color=lime:64x48[b];color=blue:64x48[c];color=white:64x48[d];"
                      "[a][b]hstack[e];[c][d]hstack[f];[e][f]vstack,trim=end_frame=2"},
                     "mp4"));
  const std::string file = folder_.read("movie.mp4");
  // Counted from the box's type in a version 0 header: 4 bytes of type, 4 of version and flags, 20
  // of times, track number and duration, 8 reserved, and 8 from layer to volume make 44.
  const size_t matrix = file.find("tkhd") + 44;
  const Bytes red{255, 0, 0}, lime{0, 255, 0}, blue{0, 0, 255}, white{255, 255, 255};
  // The first two columns of the matrix's first two rows, and then the corners at the top.
  for (const auto& [rows, left, right] : {std::tuple(std::array{0, 1, -1, 0}, blue, red),
                                          {{-1, 0, 0, -1}, white, blue},
                                          {{0, -1, 1, 0}, lime, white},
                                          {{-1, 0, 0, 1}, lime, red},
                                          {{1, 0, 0, -1}, blue, white},
                                          {{0, 1, 1, 0}, red, blue},
                                          {{0, -1, -1, 0}, white, lime}}) {
    SCOPED_TRACE(testing::PrintToString(rows));
    std::string turned = file;
    for (const size_t i : {0, 1, 2, 3}) {
      const auto value = static_cast<char>(rows[i]);
      // The matrix has three columns, so i from 0 to 3 picks cells 0, 1, 3 and 4. Values are 16.16
      // fixed point: 1 is 00 01 00 00 and -1 is FF FF 00 00. Four bytes replace four, so no offset
      // in the file shifts.
      turned.replace(matrix + (i / 2 * 3 + i % 2) * 4, 4, {value < 0 ? '\xFF' : '\0', value, '\0', '\0'});
    }
    const auto movie = open(folder_.write("turned.mp4", turned), "mp4");
    ASSERT_TRUE(movie);
    const auto picture = (*movie)->poster();
    ASSERT_TRUE(picture);
    EXPECT_LE(largestDifference({picture->row(0), 3}, left), 12);
    EXPECT_LE(largestDifference({picture->row(0) + picture->rowBytes() - 3, 3}, right), 12);
  }
}

TEST_F(MovieTest, DescribesASound) {
  auto opened = encode({"-f", "lavfi", "-i", "sine=r=8000:d=2", "-metadata", "copyright=Ånn"}, "flac");
  ASSERT_TRUE(opened);
  Movie& sound = **opened;
  EXPECT_DOUBLE_EQ(sound.info().duration, 2);
  EXPECT_TRUE(sound.info().size.empty());
  EXPECT_EQ(sound.info().tracks.at(0).sampleRate, 8000);
  EXPECT_EQ(sound.annotation(Annotation::kCopyright), "Ånn");
  // The file holds sound and no cover, so there is nothing to make a poster of.
  EXPECT_EQ(sound.poster().status(), Status::kNoPicture);
}

/// Zeros without end, as an archive holds them in a few bytes.
class Zeros final : public ByteSource {
 public:
  explicit Zeros(std::string start) : start_(std::move(start)) {}

  uint64_t size() const override { return uint64_t{1} << 40; }
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    std::ranges::fill(buffer, 0);
    // std::string::copy throws when the offset lies beyond the end, which a noexcept function must
    // not let happen. It also stops at the end of start_, leaving zeros behind it.
    if (offset < start_.size()) start_.copy(reinterpret_cast<char*>(buffer.data()), buffer.size(), offset);
    read += buffer.size();
    return buffer.size();
  }

  // Adds up the bytes handed out, repeated reads included.
  uint64_t read = 0;

 private:
  const std::string start_;
};

TEST_F(MovieTest, IsNotReadWithoutEnd) {
  ASSERT_TRUE(encode({"-f", "lavfi", "-i", kThreeColors}, "h264"));
  const std::string frames = folder_.read("movie.h264");
  const std::tuple<const char*, std::string, bool> cases[] = {
      {"mp3", "", false},
      {"h264", "", false},
      {"wav", std::string("RIFF\xFF\xFF\xFF\xFFWAVE"), false},
      {"h264", frames, true},
  };
  for (const auto& [extension, start, hasPicture] : cases) {
    SCOPED_TRACE(extension);
    Zeros zeros(start);
    const auto movie = Movie::open(zeros, extension);
    EXPECT_EQ(movie && (*movie)->poster(), hasPicture);
    // The source claims 2^40 bytes, so giving up has to come from the reader; 400 MiB is the most
    // it may take, whether or not it finds a picture.
    EXPECT_LT(zeros.read, 400u << 20);
  }
}

/// Recovered and preallocated files do. There can be a hole further ahead.
TEST_F(MovieTest, IsAsLongAsItsSoundWhenZerosFollow) {
  for (const std::string extension : {"mp3", "aac", "ac3", "ogg"}) {
    SCOPED_TRACE(extension);
    ASSERT_TRUE(encode({"-f", "lavfi", "-i", "anoisesrc=d=20", "-b:a", "128k"}, extension));
    const std::string sound = folder_.read("movie." + extension);
    const auto zeros = [](size_t count) { return std::string(count, '\0'); };
    const auto followed = open(folder_.write("followed." + extension, sound + zeros(3'000'000)), extension);
    ASSERT_TRUE(followed);
    // At 128 kbit/s, 3,000,000 bytes would pass for another 187 seconds if the zeros were counted
    // as sound.
    EXPECT_NEAR((*followed)->info().duration, 20, 2);
    const size_t half = sound.size() / 2;
    const std::string broken = sound.substr(0, half) + zeros(100'000) + sound.substr(half) + zeros(3'000'000);
    const auto withHole = open(folder_.write("hole." + extension, broken), extension);
    ASSERT_TRUE(withHole);
    // A reader that stopped at the hole would report about 10 seconds.
    EXPECT_GE((*withHole)->info().duration, 19);
  }
}

/// A file whose other bytes are zeros, however many there are.
class Spread final : public ByteSource {
 public:
  // Appends at the current end, so the parts are keyed by their start and never overlap.
  void add(const std::string& bytes) {
    parts_[size_] = bytes;
    size_ += bytes.size();
  }
  void addZeros(uint64_t count) { size_ += count; }

  uint64_t size() const override { return size_; }
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    // An offset beyond the end is clamped to size_, which makes the count 0 instead of wrapping
    // around.
    const size_t count = std::min<uint64_t>(buffer.size(), size_ - std::min(offset, size_));
    std::ranges::fill(buffer, 0);
    auto part = parts_.upper_bound(offset);
    // upper_bound finds the first part that starts after the offset; the one before it may still
    // reach into the range. If it ends earlier, from is not below to and nothing is copied.
    if (part != parts_.begin()) --part;
    for (; part != parts_.end() && part->first < offset + count; ++part) {
      const auto& [start, bytes] = *part;
      const uint64_t from = std::max(start, offset);
      const uint64_t to = std::min(start + bytes.size(), offset + count);
      if (from < to)
        std::copy_n(bytes.begin() + static_cast<ptrdiff_t>(from - start), to - from, &buffer[from - offset]);
    }
    return count;
  }

 private:
  std::map<uint64_t, std::string> parts_;
  uint64_t size_ = 0;
};

/// Its headers lie all over the file.
TEST_F(MovieTest, IsReadWholeWhenItIsFragmented) {
  ASSERT_TRUE(encode({"-f", "lavfi", "-i", "color=red:64x48:1:6000", "-g", "1", "-movflags",
                      "frag_keyframe+empty_moov+default_base_moof"},
                     "mp4"));
  const std::string bytes = folder_.read("movie.mp4");
  Spread spread;
  size_t start = 0;
  // A box begins with its 4-byte size, so it starts at next - 4. Searching from start + 8 steps
  // over the type of the box at start, which would otherwise be found again.
  for (size_t next; (next = bytes.find("moof", start + 8)) != bytes.npos; start = next - 4) {
    spread.add(bytes.substr(start, next - 4 - start));
    // The bytes below spell the same number, 0x000186A0. A box's size includes its 8-byte header,
    // hence the 8 fewer zeros. With a fragment for each of 6000 frames, the file seems to have
    // some 600 MB, while only the real bytes are held.
    constexpr uint32_t kFree = 100'000;
    spread.add(
        "\0\1\x86\xA0"
        "free"s);
    spread.addZeros(kFree - 8);
  }
  spread.add(bytes.substr(start));
  const auto movie = Movie::open(spread, "mp4");
  ASSERT_TRUE(movie);
  EXPECT_NEAR((*movie)->info().duration, 6000, 1);
}

TEST_F(MovieTest, GoesOnWhereAnotherTrackWasAlone) {
  // 70 MB of sound lie between the two pictures, and as much in a frame.
  ASSERT_TRUE(encode({"-f", "lavfi", "-i", "color=red:64x48:1:100,select='lt(t,2)+gt(t,97)'", "-f", "lavfi", "-i",
                      "anullsrc=r=192000:cl=mono:d=100", "-vsync", "vfr", "-c:a", "pcm_s32le"},
                     "mkv"));
  // The filter lets through the frames at 0, 1, 98 and 99 seconds.
  EXPECT_EQ((*open(folder_ / "movie.mkv", "mkv"))->frameTimes().size(), 4u);
  const auto large =
      encode({"-f", "lavfi", "-i", "color=red:6000x4000:1:1", "-c:v", "rawvideo", "-pix_fmt", "rgb24"}, "mov");
  ASSERT_TRUE(large);
  EXPECT_TRUE((*large)->poster({32, 32}));
}

TEST_F(MovieTest, TakesNoMemoryForFramesThatAreOnlyClaimed) {
  ASSERT_TRUE(encode({"-f", "lavfi", "-i", "color=red:16x16:d=1", "-c:v", "rawvideo", "-pix_fmt", "rgb24"}, "mov"));
  std::string bytes = folder_.read("movie.mov");
  // Big-endian 0x05110000, about 85 million. Counted from each table's type, the places hold the
  // first entry's sample count in stts, its samples per chunk in stsc, and the number of samples
  // in stsz.
  const std::string many = "\5\x11\0\0"s;
  for (const auto& [table, place] : {std::pair("stts", 12), {"stsc", 16}, {"stsz", 12}}) {
    bytes.replace(bytes.find(table) + static_cast<size_t>(place), many.size(), many);
  }
  const auto peak = [] {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
  };
  const auto before = peak();
  EXPECT_TRUE(open(folder_.write("claims.mov", bytes), "mov"));
  // The peak never falls, so the difference is what opening added. The limit is about 7 bytes for
  // each claimed frame.
  EXPECT_LT(peak() - before, 600'000) << "kilobytes";
}

TEST_F(MovieTest, DoesNotFollowPlaylists) {
  ASSERT_TRUE(encode({"-f", "lavfi", "-i", kThreeColors}, "ts"));
  // The playlists name a real movie that can be read, so a refusal can't be due to a missing
  // target.
  const std::string target = folder_ / "movie.ts";
  for (const std::string& playlist : {"#EXTM3U\n#EXT-X-TARGETDURATION:3\n#EXTINF:3,\n" + target + "\n#EXT-X-ENDLIST\n",
                                      "ffconcat version 1.0\nfile " + target + '\n'}) {
    EXPECT_EQ(open(folder_.write("trap.avi", playlist), "avi").status(), Status::kUnknownFormat);
  }
}

}  // namespace
}  // namespace media
