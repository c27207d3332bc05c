// Keeps what a listener hears, on whatever threads, and lets a test wait for it.
#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/com/hresult.h"

class NoticeLog {
 public:
  bool waitFor(const std::string& notice) {
    std::unique_lock guard(lock_);
    return changed_.wait_for(guard, kPatience, [&] { return std::ranges::count(notices_, notice) > 0; });
  }
  ptrdiff_t count(const std::string& notice) {
    const std::scoped_lock guard(lock_);
    return std::ranges::count(notices_, notice);
  }
  /// Waits for that many, and answers all.
  std::vector<std::string> take(size_t count) {
    std::unique_lock guard(lock_);
    changed_.wait_for(guard, kPatience, [&] { return notices_.size() >= count; });
    return std::exchange(notices_, {});
  }

 protected:
  HRESULT note(const std::string& notice) {
    const std::scoped_lock guard(lock_);
    notices_.push_back(notice);
    changed_.notify_all();
    return S_OK;
  }

 private:
  static constexpr std::chrono::seconds kPatience{60};

  std::mutex lock_;
  std::condition_variable changed_;
  std::vector<std::string> notices_;
};
