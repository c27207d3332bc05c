// Decodes the main video or sound stream of a movie, frame after frame. Its operations throw Failure.
#pragma once

#include "platform/media/ffmpeg/container.h"

namespace media {

class StreamDecoder {
 public:
  StreamDecoder(ByteSource& source, std::string_view extension, TrackKind kind);

  const AVStream& stream() const { return *stream_; }
  /// Null at the end.
  FramePtr next();
  /// Answers a frame from which decoding leads to that time, or else the stream's first; null when there is none.
  FramePtr restartBefore(double seconds);
  /// Seconds on the time line that all streams of the movie share.
  double timeOf(const AVFrame& frame) const;

 private:
  /// False when there is nothing more to give to the decoder.
  bool feed();
  void stamp(AVFrame& frame);

  Container container_;
  AVStream* stream_ = nullptr;
  CodecPtr decoder_;
  PacketPtr packet_ = newPacket();
  /// The stream's timestamp of the movie's start.
  int64_t origin_ = 0;
  /// For a frame that has no timestamp.
  int64_t expected_ = 0;
  bool drained_ = false;
};

}  // namespace media
