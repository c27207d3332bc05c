// What received messages may take of the memory, from the first byte of a frame until the message has been handled.
// Safe to call from any thread.
#pragma once

#include "components/network/byte_count.h"

namespace network {

/// The messages of one connection.
class Backlog {
 public:
  /// Waits while too much is to be handled, unless a reply is expected: it may be what the handlers wait for. False
  /// when even that must end, or the calling thread is asked to stop.
  bool waitForRoom();

  /// While one lives, the peer is read from.
  class ExpectedReply {
   public:
    explicit ExpectedReply(Backlog& backlog) : backlog_(backlog) {
      ++backlog_.expectedReplies_;
      backlog_.bytes_.wake();
    }
    ExpectedReply(const ExpectedReply&) = delete;
    ExpectedReply& operator=(const ExpectedReply&) = delete;
    ~ExpectedReply() { --backlog_.expectedReplies_; }

   private:
    Backlog& backlog_;
  };

 private:
  friend class FrameShare;

  ByteCount bytes_;
  std::atomic<int> expectedReplies_ = 0;
};

/// The part of one message, which ends with this object. One thread at a time uses it.
class FrameShare {
 public:
  explicit FrameShare(Backlog& backlog) : backlog_(&backlog) {}
  FrameShare(FrameShare&& other) noexcept : backlog_(other.backlog_), bytes_(std::exchange(other.bytes_, 0)) {}
  ~FrameShare() { shrink(bytes_); }

  /// Waits for memory that the messages of other connections hold; fails when it does not come free. A connection that
  /// holds little never waits, so that none can starve the others.
  bool grow(size_t bytes);
  void shrink(size_t bytes);

 private:
  Backlog* backlog_;
  size_t bytes_ = 0;
};

}  // namespace network
