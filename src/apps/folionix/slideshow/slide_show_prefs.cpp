/*
 * Keeps the slide show settings as four preferences: three plain values byte for byte, and the
 * path of the sound file as UTF-8 text. Save puts all four in one batch.
 */
#include "apps/folionix/slideshow/slide_show_prefs.h"

#include "base/settings/prefs.h"

namespace {

constexpr char kSettingsKey[] = "SlideShowPrefs";
constexpr char kCompressionKey[] = "SlideShowCustomCompressionPrefs";
constexpr char kEffectKey[] = "SlideShowCustomEffectsPrefs";
constexpr char kSoundFileKey[] = "SlideShowCustomSoundFilePrefs";

// Reads into a copy, so that a value of another size leaves the default alone: 107 stored bytes do
// not touch the 108 of Settings.
template <class Value>
void load(const char* key, Value& value) {
  Value stored{};
  if (CPrefs().getPrefBinary(key, &stored, sizeof stored) == sizeof stored) value = stored;
}

ByteSpan bytesAt(const void* start, size_t size) { return {static_cast<const uint8_t*>(start), size}; }

}  // namespace

void CSlideShowPrefs::Load() {
  *this = {};
  load(kSettingsKey, settings);
  load(kCompressionKey, compressionSettings);
  load(kEffectKey, effectSettings);
  std::string path(CPrefs().getPrefBinarySize(kSoundFileKey), '\0');
  CPrefs().getPrefBinary(kSoundFileKey, path.data(), static_cast<uint32_t>(path.size()));
  soundFilePath = path.c_str();
}

bool CSlideShowPrefs::Save() const {
  const std::string path = soundFilePath.toUtf8();
  PrefsBatch batch;
  batch.setBinary(kSettingsKey, bytesAt(&settings, sizeof settings));
  batch.setBinary(kCompressionKey, bytesAt(&compressionSettings, sizeof compressionSettings));
  batch.setBinary(kEffectKey, bytesAt(&effectSettings, sizeof effectSettings));
  // The final zero is stored too, so "a.wav" takes 6 bytes, while an empty path takes none.
  batch.setBinary(kSoundFileKey, bytesAt(path.c_str(), path.empty() ? 0 : path.size() + 1));
  return batch.store();
}
