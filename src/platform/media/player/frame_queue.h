// Decodes and scales a few frames ahead, on a thread of its own. One other thread uses the queue.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/media/movie_readers.h"

namespace media {

class FrameQueue {
 public:
  explicit FrameQueue(std::unique_ptr<FrameReader> reader);

  /// Goes on from that time, with frames of that size. Of several requests in quick succession the last one holds.
  void restart(double seconds, Size size);
  /// The frame that shows at that time, unless it was taken before or is not ready yet. Never waits for the decoder.
  std::optional<Frame> take(double seconds);
  /// Whether the first frame after a restart has yet to be taken.
  bool isRestarting() const;
  /// Whether the movie's last frame has been taken.
  bool isDrained() const;

 private:
  struct Request {
    double seconds = 0;
    Size size;
  };
  using Lock = std::unique_lock<std::mutex>;

  void decode(const std::stop_token& stop);
  void serveRequest(Lock& lock);
  void decodeNext(Lock& lock);

  // The decoding thread's own.
  const std::unique_ptr<FrameReader> reader_;
  Size size_;
  bool started_ = false;

  mutable std::mutex mutex_;
  std::condition_variable_any wake_;
  std::optional<Request> request_;
  bool seeking_ = false;
  bool decodedLast_ = false;
  /// Shown whatever the time, even if another request has come since: dragging through a movie shows pictures.
  std::optional<Frame> first_;
  std::deque<Frame> ahead_;
  double now_ = 0;

  std::jthread thread_;
};

}  // namespace media
