/*
 * Opens a video, renders its frames at an even size and turns them into planes of luminance and
 * colour. The media layer counts in seconds and the callers in frames, so the frame rate converts
 * between the two. nextPicture and pictureAt move the same reader and end in show, which
 * overwrites the one picture and its planes, so a caller must be done with a picture before it
 * asks for another. The index of key frames is built on request and then kept.
 */
#include "video/decoder/video_decoder.h"

#include <algorithm>
#include <cmath>

namespace {

// Used when the movie reports no positive rate, since pictureAt divides by it.
constexpr double kUsualFrameRate = 25;

/// How much of blue, green and red makes up a sample, in 65536ths.
using Weights = std::array<int32_t, 3>;

// The limited range of BT.709.
constexpr Weights kToY = {4064, 40256, 11967};
// These weights add up to almost nothing, so a grey pixel gives 128.
constexpr Weights kToU = {28784, -22189, -6596};
constexpr Weights kToV = {-2641, -26145, 28784};
constexpr int32_t kBlack = 16;
constexpr int32_t kGrey = 128;

// Takes sums over `pixels` pixels, in the order blue, green, red. Adding half before the shift
// rounds to the nearest: for white, 56287 * 255 becomes 219, and with the base 235.
uint8_t sampleOf(const Weights& weights, int32_t base, const std::array<int32_t, 3>& sums, int32_t pixels) {
  constexpr int32_t kHalf = 1 << 15;
  const int32_t level = weights[0] * sums[0] + weights[1] * sums[1] + weights[2] * sums[2];
  return static_cast<uint8_t>(base + ((level / pixels + kHalf) >> 16));
}

/// Both sides of the frame are even.
void convertToPlanes(const media::Frame& frame, std::vector<uint8_t>& planes) {
  const size_t width = frame.size.width;
  const size_t height = frame.size.height;
  // Each colour plane has a quarter of the samples: a frame of 4 by 2 takes 8 + 2 + 2 = 12 bytes.
  planes.resize(width * height * 3 / 2);
  uint8_t* luminance = planes.data();
  uint8_t* u = luminance + width * height;
  uint8_t* v = u + width * height / 4;
  const uint8_t* pixel = frame.pixels.data();
  for (size_t i = 0; i < width * height; ++i, pixel += media::Frame::kPixelBytes) {
    *luminance++ = sampleOf(kToY, kBlack, {pixel[0], pixel[1], pixel[2]}, 1);
  }
  for (size_t y = 0; y < height; y += 2) {
    const uint8_t* upper = frame.pixels.data() + y * frame.rowBytes();
    const uint8_t* lower = upper + frame.rowBytes();
    // Both rows move on by two pixels of 4 bytes, and one sample of each colour covers the block
    // of four.
    for (size_t x = 0; x < width; x += 2, upper += 8, lower += 8) {
      std::array<int32_t, 3> sums{};
      for (size_t c = 0; c < sums.size(); ++c) sums[c] = upper[c] + upper[c + 4] + lower[c] + lower[c + 4];
      *u++ = sampleOf(kToU, kGrey, sums, 4);
      *v++ = sampleOf(kToV, kGrey, sums, 4);
    }
  }
}

}  // namespace

std::unique_ptr<VideoDecoder> VideoDecoder::open(std::unique_ptr<media::ByteSource> source,
                                                 const std::string& extension) {
  if (!source) return nullptr;
  std::unique_ptr<VideoDecoder> decoder(new VideoDecoder);
  // The decoder must own the source before the movie and the frames are opened on it.
  decoder->source_ = std::move(source);
  auto movie = media::Movie::open(*decoder->source_, extension);
  if (!movie || (*movie)->info().size.empty()) return nullptr;
  auto frames = media::FrameReader::open(*decoder->source_, extension);
  if (!frames) return nullptr;
  decoder->movie_ = std::move(*movie);
  decoder->frames_ = std::move(*frames);
  const media::MovieInfo& info = decoder->movie_->info();
  // Rounded down to even sides, as the colour planes need, but not to zero: 641 by 1 becomes 640
  // by 2.
  decoder->size_ = {std::max(info.size.width & ~1u, 2u), std::max(info.size.height & ~1u, 2u)};
  decoder->frameRate_ = info.frameRate > 0 ? info.frameRate : kUsualFrameRate;
  return decoder;
}

int32_t VideoDecoder::frameAt(double seconds) const {
  return static_cast<int32_t>(std::clamp<double>(std::round(seconds * frameRate_), 0, INT32_MAX));
}

const DecodedVideoPicture* VideoDecoder::show() {
  const auto frame = frames_->render(size_);
  if (!frame) return nullptr;
  convertToPlanes(*frame, planes_);
  picture_ = {frameAt(frame->time), static_cast<int32_t>(size_.width), static_cast<int32_t>(size_.height),
              planes_.data()};
  return &picture_;
}

const DecodedVideoPicture* VideoDecoder::nextPicture() {
  if (!isStarted_) {
    isStarted_ = frames_->seek(0);
    return isStarted_ ? show() : nullptr;
  }
  // At the end this gives null without moving the reader.
  if (!frames_->nextTime()) return nullptr;
  frames_->advance();
  return show();
}

const DecodedVideoPicture* VideoDecoder::pictureAt(int32_t frame) {
  // After a failed seek, nextPicture starts again from the beginning.
  isStarted_ = frames_->seek(frame / frameRate_);
  return isStarted_ ? show() : nullptr;
}

bool VideoDecoder::findIndex(int32_t first, int32_t last, VideoIndex& index) {
  if (index_.empty()) {
    for (const auto& [time, position] : movie_->keyFrames()) {
      index_.push_back({frameAt(time), static_cast<uint32_t>(position), time});
    }
    // The searches below need the entries in the order of their frames.
    std::ranges::stable_sort(index_, {}, &VideoIndexEntry::frame);
  }
  const auto end = std::ranges::upper_bound(index_, last, {}, &VideoIndexEntry::frame);
  auto begin = std::ranges::upper_bound(index_.begin(), end, first, {}, &VideoIndexEntry::frame);
  // Steps back to the key frame at or before `first`, if there is one. With keys at 0, 50 and 100,
  // frames 60 to 90 give the one entry 50.
  if (begin != index_.begin()) --begin;
  if (begin == end) return false;
  // Every stream begins with a header, and no later one says anything else about the pictures.
  index = {&*begin, static_cast<int32_t>(end - begin), index_.data(), 1};
  return true;
}
