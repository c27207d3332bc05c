/*
 * Answers the media backend's calls by passing movies, frames, sound and writing on to the FFmpeg
 * classes, and decodes still pictures and GIF frames itself. The open and create calls run inside
 * catchFailure, so a thrown Failure comes back as a Result. The two decode calls have no such
 * wrapper and let it through to their caller. A still goes from the file's bytes through one
 * packet and one decoded frame, then band by band into the row sink. The single backend object
 * sets FFmpeg's global limits when it is built.
 */
#include "platform/media/backend.h"
#include "platform/media/ffmpeg/av_objects.h"
#include "platform/media/importers/failure.h"
#include "platform/media/importers/row_sink.h"

namespace media {
namespace {

/// FFmpeg believes the counts that a file claims for its tables. The largest frames fit in.
constexpr size_t kLargestBuffer = 512 << 20;

// Only these four formats are decoded here; any other throws kUnsupported.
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
    default:
      throw Failure{Status::kUnsupported};
  }
}

// The whole file becomes one packet. The size is noted before the buffer grows, so the padding
// that FFmpeg may read past the end is not counted as data. The pointer is taken after the resize,
// which can move the buffer. The packet only borrows the bytes, so `file` has to outlive the
// decoding.
FramePtr decodeFirst(AVCodecID codec, std::vector<uint8_t> file) {
  const PacketPtr packet = newPacket();
  packet->size = static_cast<int>(file.size());
  file.resize(file.size() + AV_INPUT_BUFFER_PADDING_SIZE);
  packet->data = file.data();
  return decodeAlone(*openDecoder(codec, nullptr), *packet);
}

/// Converts a band at a time, so that the frame is the only whole copy. Answers whether any pixel is visible.
bool writeFrame(const AVFrame& frame, RowLayout layout, RowSink& sink) {
  constexpr uint32_t kBandRows = 256;
  const Size size{static_cast<uint32_t>(frame.width), static_cast<uint32_t>(frame.height)};
  const bool hasAlpha = layout == RowLayout::kRgba;
  bool isVisible = !hasAlpha;
  sink.begin(size, layout);
  for (uint32_t top = 0; top < size.height; top += kBandRows) {
    const uint32_t rows = std::min(kBandRows, size.height - top);
    const FramePtr part(av_frame_clone(&frame));
    require(part != nullptr, Status::kTooLarge);
    // Cropping moves the clone's view and copies no pixels. With 600 rows the bands have 256, 256
    // and 88 rows; the second has crop_top 256 and crop_bottom 600 - 256 - 256 = 88.
    part->crop_top = top;
    part->crop_bottom = size.height - top - rows;
    require(av_frame_apply_cropping(part.get(), AV_FRAME_CROP_UNALIGNED) >= 0);

    const Picture band = convertFrame(*part, {size.width, rows}, hasAlpha ? 4 : 3);
    // Looks at every fourth byte, the alpha, and stops at the first that is not zero. Without
    // alpha isVisible starts out true and nothing is searched.
    for (size_t alpha = 3; !isVisible && alpha < band.pixels.size(); alpha += 4) isVisible = band.pixels[alpha] != 0;
    for (uint32_t y = 0; y < rows; ++y) sink.write(band.row(y));
  }
  return isVisible;
}

class FFmpegBackend final : public Backend {
 public:
  FFmpegBackend() {
    // Both settings hold for the whole process and not just for this object.
    av_log_set_level(AV_LOG_QUIET);
    av_max_alloc(kLargestBuffer);
  }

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

  // A Targa whose alpha is zero throughout is written twice: the second pass calls begin on the
  // same sink again, with the layout kRgb, and replaces the invisible picture.
  void decodeStill(const ImageInfo& info, std::vector<uint8_t> file, RowSink& sink) const override {
    const FramePtr frame = decodeFirst(codecOf(info.format), std::move(file));
    const bool isTarga = info.format == ImageFormat::kTarga;
    // The decoder takes every 16-bit Targa pixel for a colour.
    if (isTarga && info.isGrey() && frame->format == AV_PIX_FMT_RGB555LE) frame->format = AV_PIX_FMT_YA8;
    // Many Targa writers leave an unused alpha channel at zero.
    if (!writeFrame(*frame, RowLayout::kRgba, sink) && isTarga) writeFrame(*frame, RowLayout::kRgb, sink);
  }

  void decodeGifFrame(std::vector<uint8_t> file, const std::function<void(const uint8_t*)>& take) const override {
    const FramePtr frame = decodeFirst(AV_CODEC_ID_GIF, std::move(file));
    // The rows are handed out as they lie in the frame, so the pixel format has to be the one with
    // four bytes per pixel.
    require(frame->format == AV_PIX_FMT_BGRA);
    for (int y = 0; y < frame->height; ++y) take(frame->data[0] + ptrdiff_t{frame->linesize[0]} * y);
  }
};

}  // namespace
}  // namespace media

// Built on the first call and kept until the program ends. The caller does not own it.
const media::Backend* folionixMediaBackend() {
  static const media::FFmpegBackend backend;
  return &backend;
}
