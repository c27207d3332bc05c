/*
 * Plays the video track of a file frame by frame for a reader that asks for the next time,
 * advances and renders. It holds two decoded frames, the current one and the one after it, so that
 * the time of the next change is known before it is due. Seeking fills both, advancing moves them
 * up by one, and rendering scales the current frame and turns it upright. An error while decoding
 * counts as the end of the track.
 */
#include "platform/media/ffmpeg/movie_description.h"
#include "platform/media/ffmpeg/stream_decoder.h"
#include "platform/media/importers/failure.h"

namespace media {
namespace {

/// So that rounding does not lose a frame that starts just at the wanted time.
constexpr double kToleranceSeconds = 1e-4;
constexpr double kStandingSeconds = 0.25;

class FFmpegFrames final : public FrameReader {
 public:
  FFmpegFrames(ByteSource& source, std::string_view extension) : decoder_(source, extension, TrackKind::kVideo) {}

  // Moves forward until the next frame is later than the wanted time, which leaves the last one
  // that has begun as the current one. With frames at 0, 0.04 and 0.08, a seek to 0.05 ends with
  // 0.04 current and 0.08 next. If even the first frame is later, it becomes the current one, as
  // the loop runs at least once.
  bool seek(double seconds) override {
    seconds += kToleranceSeconds;
    next_ = orNull([&] { return decoder_.restartBefore(seconds); });
    if (!next_) return false;
    do {
      advance();
    } while (next_ && *nextTime() <= seconds);
    return true;
  }

  std::optional<double> nextTime() const override {
    return next_ ? std::optional(decoder_.timeOf(*next_)) : std::nullopt;
  }

  void advance() override {
    // The new frame is decoded before the exchange. After the last frame next_ is null, and a
    // further call leaves current_ in place.
    if (next_) current_ = std::exchange(next_, orNull([&] { return decoder_.next(); }));
  }

  Result<Frame> render(Size size) override {
    if (!current_) return Status::kNoPicture;
    return catchFailure([&] {
      const Orientation orientation = orientationOf(decoder_.stream());
      // Scaling comes first, in the orientation in which the frame is stored, and the finished
      // picture is turned afterwards.
      Picture upright = makeUpright(scaleTo(turned(size, orientation)), orientation);
      return Frame{decoder_.timeOf(*current_), size, std::move(upright.pixels)};
    });
  }

 private:
  template <class Work>
  static FramePtr orNull(Work&& work) {
    auto frame = catchFailure(work);
    return frame ? std::move(*frame) : nullptr;
  }

  Picture scaleTo(Size size) {
    // The target is kept between calls and made anew only when the size changes.
    if (!scaled_ || size != scaledSize_) scaled_ = newFrame(size, AV_PIX_FMT_BGRA);
    scaledSize_ = size;
    // The quick conversion tints greys a little, which only shows in a picture that stands.
    const bool stands = !next_ || *nextTime() - decoder_.timeOf(*current_) > kStandingSeconds;
    scaleFrame(scaler_, *current_, *scaled_,
               stands ? SWS_BICUBIC | SWS_FULL_CHR_H_INT | SWS_ACCURATE_RND : SWS_BILINEAR);
    Picture picture{size, Frame::kPixelBytes, {}};
    picture.pixels.reserve(size.area() * Frame::kPixelBytes);
    for (uint32_t y = 0; y < size.height; ++y) {
      // Rows in a frame can be longer than their pixels, so each is copied on its own and the
      // result has no gaps.
      const uint8_t* row = scaled_->data[0] + ptrdiff_t{scaled_->linesize[0]} * y;
      picture.pixels.insert(picture.pixels.end(), row, row + picture.rowBytes());
    }
    return picture;
  }

  StreamDecoder decoder_;
  FramePtr current_;
  FramePtr next_;
  ScalerPtr scaler_;
  FramePtr scaled_;
  Size scaledSize_;
};

}  // namespace

std::unique_ptr<FrameReader> openFFmpegFrames(ByteSource& source, std::string_view extension) {
  return std::make_unique<FFmpegFrames>(source, extension);
}

}  // namespace media
