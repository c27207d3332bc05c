/*
 * Keeps a short queue of decoded frames filled by a thread that sleeps until there is a request or
 * room. The mutex guards what both threads share, and is released while the reader works, so the
 * caller doesn't wait for decoding. A restart takes effect when the thread next picks up its
 * request.
 */
#include "platform/media/player/frame_queue.h"

#include <utility>

namespace media {
namespace {

constexpr size_t kFramesAhead = 4;
/// A machine that cannot keep up still shows something.
constexpr int kMostSkippedFrames = 8;

}  // namespace

// The thread is the last member: it starts when the others exist, and is stopped and joined before
// they go.
FrameQueue::FrameQueue(std::unique_ptr<FrameReader> reader)
    : reader_(std::move(reader)), thread_([this](const std::stop_token& stop) { decode(stop); }) {}

void FrameQueue::restart(double seconds, Size size) {
  const Lock lock(mutex_);
  request_ = {seconds, size};
  now_ = seconds;
  ahead_.clear();
  wake_.notify_one();
}

std::optional<Frame> FrameQueue::take(double seconds) {
  const Lock lock(mutex_);
  now_ = seconds;
  std::optional<Frame> due = std::exchange(first_, std::nullopt);
  // Hands out the latest frame that is due and drops those before it. With 1.00, 1.04 and 1.08
  // waiting, 1.05 gets 1.04.
  while (!ahead_.empty() && ahead_.front().time <= seconds) {
    due = std::move(ahead_.front());
    ahead_.pop_front();
    wake_.notify_one();
  }
  return due;
}

bool FrameQueue::isRestarting() const {
  const Lock lock(mutex_);
  return request_ || seeking_ || first_;
}

bool FrameQueue::isDrained() const {
  const Lock lock(mutex_);
  return decodedLast_ && !request_ && !seeking_ && !first_ && ahead_.empty();
}

void FrameQueue::decode(const std::stop_token& stop) {
  const auto hasWork = [this] { return request_ || (started_ && reader_->nextTime() && ahead_.size() < kFramesAhead); };
  Lock lock(mutex_);
  while (wake_.wait(lock, stop, hasWork) && !stop.stop_requested()) {
    if (request_) {
      serveRequest(lock);
    } else {
      decodeNext(lock);
    }
    decodedLast_ = !started_ || !reader_->nextTime();
  }
}

void FrameQueue::serveRequest(Lock& lock) {
  const Request request = *std::exchange(request_, std::nullopt);
  // Set under the lock that takes the request, so `isRestarting` sees no gap between the two.
  seeking_ = true;
  lock.unlock();
  size_ = request.size;
  started_ = reader_->seek(request.seconds);
  auto frame = reader_->render(size_);
  lock.lock();
  seeking_ = false;
  if (frame) first_ = std::move(*frame);
}

void FrameQueue::decodeNext(Lock& lock) {
  const double now = now_;
  lock.unlock();
  reader_->advance();
  // Passes frames that are already late without rendering them.
  for (int skipped = 0; skipped < kMostSkippedFrames; ++skipped) {
    const auto following = reader_->nextTime();
    if (!following || *following > now) break;
    reader_->advance();
  }
  auto frame = reader_->render(size_);
  lock.lock();
  // A restart during decoding has cleared the queue, and this frame belongs to the former place.
  if (frame && !request_) ahead_.push_back(std::move(*frame));
}

}  // namespace media
