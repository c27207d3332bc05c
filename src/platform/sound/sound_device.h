// The default loudspeaker and microphone. They live in a module of their own, since Qt Multimedia is slow to load.
// For the main thread of a program whose event loop runs.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace sound {

/// Samples of one byte are unsigned; those of two are signed, low byte first.
struct Format {
  int32_t samplesPerSecond = 0;
  int32_t bytesPerSample = 0;
  int32_t channels = 0;
};

class Device {
 public:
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
