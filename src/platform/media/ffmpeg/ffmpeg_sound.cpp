extern "C" {
#include <libswresample/swresample.h>
}

#include <cmath>

#include "platform/media/ffmpeg/stream_decoder.h"
#include "platform/media/importers/failure.h"

namespace media {
namespace {

// Gives a sound track as 16-bit samples at kSoundRate with kSoundChannels interleaved. Decoded
// frames pass through the resampler into waiting_, from which read takes what it needs. Sizes and
// counts here are single samples, not groups of one per channel.
class FFmpegSound final : public SoundReader {
 public:
  FFmpegSound(ByteSource& source, std::string_view extension) : decoder_(source, extension, TrackKind::kSound) {
    require(resampler_ != nullptr, Status::kTooLarge);
  }

  void seek(double seconds) override {
    // Throws away what the resampler still holds of the old position. The next frame sets it up
    // again.
    swr_close(resampler_.get());
    waiting_.clear();
    silence_ = 0;
    ended_ = !catchFailure([&] { return startAt(seconds); });
  }

  // Silence comes first, then the waiting samples, with more decoded as needed. Fewer samples than
  // asked for are returned only when the track has ended or failed.
  size_t read(std::span<int16_t> samples) override {
    const size_t silent = std::min(silence_, samples.size());
    std::ranges::fill(samples.first(silent), 0);
    silence_ -= silent;
    samples = samples.subspan(silent);

    while (waiting_.size() < samples.size() && !ended_) {
      const auto more = catchFailure([&] { return append(decoder_.next()); });
      // At the end append answers false but may still have added the resampler's last samples, so
      // the copy below comes after this loop.
      ended_ = !more || !*more;
    }
    const size_t count = std::min(waiting_.size(), samples.size());
    std::copy_n(waiting_.begin(), count, samples.begin());
    drop(count);
    return silent + count;
  }

 private:
  static size_t samplesIn(double seconds) {
    constexpr double kLongestSeconds = 1e7;
    // Rounds to whole moments before multiplying by the channels, so that a cut never falls
    // between left and right.
    return static_cast<size_t>(std::llround(std::clamp(seconds, 0.0, kLongestSeconds) * kSoundRate)) * kSoundChannels;
  }

  void drop(size_t count) {
    waiting_.erase(waiting_.begin(), waiting_.begin() + static_cast<ptrdiff_t>(std::min(count, waiting_.size())));
  }

  double endOf(const AVFrame& frame) const {
    // A missing sample rate counts as 1, which avoids a division by zero.
    return decoder_.timeOf(frame) + static_cast<double>(frame.nb_samples) / std::max(frame.sample_rate, 1);
  }

  bool startAt(double seconds) {
    FramePtr frame = decoder_.restartBefore(seconds);
    while (frame && endOf(*frame) <= seconds) frame = decoder_.next();
    if (!frame) return false;
    // Positive when the frame begins too early, negative when the track begins too late. For a
    // seek to 2.03 and a frame at 2.00, 0.03 seconds are dropped. For a seek to 0 and a first
    // frame at 0.2, nothing is dropped and 0.2 seconds of silence go in front. samplesIn turns
    // negative times into 0, so at most one of the two takes effect.
    const double lead = seconds - decoder_.timeOf(*frame);
    append(std::move(frame));
    drop(samplesIn(lead));
    silence_ = samplesIn(-lead);
    return true;
  }

  /// Null stands for the end, at which the resampler gives up what it holds; the answer is then false.
  bool append(const FramePtr& frame) {
    // Without any frame since the last reset, the resampler has nothing to give up.
    if (!frame && !swr_is_initialized(resampler_.get())) return false;
    if (frame && frame->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC) {
      // The resampler needs to know which channels there are, so a bare count gets the usual
      // layout for that number.
      av_channel_layout_default(&frame->ch_layout, frame->ch_layout.nb_channels);
    }
    FramePtr converted = convert(frame.get());
    if (!converted) {
      // A broadcast may change its format on the way.
      swr_close(resampler_.get());
      // After the reset the resampler takes its input format from this frame. A second failure
      // means that the format cannot be converted.
      if (frame) converted = convert(frame.get());
      require(converted != nullptr, Status::kUnsupported);
    }
    const auto* samples = reinterpret_cast<const int16_t*>(converted->data[0]);
    waiting_.insert(waiting_.end(), samples, samples + ptrdiff_t{converted->nb_samples} * kSoundChannels);
    return frame != nullptr;
  }

  // The fields set here choose the output. FFmpeg sets up a closed resampler from them and the
  // frame, allocates the samples, and refuses a frame whose format differs from the one it was set
  // up for.
  FramePtr convert(const AVFrame* frame) {
    FramePtr converted = newFrame();
    av_channel_layout_default(&converted->ch_layout, kSoundChannels);
    converted->sample_rate = kSoundRate;
    converted->format = AV_SAMPLE_FMT_S16;
    return swr_convert_frame(resampler_.get(), converted.get(), frame) >= 0 ? std::move(converted) : nullptr;
  }

  StreamDecoder decoder_;
  std::unique_ptr<SwrContext, FreeByAddress<swr_free>> resampler_{swr_alloc()};
  /// The samples to give before the track begins.
  size_t silence_ = 0;
  // Converted but not yet read, with the channels interleaved.
  std::vector<int16_t> waiting_;
  bool ended_ = false;
};

}  // namespace

std::unique_ptr<SoundReader> openFFmpegSound(ByteSource& source, std::string_view extension) {
  return std::make_unique<FFmpegSound>(source, extension);
}

}  // namespace media
