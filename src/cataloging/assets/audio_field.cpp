/*
 * Holds a sound as a pack of keyed items and connects it to the sound device. For playing, the
 * stored settings are turned into a device format and a converted copy of the samples is handed
 * over. Recording runs the other way: startRecording remembers the settings, and stopRecording
 * converts the bytes back and builds a new pack from them. The state in playing and recorder is
 * shared by all fields of the process, so starting or stopping in one field can affect another.
 */
#include "cataloging/assets/audio_field.h"

#include <algorithm>
#include <bit>

#include "platform/system/sound_module.h"

namespace {

using namespace sound_compression;

constexpr FourCC kCompressionKey = "COMP"_fcc;
constexpr FourCC kRateKey = "RATE"_fcc;
constexpr FourCC kSizeKey = "SIZE"_fcc;
constexpr FourCC kChannelsKey = "CHAN"_fcc;
constexpr FourCC kLengthKey = "MSEC"_fcc;
constexpr FourCC kSamplesKey = "DATA"_fcc;

/// The recording dialog names them.
constexpr size_t kRecordingSeconds = 30;
// 30 seconds of 8-bit mono at 22050 Hz take 661500 bytes, so this minimum of 1048576 applies;
// 16-bit stereo at 44100 Hz needs 5292000 and gets them.
constexpr size_t kSmallestRecordingBuffer = 1 << 20;
constexpr int32_t kMostChannels = 8;

// Doesn't say whose sound it is: stopPlaying on another field ends it too. It stays true after the
// sound has run out, until stopPlaying or isBusy clears it.
bool playing = false;
// Not owned. The destructor calls stop, which clears the pointer before its field goes away.
CAudioField* recorder = nullptr;

std::optional<sound::Format> formatOf(const SoundSettings& settings) {
  const FourCC kind = settings.compression;
  const sound::Format format{static_cast<int32_t>(settings.sampleRate >> 16), settings.sampleSize / 8,
                             settings.channels};
  // Besides choosing what can be played, these checks keep bytesPerSecond above zero, and
  // stopRecording divides by it.
  const bool known = (kind == kRaw || kind == kSignedHighFirst || kind == kSignedLowFirst) &&
                     (settings.sampleSize == 8 || settings.sampleSize == 16) && format.samplesPerSecond > 0 &&
                     format.channels > 0 && format.channels <= kMostChannels;
  return known ? std::optional(format) : std::nullopt;
}

size_t bytesPerSecond(const sound::Format& format) {
  return static_cast<size_t>(format.samplesPerSecond) * format.bytesPerSample * format.channels;
}

/// Between the stored form and the device's, in either direction.
void convertSamples(const SoundSettings& settings, std::span<uint8_t> bytes) {
  // Flipping the top bit turns signed into unsigned and back: silence is 0 in one form and 0x80 in
  // the other.
  if (settings.sampleSize == 8 && settings.compression != kRaw) {
    for (uint8_t& sample : bytes) sample ^= 0x80;
  } else if (settings.compression == kSignedHighFirst) {
    // An odd last byte has no partner and stays as it is.
    for (size_t index = 0; index + 1 < bytes.size(); index += 2) std::swap(bytes[index], bytes[index + 1]);
  }
}

}  // namespace

bool CAudioField::setData(ByteSpan bytes) {
  // A recording still running in this field would otherwise replace the new sound when it ends.
  stop();
  Pack sound = bytes.empty() ? Pack() : Pack::fromBytes(bytes);
  if (!bytes.empty() && !sound) return false;
  sound_ = std::move(sound);
  return true;
}

std::vector<uint8_t> CAudioField::getData() const {
  if (!sound_) return {};
  // The swap is done on a copy, because sound_ must stay in the machine's byte order for its
  // views.
  const Pack stored = Pack::copyOf(sound_);
  if (!stored || (std::endian::native != std::endian::big && !upkSwap(stored.get(), false))) return {};
  return {stored.bytes().begin(), stored.bytes().end()};
}

std::vector<uint8_t> CAudioField::samples() const { return sound_.view()[kSamplesKey].asArray<uint8_t>(); }

bool CAudioField::getSampleData(std::span<uint8_t> buffer) const {
  const auto all = samples();
  // A longer buffer keeps its old bytes behind the samples.
  std::copy_n(all.begin(), std::min(all.size(), buffer.size()), buffer.begin());
  return sound_.view().has(kSamplesKey);
}

std::optional<SoundSettings> CAudioField::settings() const {
  const PackView sound = sound_;
  const auto compression = sound.getLong(kCompressionKey);
  const auto rate = sound.getLong(kRateKey);
  const auto size = sound.getLong(kSizeKey);
  const auto channels = sound.getLong(kChannelsKey);
  if (!compression || !rate || !size || !channels) return std::nullopt;
  return SoundSettings{static_cast<FourCC>(*compression), static_cast<uint32_t>(*rate), *size, *channels};
}

bool CAudioField::getInfo(audioInfo* info) const {
  const auto stored = settings();
  const auto format = stored ? formatOf(*stored) : std::nullopt;
  const auto length = sound_.view().getLong(kLengthKey);
  if (!format || !length) return false;
  // For 16-bit stereo this gives 2 bytes a sample and 4 a frame.
  const int32_t bytes = format->bytesPerSample;
  *info = {*stored, *length, 1, bytes, bytes * format->channels, bytes};
  return true;
}

bool CAudioField::startPlaying() {
  const auto stored = settings();
  const auto format = stored ? formatOf(*stored) : std::nullopt;
  if (playing || !format || !sound_.view().has(kSamplesKey) || !sound::loadDevice()) return false;
  auto bytes = samples();
  // Works on the copy from samples(), so the stored sound keeps its byte order.
  convertSamples(*stored, bytes);
  playing = sound::loadDevice()->startPlaying(*format, bytes);
  return playing;
}

void CAudioField::stopPlaying() {
  if (playing) sound::loadDevice()->stopPlaying();
  playing = false;
}

bool CAudioField::startRecording(const SoundSettings& settings) {
  // Settings that can't be used are refused before anything running is stopped.
  const auto format = formatOf(settings);
  if (!format || !sound::loadDevice()) return false;
  stopPlaying();
  // Finishes the former recording, in whichever field it runs, so that its sound is stored there.
  if (recorder) recorder->stopRecording();
  if (!sound::loadDevice()->startRecording(
          *format, std::max(kRecordingSeconds * bytesPerSecond(*format), kSmallestRecordingBuffer))) {
    return false;
  }
  recordingAs_ = settings;
  recorder = this;
  return true;
}

void CAudioField::stopRecording() {
  if (recorder != this) return;
  recorder = nullptr;
  auto bytes = sound::loadDevice()->stopRecording();
  convertSamples(recordingAs_, bytes);
  // 44100 bytes at 22050 bytes a second make 2000 milliseconds. The format exists, since
  // startRecording has accepted these settings.
  const auto length = static_cast<int32_t>(bytes.size() * 1000 / bytesPerSecond(*formatOf(recordingAs_)));
  Pack sound = Pack::record();
  // The former sound is replaced only once there are samples and every item has been written.
  if (!bytes.empty() && sound.putLong(kRateKey, static_cast<int32_t>(recordingAs_.sampleRate)) &&
      sound.putLong(kSizeKey, recordingAs_.sampleSize) && sound.putLong(kChannelsKey, recordingAs_.channels) &&
      sound.putLong(kLengthKey, length) &&
      sound.putLong(kCompressionKey, static_cast<int32_t>(recordingAs_.compression)) &&
      sound.putBytes(kSamplesKey, bytes)) {
    sound_ = std::move(sound);
  }
}

void CAudioField::cancelRecording() {
  if (recorder != this) return;
  recorder = nullptr;
  sound::loadDevice()->stopRecording();
}

void CAudioField::stop() {
  stopPlaying();
  stopRecording();
}

bool CAudioField::isBusy() {
  // Any field reports busy while a sound plays, but a recording counts only for the field that
  // started it.
  if ((playing && sound::loadDevice()->isPlaying()) || (recorder == this && sound::loadDevice()->isRecording()))
    return true;
  // The device has finished by itself: this clears the flag or stores what was recorded.
  stop();
  return false;
}
