// A byte pipe between a process and its child over one shared block. One side speaks at a time, and a write returns
// once the other side has taken all of it. A time-out counts from the last progress and reports `kChannelTimedOut`; a
// peer that has gone fails a call without an error. One thread uses each side at a time.
#pragma once

#include <functional>

#include "cataloging/workers/ipc.h"

class CMemoryChannel {
 public:
  using Timeout = std::chrono::milliseconds;
  /// Asked a few times a second during a wait, which ends when it answers false. `waitForData` asks once a second when
  /// it has waited for a second.
  using PeerWatch = std::function<bool()>;

  /// The creating side.
  bool initialize(PeerWatch peerIsAlive);
  /// The opening side.
  bool initialize(int32_t mutexKey, int32_t memoryKey, PeerWatch peerIsAlive);
  void close();

  int32_t getMutexKey() const { return mutex_.getKey(); }
  int32_t getMemoryKey() const { return memory_.getKey(); }

  /// The handshake: the creating side listens, and the opening side connects.
  bool listen(Timeout timeout);
  bool connect(Timeout timeout);

  /// After a time-out every further write fails.
  bool write(std::span<const uint8_t> bytes, Timeout timeout);
  bool read(std::span<uint8_t> bytes, Timeout timeout);
  /// Waits, for as long as the peer lives, until there is something to read.
  bool waitForData();

 private:
  struct Block;
  enum class Step { kWaiting, kProgressed, kDone };
  enum class Outcome { kDone, kTimedOut, kPeerGone };

  Outcome transfer(Timeout timeout, Timeout watchInterval, const std::function<Step(Block&)>& step);

  CIPCMutex mutex_;
  CIPCMemory memory_;
  PeerWatch peerIsAlive_;
  bool usable_ = true;
};
