/*
 * Describes a movie file and picks single pictures out of it: the frame at a given time, a poster,
 * and the times and places of its frames. The constructor reads the description, chooses the
 * largest video and cover streams and limits the container to the video. A picture is found by
 * seeking before the wanted time and decoding up to it, while the lists of times come from packets
 * alone, without decoding. Both ways move the same container, so each starts with a seek of its
 * own and relies on no earlier position.
 */
#include <cmath>

#include "platform/media/ffmpeg/movie_description.h"
#include "platform/media/importers/failure.h"

namespace media {
namespace {

/// Bounds the time that one frame can cost in a file without key frames or with damaged ones.
constexpr int kMaxPacketsPerFrame = 2000;
constexpr double kPosterSeconds = 1;
constexpr double kLongestSeconds = 1e7;

class FFmpegMovie final : public Movie {
 public:
  FFmpegMovie(ByteSource& source, std::string_view extension)
      : source_(source), extension_(extension), container_(source, extension), info_(describeMovie(container_)) {
    video_ = largestStream(container_, info_, TrackKind::kVideo);
    cover_ = largestStream(container_, info_, TrackKind::kCoverArt);
    const bool hasSound = std::ranges::any_of(
        info_.tracks, [](const Track& track) { return track.sampleRate > 0 && track.channels > 0; });
    // A cover alone does not make a movie. There has to be a video, or a sound track with a known
    // rate and channel count.
    require(video_ || hasSound);
    if (video_) {
      container_.readOnly(*video_);
      info_.size = trackOf(*video_).size;
      info_.frameRate = trackOf(*video_).frameRate;
    }
  }

  const MovieInfo& info() const override { return info_; }
  ByteSource& source() const override { return source_; }
  const std::string& extension() const override { return extension_; }
  std::string annotation(Annotation which) const override { return findAnnotation(container_, which); }

  std::vector<uint8_t> iccProfile() const override {
    if (!video_) return {};
    const auto profile = sideDataOf(*video_, AV_PKT_DATA_ICC_PROFILE);
    return {profile.begin(), profile.end()};
  }

  Result<Picture> frameAt(double seconds, Size box) override {
    if (!video_) return Status::kNoPicture;
    return catchFailure([&] { return show(*findFrame(seconds), *video_, box); });
  }

  // Tries the cover, then the picture at one second, then the first one. A clip of 0.6 seconds has
  // no picture at one second, so its middle at 0.3 is taken instead. A duration of zero does not
  // count as short.
  Result<Picture> poster(Size box) override {
    if (cover_) {
      auto cover = catchFailure([&] {
        const CodecPtr decoder = openDecoder(cover_->codecpar->codec_id, cover_->codecpar);
        return show(*decodeAlone(*decoder, cover_->attached_pic), *cover_, box);
      });
      if (cover) return cover;
    }
    const bool isShort = info_.duration > 0 && info_.duration < kPosterSeconds;
    auto frame = frameAt(isShort ? info_.duration / 2 : kPosterSeconds, box);
    return frame ? std::move(frame) : frameAt(0, box);
  }

  std::vector<KeyFrame> keyFrames() override {
    std::vector<KeyFrame> frames;
    readFrames([&](const AVPacket& packet, double time) {
      if (packet.flags & AV_PKT_FLAG_KEY) {
        // FFmpeg gives -1 for an unknown position, which becomes 0 here.
        frames.push_back({time, static_cast<uint64_t>(std::max<int64_t>(packet.pos, 0))});
      }
    });
    return frames;
  }

  std::vector<double> frameTimes() override {
    std::vector<double> times;
    readFrames([&](const AVPacket&, double time) { times.push_back(time); });
    return times;
  }

 private:
  const Track& trackOf(const AVStream& stream) const { return info_.tracks[static_cast<size_t>(stream.index)]; }

  /// Hands out every packet of the video that has a time, from the start on.
  template <class Take>
  void readFrames(const Take& take) {
    if (!video_) return;
    container_.seekBefore(*video_, timestampOf(0));
    const int64_t origin = timestampOf(0);
    const PacketPtr packet = newPacket();
    while (readVideoPacket(*packet)) {
      // Some packets have only a decoding time, which then stands in.
      const int64_t time = packet->pts == AV_NOPTS_VALUE ? packet->dts : packet->pts;
      if (time == AV_NOPTS_VALUE) continue;
      // Times count from the start of the stream. With a time base of 1/600 and a start of 1200, a
      // packet at 1500 is at 0.5 seconds. Those before the start are put at 0.
      const double seconds = static_cast<double>(av_sat_sub64(time, origin)) * av_q2d(video_->time_base);
      take(*packet, std::max(seconds, 0.0));
    }
  }

  Picture show(const AVFrame& frame, const AVStream& stream, Size box) const {
    const Orientation orientation = orientationOf(stream);
    // The box holds for the picture as it is shown, so the size is fitted first and then turned to
    // match the stored frame.
    const Size size = turned(fitInside(trackOf(stream).size, box), orientation);
    return makeUpright(convertFrame(frame, size, 3), orientation);
  }

  // From seconds to the stream's own units, counted from its start. With a time base of 1/600 and
  // a start of 1200, 0.5 seconds become 500000 microseconds, then 300 units, then 1500. Negative
  // times give the start itself. The upper bound keeps the rounding within 64 bits, and rounding
  // down keeps the result from passing the time asked for.
  int64_t timestampOf(double seconds) const {
    const int64_t microseconds = seconds > 0 ? std::llround(std::min(seconds, kLongestSeconds) * AV_TIME_BASE) : 0;
    const int64_t start = video_->start_time == AV_NOPTS_VALUE ? 0 : video_->start_time;
    return av_sat_add64(start, av_rescale_q_rnd(microseconds, {1, AV_TIME_BASE}, video_->time_base, AV_ROUND_DOWN));
  }

  /// Containers without an index land near the time and not on a key frame, so a search that finds
  /// nothing early enough starts again further back.
  FramePtr findFrame(double seconds) {
    if (!decoder_) decoder_ = openDecoder(video_->codecpar->codec_id, video_->codecpar);
    // Taken before the time is cut to the duration. For a time behind the end, the seek goes near
    // the end while the search still runs through to the last frame.
    const int64_t wanted = timestampOf(seconds);
    if (info_.duration > 0) seconds = std::min(seconds, info_.duration);
    FramePtr best;
    // For 10 seconds the seeks go to 10, then 8, then the start, as 10 - 15 is negative. The loop
    // ends once a frame at or before the wanted time is found, or once the seek has reached the
    // start.
    for (const double lead : {0.0, 2.0, 15.0}) {
      seekTo(seconds - lead);
      FramePtr frame = decodeUntil(wanted, /*stopsEarly=*/true);
      // The early stop can leave a decoder without any frame, so the same place is read again with
      // the frames behind it.
      if (!frame) {
        seekTo(seconds - lead);
        frame = decodeUntil(wanted, /*stopsEarly=*/false);
      }
      if (frame) best = std::move(frame);
      if (best && best->best_effort_timestamp <= wanted) break;
      if (seconds - lead <= 0) break;
    }
    require(best != nullptr);
    return best;
  }

  void seekTo(double seconds) {
    container_.seekBefore(*video_, timestampOf(seconds));
    // Drops the frames of the old position. It also lets a decoder that was told of the end take
    // packets again.
    avcodec_flush_buffers(decoder_.get());
  }

  /// The last frame that starts no later than `wanted`, else the first one after it, else null. A frame that stands
  /// alone need not wait for those behind it, which most decoders ask for. A few decode nothing without them.
  FramePtr decodeUntil(int64_t wanted, bool stopsEarly) {
    // Of others, the fields can come one by one.
    stopsEarly = stopsEarly && video_->codecpar->field_order == AV_FIELD_PROGRESSIVE;
    const PacketPtr packet = newPacket();
    FramePtr shown;
    FramePtr next = newFrame();
    for (int packets = 0; packets < kMaxPacketsPerFrame; ++packets) {
      const bool more = readVideoPacket(*packet);
      avcodec_send_packet(decoder_.get(), more ? packet.get() : nullptr);
      // A key frame at just the wanted time needs no other. The null packet sent after it makes
      // the decoder give it out at once, and nothing more can be sent until seekTo flushes.
      const bool isAll = stopsEarly && more && packet->pts == wanted && (packet->flags & AV_PKT_FLAG_KEY) != 0;
      if (isAll) avcodec_send_packet(decoder_.get(), nullptr);
      while (avcodec_receive_frame(decoder_.get(), next.get()) >= 0) {
        const int64_t time = next->best_effort_timestamp;
        // With frames at 0, 40 and 80 and 50 wanted, 0 and then 40 are kept as shown, and 80
        // proves that 40 was the last in time. If 40 is wanted, it is returned as soon as it
        // comes. The third case is a first frame that is already late, which is returned for lack
        // of a better one.
        if (time > wanted && shown) return shown;
        if (time >= wanted) return next;
        // The kept frame needs an object of its own, since receiving into a frame first clears it.
        shown = std::exchange(next, newFrame());
      }
      if (!more || isAll) break;
    }
    return shown;
  }

  bool readVideoPacket(AVPacket& packet) {
    do {
      av_packet_unref(&packet);
      // Packets of other streams are passed over. So are empty ones, which a decoder would take
      // for the end of the stream.
      if (!container_.readPacket(packet)) return false;
    } while (packet.stream_index != video_->index || packet.size == 0);
    return true;
  }

  ByteSource& source_;
  const std::string extension_;
  // The order matters: info_ is read from container_, and video_ and cover_ point into it.
  Container container_;
  MovieInfo info_;
  AVStream* video_ = nullptr;
  AVStream* cover_ = nullptr;
  CodecPtr decoder_;
};

}  // namespace

std::unique_ptr<Movie> openFFmpegMovie(ByteSource& source, std::string_view extension) {
  return std::make_unique<FFmpegMovie>(source, extension);
}

}  // namespace media
