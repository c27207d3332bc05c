// Jobs of one connection, begun in their order. At most `width` run at once, so a lane of width 1 ends each before it
// begins the next. The threads are those of a shared pool, and no lane can take them all. Safe to call from any thread.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

#include "components/network/worker_pool.h"

namespace network {

class Lane : public std::enable_shared_from_this<Lane> {
 public:
  /// The pool must outlive the jobs.
  Lane(WorkerPool& pool, size_t width) : pool_(pool), width_(width) {}

  void add(std::function<void()> job);
  /// Runs the job on the calling thread. False, with nothing done, unless the lane is idle.
  bool runHere(const std::function<void()>& job);

  /// How many jobs have been added so far.
  uint64_t added() const;
  bool isIdle() const;

  /// Waits until that many jobs are done, or one of them has stood still for long: it may need a lock of the caller.
  void waitFor(uint64_t count);

 private:
  void run();

  WorkerPool& pool_;
  const size_t width_;

  mutable std::mutex lock_;
  std::condition_variable progressed_;
  std::deque<std::function<void()>> jobs_;
  size_t runners_ = 0;
  uint64_t added_ = 0;
  uint64_t done_ = 0;
};

}  // namespace network
