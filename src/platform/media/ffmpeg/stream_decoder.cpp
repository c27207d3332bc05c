/*
 * Pulls frames out of one stream of a movie and puts them on a time line that starts at the
 * movie's origin. next asks the decoder first and calls feed for another packet only when no frame
 * is ready; each frame passes through stamp, which timeOf relies on. restartBefore jumps, resets
 * the decoder and the reading state together, and then reads on through next.
 */
#include "platform/media/ffmpeg/stream_decoder.h"

#include <cmath>
#include <thread>

#include "platform/media/ffmpeg/movie_description.h"
#include "platform/media/importers/failure.h"

namespace media {
namespace {

/// Bounds the time that one frame can cost in a damaged file.
constexpr int kMaxPacketsPerFrame = 2000;
constexpr unsigned kMostThreads = 4;
constexpr double kLongestSeconds = 1e7;
/// Containers without an index land near the time and not on a key frame, so the search goes further and further back.
constexpr double kLeadSeconds[] = {0, 2, 15, kLongestSeconds};

// The largest video stream wins, cover art excluded; the choice of a sound stream is left to
// FFmpeg.
AVStream* mainStream(const Container& container, TrackKind kind) {
  if (kind == TrackKind::kVideo) return largestStream(container, describeMovie(container), kind);
  const int index = av_find_best_stream(container.get(), AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
  return index >= 0 ? container.streams()[static_cast<size_t>(index)] : nullptr;
}

}  // namespace

// The container has to be declared before stream_, which is picked from it here and points into
// it.
StreamDecoder::StreamDecoder(ByteSource& source, std::string_view extension, TrackKind kind)
    : container_(source, extension), stream_(mainStream(container_, kind)) {
  const bool isVideo = kind == TrackKind::kVideo;
  require(stream_ != nullptr, isVideo ? Status::kNoPicture : Status::kNoSound);
  container_.readOnly(*stream_);
  const unsigned threads = isVideo ? std::clamp(std::thread::hardware_concurrency(), 1u, kMostThreads) : 1;
  decoder_ = openDecoder(stream_->codecpar->codec_id, stream_->codecpar, static_cast<int>(threads));
  decoder_->pkt_timebase = stream_->time_base;
  if (container_->start_time != AV_NOPTS_VALUE) {
    origin_ = av_rescale_q(container_->start_time, {1, AV_TIME_BASE}, stream_->time_base);
  }
  expected_ = origin_;
}

FramePtr StreamDecoder::next() {
  FramePtr frame = newFrame();
  for (int packets = 0; packets < kMaxPacketsPerFrame; ++packets) {
    if (avcodec_receive_frame(decoder_.get(), frame.get()) >= 0) {
      stamp(*frame);
      return frame;
    }
    if (!feed()) break;
  }
  return nullptr;
}

bool StreamDecoder::feed() {
  if (drained_) return false;
  do {
    av_packet_unref(packet_.get());
    // The decoder would take an empty packet for the end of the stream, so those are skipped.
    drained_ = !container_.readPacket(*packet_);
  } while (!drained_ && (packet_->stream_index != stream_->index || packet_->size == 0));
  // Null tells the decoder to hand out the frames it still holds. The answer is true even then, so
  // that next goes on to collect them.
  avcodec_send_packet(decoder_.get(), drained_ ? nullptr : packet_.get());
  return true;
}

void StreamDecoder::stamp(AVFrame& frame) {
  if (frame.best_effort_timestamp == AV_NOPTS_VALUE) frame.best_effort_timestamp = expected_;
  // At least one tick, so that frames without timestamp or duration still move forward.
  expected_ = av_sat_add64(frame.best_effort_timestamp, std::max<int64_t>(durationOf(frame), 1));
}

// For 10 seconds it tries 10, 8 and then 0, and stops at the first try whose frame is not too
// late. As the time is capped at the longest lead, the last try starts at 0.
FramePtr StreamDecoder::restartBefore(double seconds) {
  seconds = std::min(seconds, kLongestSeconds);
  FramePtr first;
  for (const double lead : kLeadSeconds) {
    const double time = std::max(seconds - lead, 0.0);
    const int64_t offset = av_rescale_q(std::llround(time * AV_TIME_BASE), {1, AV_TIME_BASE}, stream_->time_base);
    container_.seekBefore(*stream_, av_sat_add64(origin_, offset));
    avcodec_flush_buffers(decoder_.get());
    drained_ = false;
    expected_ = origin_;
    first = next();
    if (time == 0 || (first && timeOf(*first) <= seconds)) break;
  }
  return first;
}

double StreamDecoder::timeOf(const AVFrame& frame) const {
  const auto ticks = static_cast<double>(av_sat_sub64(frame.best_effort_timestamp, origin_));
  return ticks * stream_->time_base.num / stream_->time_base.den;
}

}  // namespace media
