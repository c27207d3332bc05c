// Runs a commit on a thread of its own, a while after it was first asked for, and again until that is satisfied.
// Safe to call from any thread.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

namespace storage {

class CommitTimer {
 public:
  explicit CommitTimer(std::function<void()> commit) : commit_(std::move(commit)) {}
  ~CommitTimer() { stop(); }

  /// Asks for a commit after that time at the latest.
  void request(std::chrono::milliseconds delay);
  /// Says that a commit takes in everything so far, or that none is to be made before the next request.
  void satisfy();
  /// Waits for a running commit, and makes no other until the next request.
  void stop();

 private:
  using Clock = std::chrono::steady_clock;
  void run();

  const std::function<void()> commit_;
  std::mutex lock_;
  std::condition_variable changed_;
  std::optional<Clock::time_point> due_;
  bool stopping_ = false;
  std::thread thread_;
};

}  // namespace storage
