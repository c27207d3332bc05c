#include "platform/media/backend.h"
#include "platform/media/ffmpeg/av_objects.h"
#include "platform/media/importers/failure.h"
#include "platform/media/importers/row_sink.h"

namespace media {
namespace {

AVCodecID codecOf(ImageFormat format) {
  switch (format) {
    case ImageFormat::kJpeg:
      return AV_CODEC_ID_MJPEG;
    case ImageFormat::kGif:
      return AV_CODEC_ID_GIF;
    case ImageFormat::kTarga:
      return AV_CODEC_ID_TARGA;
    case ImageFormat::kSgi:
      return AV_CODEC_ID_SGI;
    case ImageFormat::kPict:
      return AV_CODEC_ID_QDRAW;
    default:
      throw Failure{Status::kUnsupported};
  }
}

/// Many Targa and PICT writers leave an unused alpha channel at zero.
void revealIfInvisible(Picture& rgba) {
  for (size_t alpha = 3; alpha < rgba.pixels.size(); alpha += 4) {
    if (rgba.pixels[alpha] != 0) return;
  }
  for (size_t alpha = 3; alpha < rgba.pixels.size(); alpha += 4) rgba.pixels[alpha] = 255;
}

class FFmpegBackend final : public Backend {
 public:
  FFmpegBackend() { av_log_set_level(AV_LOG_QUIET); }

  Result<std::unique_ptr<Movie>> openMovie(ByteSource& source, std::string_view extension) const override {
    return catchFailure([&] { return openFFmpegMovie(source, extension); });
  }

  Result<std::unique_ptr<FrameReader>> openFrames(ByteSource& source, std::string_view extension) const override {
    return catchFailure([&] { return openFFmpegFrames(source, extension); });
  }

  Result<std::unique_ptr<SoundReader>> openSound(ByteSource& source, std::string_view extension) const override {
    return catchFailure([&] { return openFFmpegSound(source, extension); });
  }

  Result<std::unique_ptr<MovieWriter>> createMovie(const std::string& path, const MovieFormat& format) const override {
    return catchFailure([&] { return createFFmpegMovie(path, format); });
  }

  void decodeStill(ImageFormat format, std::vector<uint8_t> file, RowSink& sink) const override {
    const PacketPtr packet = newPacket();
    packet->size = static_cast<int>(file.size());
    file.resize(file.size() + AV_INPUT_BUFFER_PADDING_SIZE);
    packet->data = file.data();
    const FramePtr frame = decodeAlone(*openDecoder(codecOf(format), nullptr), *packet);

    const Size size{static_cast<uint32_t>(frame->width), static_cast<uint32_t>(frame->height)};
    Picture rgba = convertFrame(*frame, size, 4);
    if (format == ImageFormat::kTarga || format == ImageFormat::kPict) revealIfInvisible(rgba);
    sink.begin(size, RowLayout::kRgba);
    for (uint32_t y = 0; y < size.height; ++y) sink.write(rgba.row(y));
  }
};

}  // namespace
}  // namespace media

const media::Backend* folionixMediaBackend() {
  static const media::FFmpegBackend backend;
  return &backend;
}
