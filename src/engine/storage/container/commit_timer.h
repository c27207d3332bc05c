// Runs a commit on a thread of its own, a while after it was first asked for. Safe to call from any thread.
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

  /// Asks for a commit. True when one has been asked for too long ago: then the caller is to make it.
  bool request();
  /// Says that a commit has just been made.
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
