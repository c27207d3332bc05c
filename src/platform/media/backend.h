// The seam to FFmpeg. Its libraries take long to load, so only the module built from ffmpeg/ links
// them, and that module is loaded when a movie or one of the rarer still formats is first decoded.
#pragma once

#include <functional>

#include "platform/media/movie.h"
#include "platform/media/movie_writer.h"
#include "platform/media/still_image.h"

namespace media {

class RowSink;

/// Stateless, and safe to call from any thread.
class Backend {
 public:
  virtual Result<std::unique_ptr<Movie>> openMovie(ByteSource& source, std::string_view extension) const = 0;
  virtual Result<std::unique_ptr<FrameReader>> openFrames(ByteSource& source, std::string_view extension) const = 0;
  virtual Result<std::unique_ptr<SoundReader>> openSound(ByteSource& source, std::string_view extension) const = 0;
  virtual Result<std::unique_ptr<MovieWriter>> createMovie(const std::string& path,
                                                           const MovieFormat& format) const = 0;
  /// Decodes the first frame of `file` into the sink; throws Failure.
  virtual void decodeStill(const ImageInfo& info, std::vector<uint8_t> file, RowSink& sink) const = 0;
  /// Hands out the rows of a GIF's first frame, each pixel as blue, green, red and opacity; throws Failure.
  virtual void decodeGifFrame(std::vector<uint8_t> file, const std::function<void(const uint8_t*)>& take) const = 0;

 protected:
  ~Backend() = default;
};

/// Null when the module or FFmpeg is not installed.
const Backend* loadBackend();

}  // namespace media

/// The module's entry point.
extern "C" __attribute__((visibility("default"))) const media::Backend* folionixMediaBackend();
