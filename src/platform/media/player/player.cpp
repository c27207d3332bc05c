/*
 * Plays a movie by a clock: the position is where playing last started plus the time since then,
 * and frames and sound follow it. The owner calls `update` again and again, which notices the end,
 * supplies the sound and returns a frame when a new one is due. Frames come from a queue with its
 * own thread, sound from a feed that is made anew at each start or jump. Both read the file
 * through one locked source.
 */
#include "platform/media/player/player.h"

#include <algorithm>
#include <chrono>
#include <limits>

#include "platform/media/player/frame_queue.h"
#include "platform/media/player/sound_feed.h"

namespace media {
namespace {

/// Lets the frames and the sound be read on different threads.
class SharedSource final : public ByteSource {
 public:
  // The size is read once, so asking for it needs no lock. The source is held by reference and
  // must outlive this.
  explicit SharedSource(ByteSource& source) : source_(source), size_(source.size()) {}

  uint64_t size() const override { return size_; }
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    const std::scoped_lock guard(mutex_);
    return source_.readAt(offset, buffer);
  }

 private:
  ByteSource& source_;
  const uint64_t size_;
  std::mutex mutex_;
};

double steadySeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace

Player::Player(const Movie& movie, PlayerDevices devices)
    : devices_(std::move(devices)),
      source_(std::make_unique<SharedSource>(movie.source())),
      end_(movie.info().duration) {
  if (!devices_.clock) devices_.clock = steadySeconds;
}

Player::~Player() = default;

Result<std::unique_ptr<Player>> Player::open(const Movie& movie, PlayerDevices devices) {
  std::unique_ptr<Player> player(new Player(movie, std::move(devices)));
  const MovieInfo& info = movie.info();
  if (std::ranges::count(info.tracks, TrackKind::kSound, &Track::kind) > 0) {
    // Sound that cannot be opened is left out, and the pictures play alone.
    if (auto sound = SoundReader::open(*player->source_, movie.extension())) player->sound_ = std::move(*sound);
  }
  const auto& segment = movie.activeSegment();
  if (info.size.empty()) {
    if (!player->sound_) return Status::kUnsupported;
    if (segment) player->setRange(segment->start, segment->end);
    return player;
  }

  auto frames = FrameReader::open(*player->source_, movie.extension());
  if (!frames) return frames.status();
  // Has to come before the queue gets the reader, which from then on belongs to the decoding
  // thread.
  if (!(*frames)->seek(0)) return Status::kDamaged;
  const bool isStill = !(*frames)->nextTime() && !player->sound_ && info.duration <= 0;
  if (isStill) return Status::kUnsupported;
  player->frames_ = std::make_unique<FrameQueue>(std::move(*frames));
  player->size_ = info.size;
  player->setFrameSize(info.size);
  if (segment) player->setRange(segment->start, segment->end);
  return player;
}

void Player::setFrameSize(Size size) {
  if (!frames_ || size.empty() || size == frameSize_) return;
  frameSize_ = size;
  frames_->restart(position(), size);
}

void Player::setRange(double start, double end) {
  start_ = start;
  end_ = std::max(start, end);
  seek(start);
}

// An end of 0 or less means that the length is not known yet, so nothing limits the position until
// `update` finds the last frame.
double Player::limit() const { return end_ > 0 ? end_ : std::numeric_limits<double>::max(); }

double Player::position() const {
  // Started at 3 seconds when the clock showed 100, it gives 5.5 at 102.5. While paused,
  // `position_` holds by itself.
  return std::min(startedAt_ ? position_ + devices_.clock() - *startedAt_ : position_, limit());
}

void Player::seek(double seconds) {
  position_ = std::max(start_, std::min(seconds, limit()));
  if (frames_) frames_->restart(position_, frameSize_);
  if (!startedAt_) return;
  // The clock is read after the sound has started, so the time this takes isn't counted as played.
  startSound();
  startedAt_ = devices_.clock();
}

void Player::play() {
  if (startedAt_) return;
  // Playing from the end begins anew. `startedAt_` is still empty here, so `seek` leaves the sound
  // to the call below.
  if (position_ >= limit()) seek(start_);
  // The first loudspeaker takes a while to open.
  startSound();
  startedAt_ = devices_.clock();
}

void Player::pause() {
  // Must be read before `startedAt_` is cleared, or the time played since the start would be lost.
  position_ = position();
  startedAt_.reset();
  feed_.reset();
}

void Player::setVolume(double volume) {
  volume_ = volume;
  if (feed_) feed_->setVolume(volume);
}

void Player::startSound() {
  // The old feed goes before another speaker is opened, as both would use the same sound reader.
  feed_.reset();
  auto speaker = sound_ && devices_.openSpeaker ? devices_.openSpeaker(SoundFeed::kFormat) : nullptr;
  if (!speaker) return;
  feed_ = std::make_unique<SoundFeed>(*sound_, std::move(speaker), position_);
  feed_->setVolume(volume_);
}

std::optional<Frame> Player::update() {
  // Sets the end of a movie of unknown length once its last frame has been taken. The next check
  // then sees the end reached in the same call.
  if (end_ <= 0 && isPlaying() && frames_ && frames_->isDrained()) end_ = position();
  if (isPlaying() && position() >= limit()) {
    // Pausing first keeps `seek` from starting the sound again at the end. A looping movie goes on
    // playing, so there `seek` restarts both sound and clock.
    if (!looping_) pause();
    seek(looping_ ? start_ : end_);
  }
  const double now = position();
  if (feed_) feed_->supply(now, limit());
  return frames_ ? frames_->take(now) : std::nullopt;
}

// Stays true after a jump while paused, until `update` has fetched the frame for the new place.
bool Player::isBusy() const { return isPlaying() || (frames_ && frames_->isRestarting()); }

}  // namespace media
