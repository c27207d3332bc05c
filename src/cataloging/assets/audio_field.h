// The value of a sound field, which it can play and record. The process has one player and one recorder; a recording
// belongs to the object that has started it. Playing and recording are for the main thread.
#pragma once

#include <optional>
#include <vector>

#include "base/pack/pack.h"

/// Only uncompressed sound can be played and recorded.
namespace sound_compression {
/// Unsigned at 8 bits; signed, low byte first, at 16.
inline constexpr FourCC kRaw = "raw "_fcc;
inline constexpr FourCC kSignedHighFirst = "twos"_fcc;
inline constexpr FourCC kSignedLowFirst = "sowt"_fcc;
}  // namespace sound_compression

struct SoundSettings {
  FourCC compression = sound_compression::kRaw;
  /// Samples a second, times 65536.
  uint32_t sampleRate = 22050u << 16;
  int32_t sampleSize = 8;
  int32_t channels = 1;
};

struct audioInfo : SoundSettings {
  int32_t milliseconds = 0;
  int32_t samplesPerPacket = 0;
  int32_t bytesPerPacket = 0;
  int32_t bytesPerFrame = 0;
  int32_t bytesPerSample = 0;
};

class CAudioField {
 public:
  CAudioField() = default;
  CAudioField(const CAudioField&) = delete;
  CAudioField& operator=(const CAudioField&) = delete;
  ~CAudioField() { stop(); }

  /// The bytes of the field, as a record holds them. None mean no sound; damaged ones fail and change nothing.
  bool setData(ByteSpan bytes);
  std::vector<uint8_t> getData() const;
  size_t getDataSize() const { return sound_.bytes().size(); }

  size_t getSampleDataSize() const { return samples().size(); }
  /// As many bytes as fit.
  bool getSampleData(std::span<uint8_t> buffer) const;
  bool getInfo(audioInfo* info) const;

  /// False while any sound is playing.
  bool startPlaying();
  void stopPlaying();
  bool startRecording(const SoundSettings& settings);
  /// A recording that has failed leaves the former sound.
  void stopRecording();
  void cancelRecording();
  void stop();
  /// Also finishes what has come to its end.
  bool isBusy();

  /// True when the user has confirmed.
  static bool showSetupDialog(SoundSettings* settings);

 private:
  std::vector<uint8_t> samples() const;
  std::optional<SoundSettings> settings() const;

  Pack sound_;
  SoundSettings recordingAs_;
};
