// Sees to it that every connection is read from. A thread that leaves the reading, to handle a request or because it
// has its reply, mostly takes it up again at once, and no other thread has to be woken. Where nobody does so within
// some milliseconds, the stand-in has a reader thread go on. Safe to call from any thread.
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

#include "base/thread/thread.h"

namespace network {

class Connection;

class StandIn final : private CZthThread {
 public:
  StandIn() : CZthThread("Network stand-in") {}
  ~StandIn() override { stop(); }

  /// For a connection that nobody reads from, until somebody does.
  void watch(std::shared_ptr<Connection> connection);

  /// From now on a reader thread takes over at once.
  void stop();

 private:
  using Connections = std::vector<std::shared_ptr<Connection>>;

  void run() override;

  std::mutex lock_;
  std::condition_variable_any changed_;
  Connections watched_;
  bool stopped_ = false;
};

}  // namespace network
