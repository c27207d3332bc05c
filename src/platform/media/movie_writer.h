// Writes a self-contained QuickTime movie whose frames may last any time, with its index in front. One thread at a
// time. After a failure the file is of no use.
#pragma once

#include <string>

#include "platform/media/movie_readers.h"

namespace media {

/// The numbers are kept in preferences.
enum class VideoCodec : int32_t { kNone = 0, kJpeg = 1, kPng = 2, kMpeg4 = 3, kH264 = 4 };

struct MovieFormat {
  Size size;
  VideoCodec codec = VideoCodec::kJpeg;
  /// 0 to 100, for the codecs that lose something.
  int32_t quality = 85;
  bool hasSound = false;
};

class MovieWriter {
 public:
  /// The units of a second in which frames are timed.
  static constexpr int32_t kTimeScale = 600;

  /// Overwrites the file. kUnsupported when the codec is not installed or refuses the size.
  static Result<std::unique_ptr<MovieWriter>> create(const std::string& path, const MovieFormat& format);

  virtual ~MovieWriter() = default;

  /// The pixels are laid out as those of a Frame, in the movie's size.
  [[nodiscard]] virtual Status addFrame(std::span<const uint8_t> pixels, int64_t duration) = 0;
  /// Best given in step with the frames, since what is ahead waits in memory.
  [[nodiscard]] virtual Status addSound(std::span<const int16_t> samples) = 0;
  [[nodiscard]] virtual Status finish() = 0;
};

}  // namespace media
