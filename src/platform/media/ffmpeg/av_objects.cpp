#include "platform/media/ffmpeg/av_objects.h"

#include "platform/media/importers/failure.h"

namespace media {
namespace {

template <class Owner>
Owner allocated(typename Owner::pointer object) {
  require(object != nullptr, Status::kTooLarge);
  return Owner(object);
}

/// The scaler assumes standard-definition video unless it is told the frame's matrix and range.
void applyColorSpace(SwsContext* scaler, const AVFrame& frame) {
  int* sourceMatrix = nullptr;
  int* targetMatrix = nullptr;
  int sourceIsFull = 0;
  int targetIsFull = 0;
  int brightness = 0;
  int contrast = 0;
  int saturation = 0;
  if (sws_getColorspaceDetails(scaler, &sourceMatrix, &sourceIsFull, &targetMatrix, &targetIsFull, &brightness,
                               &contrast, &saturation) < 0) {
    return;
  }
  sws_setColorspaceDetails(scaler, sws_getCoefficients(frame.colorspace),
                           sourceIsFull || frame.color_range == AVCOL_RANGE_JPEG, targetMatrix, targetIsFull,
                           brightness, contrast, saturation);
}

}  // namespace

FramePtr newFrame() { return allocated<FramePtr>(av_frame_alloc()); }
PacketPtr newPacket() { return allocated<PacketPtr>(av_packet_alloc()); }

CodecPtr openDecoder(AVCodecID id, const AVCodecParameters* parameters, int threads) {
  const AVCodec* codec = avcodec_find_decoder(id);
  require(codec != nullptr, Status::kUnsupported);
  CodecPtr decoder = allocated<CodecPtr>(avcodec_alloc_context3(codec));
  require(!parameters || avcodec_parameters_to_context(decoder.get(), parameters) >= 0);
  decoder->thread_count = threads;
  decoder->max_pixels = kMaxFramePixels;
  require(avcodec_open2(decoder.get(), codec, nullptr) >= 0, Status::kUnsupported);
  return decoder;
}

FramePtr decodeAlone(AVCodecContext& decoder, const AVPacket& packet) {
  require(avcodec_send_packet(&decoder, &packet) >= 0);
  avcodec_send_packet(&decoder, nullptr);
  FramePtr frame = newFrame();
  require(avcodec_receive_frame(&decoder, frame.get()) >= 0);
  return frame;
}

FramePtr newFrame(Size size, AVPixelFormat format) {
  require(!size.empty() && size.area() <= kMaxFramePixels, Status::kTooLarge);
  FramePtr frame = newFrame();
  frame->width = static_cast<int>(size.width);
  frame->height = static_cast<int>(size.height);
  frame->format = format;
  require(av_frame_get_buffer(frame.get(), 0) >= 0, Status::kTooLarge);
  return frame;
}

void scaleFrame(ScalerPtr& scaler, const AVFrame& from, AVFrame& to, int flags) {
  scaler.reset(sws_getCachedContext(scaler.release(), from.width, from.height, static_cast<AVPixelFormat>(from.format),
                                    to.width, to.height, static_cast<AVPixelFormat>(to.format), flags, nullptr, nullptr,
                                    nullptr));
  require(scaler != nullptr, Status::kUnsupported);
  applyColorSpace(scaler.get(), from);
  require(sws_scale(scaler.get(), from.data, from.linesize, 0, from.height, to.data, to.linesize) > 0);
}

Picture convertFrame(const AVFrame& frame, Size size, uint32_t channels) {
  const FramePtr scaled = newFrame(size, channels == 4 ? AV_PIX_FMT_RGBA : AV_PIX_FMT_RGB24);
  ScalerPtr scaler;
  scaleFrame(scaler, frame, *scaled, SWS_BICUBIC | SWS_FULL_CHR_H_INT | SWS_ACCURATE_RND);

  Picture picture{size, channels, std::vector<uint8_t>(size.area() * channels)};
  for (uint32_t y = 0; y < size.height; ++y) {
    std::copy_n(scaled->data[0] + ptrdiff_t{scaled->linesize[0]} * y, picture.rowBytes(), picture.row(y));
  }
  return picture;
}

// These names differ between the versions of FFmpeg.

int64_t durationOf(const AVFrame& frame) {
#if LIBAVUTIL_VERSION_MAJOR < 58
  return frame.pkt_duration;
#else
  return frame.duration;
#endif
}

std::span<const uint8_t> sideDataOf(const AVStream& stream, AVPacketSideDataType type) {
#if LIBAVCODEC_VERSION_MAJOR < 61
  size_t length = 0;
  const uint8_t* bytes = av_stream_get_side_data(&stream, type, &length);
  return {bytes, bytes ? length : 0};
#else
  const AVCodecParameters& parameters = *stream.codecpar;
  const auto* data = av_packet_side_data_get(parameters.coded_side_data, parameters.nb_coded_side_data, type);
  return data ? std::span<const uint8_t>(data->data, data->size) : std::span<const uint8_t>();
#endif
}

}  // namespace media
