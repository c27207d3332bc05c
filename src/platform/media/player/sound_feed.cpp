/*
 * Tops up the loudspeaker from the reader at each `supply`, and seeks only when the sound has
 * drifted too far from the clock. Once a read falls short, `ended_` stays set, so sound after that
 * needs a new feed.
 */
#include "platform/media/player/sound_feed.h"

#include <algorithm>
#include <cmath>

namespace media {
namespace {

constexpr size_t kPairBytes = kSoundChannels * sizeof(int16_t);
/// A jump is audible, so the sound may be this far from the clock before it makes one.
constexpr double kMostDriftSeconds = 0.3;

double secondsOf(size_t bytes) { return static_cast<double>(bytes / kPairBytes) / kSoundRate; }

}  // namespace

SoundFeed::SoundFeed(SoundReader& reader, std::unique_ptr<sound::Stream> speaker, double seconds)
    : reader_(reader), speaker_(std::move(speaker)) {
  moveTo(seconds);
}

void SoundFeed::moveTo(double seconds) {
  reader_.seek(seconds);
  written_ = seconds;
}

void SoundFeed::supply(double now, double end) {
  const size_t room = speaker_->room() / kPairBytes;
  if (room == 0 || ended_) return;
  // What is written now is heard after the backlog: at 1.0 s with 0.1 s waiting, the next sample
  // should be that of 1.1 s.
  const double due = now + secondsOf(speaker_->backlog());
  if (std::abs(written_ - due) > kMostDriftSeconds) moveTo(due);

  const double pairsLeft = std::clamp((end - written_) * kSoundRate, 0.0, static_cast<double>(room));
  std::vector<int16_t> samples(static_cast<size_t>(std::llround(pairsLeft)) * kSoundChannels);
  const size_t count = reader_.read(samples);
  // Less than the free room means that `end` or the end of the sound was reached.
  ended_ = count < room * kSoundChannels;
  const std::span bytes(reinterpret_cast<const uint8_t*>(samples.data()), count * sizeof(int16_t));
  speaker_->write(bytes);
  written_ += secondsOf(bytes.size());
}

}  // namespace media
