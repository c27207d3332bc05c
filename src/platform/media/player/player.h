// Plays a movie or a sound. The player has no timer: its owner calls `update` often while `isBusy`, and shows the
// frames that it is given. Time comes from a clock and not from the sound, so everything also plays without a
// loudspeaker. One thread uses a player; times are seconds from the movie's start.
#pragma once

#include <functional>

#include "platform/media/movie.h"
#include "platform/media/movie_readers.h"
#include "platform/sound/sound_device.h"

namespace media {

class FrameQueue;
class SoundFeed;

struct PlayerDevices {
  /// Seconds since any fixed moment. Empty for the steady clock.
  std::function<double()> clock{};
  /// Asked each time that sound starts. May be empty, or answer null.
  std::function<std::unique_ptr<sound::Stream>(const sound::Format&)> openSpeaker{};
};

class Player {
 public:
  /// The movie's source must outlive the player, and is read by nobody else meanwhile. A lone picture is refused.
  static Result<std::unique_ptr<Player>> open(const Movie& movie, PlayerDevices devices = {});
  ~Player();

  /// Empty for a sound.
  Size size() const { return size_; }
  /// The size of the frames to come. At first it is the movie's.
  void setFrameSize(Size size);

  /// What is played; at first the movie's active segment, or all. `end` is 0 for a movie that does not tell its length,
  /// until it has played through.
  double start() const { return start_; }
  double end() const { return end_; }
  void setRange(double start, double end);

  double position() const;
  void seek(double seconds);
  /// From the start again, when it stands at the end.
  void play();
  void pause();
  bool isPlaying() const { return startedAt_.has_value(); }
  bool isLooping() const { return looping_; }
  void setLooping(bool looping) { looping_ = looping; }
  /// 0 to 1.
  void setVolume(double volume);

  /// Feeds the loudspeaker, pauses or loops at the end, and answers the frame to show if that has changed.
  std::optional<Frame> update();
  /// It plays, or owes a frame.
  bool isBusy() const;

 private:
  Player(const Movie& movie, PlayerDevices devices);

  double limit() const;
  void startSound();

  PlayerDevices devices_;
  const std::unique_ptr<ByteSource> source_;
  std::unique_ptr<FrameQueue> frames_;
  std::unique_ptr<SoundReader> sound_;
  std::unique_ptr<SoundFeed> feed_;

  Size size_;
  Size frameSize_;
  double start_ = 0;
  double end_ = 0;
  /// While it plays, the position that it had when the clock showed `startedAt_`.
  double position_ = 0;
  std::optional<double> startedAt_;
  bool looping_ = false;
  double volume_ = 1;
};

}  // namespace media
