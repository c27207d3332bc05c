// Runs jobs on threads that are started as they are needed, up to a limit. Safe to call from any thread.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <mutex>

namespace network {

class WorkerPool {
 public:
  WorkerPool(const char* name, size_t threadLimit);
  ~WorkerPool() { stop(); }

  /// Errors that the job leaves pending are dropped. False after `stop`.
  bool submit(std::function<void()> job);

  /// Runs the jobs that are queued, and joins the threads. A job may call it.
  void stop();

 private:
  struct Shared;
  class Worker;

  /// False when the pool has no thread at all.
  bool addWorker(std::unique_lock<std::mutex>& guard);

  std::shared_ptr<Shared> shared_;  ///< A thread that stops its own pool outlives it.
};

}  // namespace network
