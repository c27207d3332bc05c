// Keeps a loudspeaker supplied with a movie's sound, in step with the player's clock. One thread.
#pragma once

#include "platform/media/movie_readers.h"
#include "platform/sound/sound_device.h"

namespace media {

class SoundFeed {
 public:
  static constexpr sound::Format kFormat{kSoundRate, sizeof(int16_t), kSoundChannels};

  /// The reader must outlive the feed, whose end silences the loudspeaker.
  SoundFeed(SoundReader& reader, std::unique_ptr<sound::Stream> speaker, double seconds);

  /// Fills the loudspeaker's buffer with what follows `now`, but with nothing from `end` on.
  void supply(double now, double end);
  void setVolume(double volume) { speaker_->setVolume(volume); }

 private:
  void moveTo(double seconds);

  SoundReader& reader_;
  const std::unique_ptr<sound::Stream> speaker_;
  /// The time of the next sample to write.
  double written_ = 0;
  bool ended_ = false;
};

}  // namespace media
