// The pictures and the sound of a movie, one piece after the other, as a player needs them. Times are seconds from
// the movie's start. A reader serves one thread at a time, and its source must outlive it. Damage ends or thins out
// what is read, and is no failure.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "platform/media/byte_source.h"
#include "platform/media/picture.h"
#include "platform/media/status.h"

namespace media {

/// Pixels as a screen takes them: blue, green, red and 255, in rows without padding.
struct Frame {
  static constexpr uint32_t kPixelBytes = 4;

  double time = 0;
  Size size;
  std::vector<uint8_t> pixels;

  size_t rowBytes() const { return size_t{size.width} * kPixelBytes; }
};

class FrameReader {
 public:
  static Result<std::unique_ptr<FrameReader>> open(ByteSource& source, std::string_view extension = {});

  virtual ~FrameReader() = default;

  /// Makes the frame that shows at that time the current one. False when there is none at all.
  virtual bool seek(double seconds) = 0;
  /// When the frame after the current one starts; nothing at the end.
  virtual std::optional<double> nextTime() const = 0;
  /// Makes that frame the current one.
  virtual void advance() = 0;
  /// The current frame, upright and stretched to the size.
  virtual Result<Frame> render(Size size) = 0;
};

/// All sound is read and written as signed samples of 16 bits at this rate, left and right in turn.
inline constexpr int32_t kSoundRate = 48000;
inline constexpr int32_t kSoundChannels = 2;

class SoundReader {
 public:
  static Result<std::unique_ptr<SoundReader>> open(ByteSource& source, std::string_view extension = {});

  virtual ~SoundReader() = default;

  virtual void seek(double seconds) = 0;
  /// Takes room for whole pairs. Answers the number of samples read, which is short only at the end.
  virtual size_t read(std::span<int16_t> samples) = 0;
};

}  // namespace media
