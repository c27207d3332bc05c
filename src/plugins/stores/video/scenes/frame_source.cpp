/*
 * Turns a video into a series of small luminance frames, from a raw planar file or through
 * media::FrameReader. FrameSource::open() picks the subclass and returns null when it cannot serve
 * the video. A caller has to get true from next() before it asks for time(), luminance() or
 * picture(), because these describe the frame that next() moved to. Both subclasses fill the
 * luminance_ buffer of the base class, so the reference that luminance() returns shows new content
 * after the next call.
 */
#include "plugins/stores/video/scenes/frame_source.h"

#include <algorithm>
#include <atomic>

#include "base/error/error.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/values/stream_access.h"
#include "platform/media/movie_readers.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/media/stream_source.h"

namespace {

constexpr uint32_t kAnalysedWidth = 128;
constexpr uint32_t kLongestPictureSide = 512;
constexpr int32_t kJpegQuality = 85;

// The encoder may have appended some bytes before it fails, so a failure returns a fresh empty
// vector and not the partial one.
std::vector<uint8_t> encode(const PixelMap& map) {
  std::vector<uint8_t> jpeg;
  const auto append = [&](std::span<const uint8_t> bytes) {
    jpeg.insert(jpeg.end(), bytes.begin(), bytes.end());
    return true;
  };
  return upmPixelMapToJPEGStream(map, kJpegQuality, append) ? std::move(jpeg) : std::vector<uint8_t>();
}

/// Tells the end of a file from a failure to read it.
class CheckedSource final : public media::ByteSource {
 public:
  explicit CheckedSource(std::unique_ptr<media::ByteSource> source) : source_(std::move(source)) {}

  uint64_t size() const override { return source_->size(); }
  // A short read counts as a failure only if the source still had bytes to give. With a size of
  // 1000, an offset of 900 and a buffer of 200, 100 bytes are left: a count of 100 is the normal
  // end, a count of 60 sets the flag. The inner min keeps the subtraction from wrapping when the
  // offset lies past the end.
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    const size_t count = source_->readAt(offset, buffer);
    const uint64_t left = source_->size() - std::min(offset, source_->size());
    if (count < std::min<uint64_t>(buffer.size(), left)) hasFailed_ = true;
    return count;
  }
  bool hasFailed() const { return hasFailed_; }

 private:
  const std::unique_ptr<media::ByteSource> source_;
  // Once set, it stays set. Atomic, so that one thread may read it while another is in readAt().
  std::atomic<bool> hasFailed_ = false;
};

class MovieFrames final : public FrameSource {
 public:
  MovieFrames(std::unique_ptr<media::ByteSource> source, const std::string& extension, media::Size size)
      : FrameSource(size), source_(std::move(source)) {
    // The reader gets a reference to the member source_, not to the moved parameter, so that its
    // reads pass through the check. If it cannot be opened, frames_ stays null and isOpen() tells.
    if (auto opened = media::FrameReader::open(source_, extension)) frames_ = std::move(*opened);
  }

  bool isOpen() const { return frames_ != nullptr; }
  bool hasReadError() const override { return source_.hasFailed(); }

  bool next() override {
    // The first call only seeks to the start, without advancing, or the first frame would be
    // skipped. After a failed seek isStarted_ stays false, and the next call seeks again.
    if (!isStarted_) return isStarted_ = frames_->seek(0);
    // The time has to be asked for before advance(), while the following frame is still the next
    // one. No time means the end.
    const auto time = frames_->nextTime();
    if (!time) return false;
    time_ = *time;
    frames_->advance();
    return true;
  }

  double time() const override { return time_; }

  const std::vector<uint8_t>& luminance() override {
    luminance_.clear();
    const auto frame = frames_->render(size_);
    if (!frame) return luminance_;
    // The time of the frame that was really drawn replaces the one noted by next(). Negative times
    // become 0.
    time_ = std::max(frame->time, 0.0);
    luminance_.reserve(size_.area());
    const uint8_t* const end = frame->pixels.data() + frame->pixels.size();
    // Pixels are stored blue, green, red. The three weights add up to exactly 65536, so white
    // gives 255 * 65536 >> 16 = 255 and the result cannot leave the byte range.
    for (const uint8_t* pixel = frame->pixels.data(); pixel < end; pixel += media::Frame::kPixelBytes) {
      // 0.114, 0.587 and 0.299 of 65536.
      luminance_.push_back(static_cast<uint8_t>((pixel[0] * 7471 + pixel[1] * 38470 + pixel[2] * 19595) >> 16));
    }
    return luminance_;
  }

  std::vector<uint8_t> picture() override {
    const media::Size size = pictureSize();
    const auto frame = frames_->render(size);
    OwnedPixelMap map;
    if (!frame || !upmNewPixelMap(static_cast<int32_t>(size.width), static_cast<int32_t>(size.height), 24,
                                  RowAlignment::kByte, true, false, map)) {
      return {};
    }
    const uint8_t* pixel = frame->pixels.data();
    for (int32_t y = 0; y < map.height; ++y) {
      uint8_t* target = map.row(y);
      for (int32_t x = 0; x < map.width; ++x, pixel += media::Frame::kPixelBytes) {
        // Turns blue, green, red into red, green, blue. The target moves on by three bytes, the
        // source by kPixelBytes.
        target = std::reverse_copy(pixel, pixel + 3, target);
      }
    }
    return encode(map);
  }

 private:
  CheckedSource source_;
  // It has to be declared after source_: members are destroyed in reverse order, so the reader
  // goes before what it reads.
  std::unique_ptr<media::FrameReader> frames_;  ///< Reads source_.
  bool isStarted_ = false;
  double time_ = 0;
};

/// Frames in planes. Their luminance is used as it stands.
class RawFrames final : public FrameSource {
 public:
  // A frame is a full luminance plane and half as many bytes again for colour: 640 by 480 gives
  // 307200 * 3 / 2 = 460800. The division for count_ drops an incomplete frame at the end. A
  // stream of unknown size counts as empty. count_ uses stream_ and frameBytes_, so these must
  // stay declared before it.
  RawFrames(CInterfacePtr<IDataStream> stream, const VideoInfo& info)
      : FrameSource(info.size),
        stream_(std::move(stream)),
        frameRate_(info.frameRate),
        frameBytes_(info.size.area() * 3 / 2),
        count_(frameBytes_ > 0 ? streams::size(stream_).value_or(0) / frameBytes_ : 0) {}

  bool hasReadError() const override { return hasFailed_; }

  bool next() override {
    if (hasFailed_ || read_ == count_) return false;
    // Reads the luminance plane alone and leaves the colour out. At 640 by 480, the frame with
    // index 2 starts at 921600, and 307200 bytes are read.
    auto plane = streams::readRange(stream_, read_ * frameBytes_, videoSize_.area());
    hasFailed_ = !plane;
    if (hasFailed_) return false;
    plane_ = std::move(*plane);
    ++read_;
    return true;
  }

  // read_ is already one past the current frame: at 25 frames a second, read_ = 51 means frame 50,
  // at 2.0 seconds. Before the first next() the subtraction would wrap.
  double time() const override { return static_cast<double>(read_ - 1) / frameRate_; }

  const std::vector<uint8_t>& luminance() override {
    luminance_.clear();
    for (uint32_t y = 0; y < size_.height; ++y) {
      for (uint32_t x = 0; x < size_.width; ++x) luminance_.push_back(meanOf(x, y));
    }
    return luminance_;
  }

  /// It is quickly read when it is needed.
  std::vector<uint8_t> picture() override { return {}; }

 private:
  // Averages the video pixels under one cell of the small picture. The right border of a cell is
  // computed just like the left border of its neighbour, so cells neither overlap nor leave gaps.
  // From 720 to 128 columns, cell 1 runs from 720 / 128 = 5 up to, but not including, 1440 / 128 =
  // 11. Each cell must cover at least one pixel, as their number is the divisor.
  uint8_t meanOf(uint32_t x, uint32_t y) const {
    const auto border = [](uint32_t cell, uint32_t cells, uint32_t pixels) {
      return static_cast<uint32_t>(uint64_t{cell} * pixels / cells);
    };
    const uint32_t left = border(x, size_.width, videoSize_.width);
    const uint32_t right = border(x + 1, size_.width, videoSize_.width);
    const uint32_t top = border(y, size_.height, videoSize_.height);
    const uint32_t bottom = border(y + 1, size_.height, videoSize_.height);
    uint64_t sum = 0;
    for (uint32_t row = top; row < bottom; ++row) {
      const uint8_t* const start = plane_.data() + size_t{row} * videoSize_.width;
      for (uint32_t column = left; column < right; ++column) sum += start[column];
    }
    return static_cast<uint8_t>(sum / (uint64_t{right - left} * (bottom - top)));
  }

  const CInterfacePtr<IDataStream> stream_;
  const double frameRate_;
  const uint64_t frameBytes_;
  const uint64_t count_;
  uint64_t read_ = 0;
  std::vector<uint8_t> plane_;
  bool hasFailed_ = false;
};

}  // namespace

FrameSource::FrameSource(media::Size video)
    : videoSize_(video), size_(media::fitInside(video, {kAnalysedWidth, 4 * kAnalysedWidth})) {}

media::Size FrameSource::pictureSize() const {
  return media::fitInside(videoSize_, {kLongestPictureSide, kLongestPictureSide});
}

// The size is checked first, since both subclasses depend on it. Raw video also needs a positive
// frame rate, because RawFrames::time() divides by it.
std::unique_ptr<FrameSource> FrameSource::open(IAssetAccess* video, tVideoKind kind, const VideoInfo& info) {
  if (info.size.empty()) return nullptr;
  if (kind == tVideoKind::kVideoKindRawYuv) {
    auto stream = filter::openData(video);
    return stream && info.frameRate > 0 ? std::make_unique<RawFrames>(std::move(stream), info) : nullptr;
  }
  auto source = StreamSource::open(video);
  if (!source) return nullptr;
  CXString extension = filter::extensionOf(video);
  extension.toLower();
  auto frames = std::make_unique<MovieFrames>(std::move(source), extension.toUtf8(), info.size);
  return frames->isOpen() ? std::move(frames) : nullptr;
}
