// Owners for FFmpeg's objects, and the conversion of its frames.
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <memory>
#include <span>

#include "platform/media/movie.h"
#include "platform/media/movie_writer.h"

namespace media {

template <auto kFree>
struct FreeByAddress {
  template <class T>
  void operator()(T* object) const {
    kFree(&object);
  }
};

using CodecPtr = std::unique_ptr<AVCodecContext, FreeByAddress<avcodec_free_context>>;
using FormatPtr = std::unique_ptr<AVFormatContext, FreeByAddress<avformat_close_input>>;
using FramePtr = std::unique_ptr<AVFrame, FreeByAddress<av_frame_free>>;
using PacketPtr = std::unique_ptr<AVPacket, FreeByAddress<av_packet_free>>;

struct FreeScaler {
  void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
using ScalerPtr = std::unique_ptr<SwsContext, FreeScaler>;

/// FFmpeg holds whole frames, so this bounds the memory that a false size can cost.
inline constexpr int64_t kMaxFramePixels = 100'000'000;

// These throw Failure.
FramePtr newFrame();
PacketPtr newPacket();
/// `parameters` may be null for a still image.
CodecPtr openDecoder(AVCodecID id, const AVCodecParameters* parameters, int threads = 1);
/// With the padding that the scaler needs, which writes whole vectors.
FramePtr newFrame(Size size, AVPixelFormat format);
/// Converts one frame into the other. The scaler is made, or used again if it fits.
void scaleFrame(ScalerPtr& scaler, const AVFrame& from, AVFrame& to, int flags);
/// Decodes a packet that is a whole picture by itself.
FramePtr decodeAlone(AVCodecContext& decoder, const AVPacket& packet);
/// Scales the frame to the size, as red, green, blue and, for four channels, alpha.
Picture convertFrame(const AVFrame& frame, Size size, uint32_t channels);

/// 0 when it is not known.
int64_t durationOf(const AVFrame& frame);
/// What the file says of all pictures of the stream. Empty when it says nothing.
std::span<const uint8_t> sideDataOf(const AVStream& stream, AVPacketSideDataType type);

std::unique_ptr<Movie> openFFmpegMovie(ByteSource& source, std::string_view extension);
std::unique_ptr<FrameReader> openFFmpegFrames(ByteSource& source, std::string_view extension);
std::unique_ptr<SoundReader> openFFmpegSound(ByteSource& source, std::string_view extension);
std::unique_ptr<MovieWriter> createFFmpegMovie(const std::string& path, const MovieFormat& format);

}  // namespace media
