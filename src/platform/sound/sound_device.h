// The default loudspeaker and microphone. They live in a module of their own, since Qt Multimedia is slow to load.
// For the main thread of a program whose event loop runs.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace sound {

/// Samples of one byte are unsigned; those of two are signed, low byte first.
struct Format {
  int32_t samplesPerSecond = 0;
  int32_t bytesPerSample = 0;
  int32_t channels = 0;
};

/// A loudspeaker that is fed piece by piece, and falls silent when it is destroyed.
class Stream {
 public:
  virtual ~Stream() = default;

  /// How many bytes `write` takes now, and how many have been written but not yet played.
  virtual size_t room() const = 0;
  virtual size_t backlog() const = 0;
  virtual void write(std::span<const uint8_t> samples) = 0;
  /// 0 to 1.
  virtual void setVolume(double volume) = 0;
};

class Device {
 public:
  /// Null without a loudspeaker. Streams play beside each other and beside `startPlaying`.
  virtual std::unique_ptr<Stream> openStream(const Format& format) = 0;

  virtual bool startPlaying(const Format& format, std::span<const uint8_t> samples) = 0;
  virtual bool isPlaying() = 0;
  virtual void stopPlaying() = 0;

  /// The recording ends by itself once it has `limit` bytes.
  virtual bool startRecording(const Format& format, size_t limit) = 0;
  virtual bool isRecording() = 0;
  /// Empty when the recording has failed.
  virtual std::vector<uint8_t> stopRecording() = 0;

 protected:
  ~Device() = default;
};

inline constexpr char kModuleName[] = "folionix_sound.so";

}  // namespace sound

extern "C" sound::Device* folionixSoundDevice();
