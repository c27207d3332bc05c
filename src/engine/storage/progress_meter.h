// Time limits and progress reports for long operations. Each object belongs to one operation on one thread.
#pragma once

#include <chrono>
#include <utility>

#include "interfaces/values/progress.h"

namespace storage {

class TimeBudget {
 public:
  /// A negative budget is never spent.
  explicit TimeBudget(double seconds) : seconds_(seconds) {}

  bool isSpent() const {
    return seconds_ >= 0 &&
           std::chrono::duration<double>(std::chrono::steady_clock::now() - start_).count() >= seconds_;
  }

 private:
  double seconds_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

/// Passes steps on to a progress object, which may be null: the first at once, then twice a second.
class ProgressMeter {
 public:
  /// `share` is what one step adds to the progress value.
  explicit ProgressMeter(IProgress* progress, double share = 1) : progress_(progress), share_(share) {}
  ProgressMeter(const ProgressMeter&) = delete;
  ~ProgressMeter() { publish(); }

  /// False once the user has cancelled.
  bool advance(int32_t steps = 1) {
    unreported_ += steps * share_;
    if (progress_ && pause_.isSpent()) {
      publish();
      progress_->isCancelled(&cancelled_);
      pause_ = TimeBudget(kPauseSeconds);
    }
    return !cancelled_;
  }

 private:
  static constexpr double kPauseSeconds = 0.5;

  void publish() {
    const auto whole = static_cast<int32_t>(unreported_);
    unreported_ -= whole;
    if (progress_ && whole > 0) progress_->addValue(whole);
  }

  IProgress* progress_;
  double share_;
  double unreported_ = 0;
  bool cancelled_ = false;
  TimeBudget pause_{0};
};

}  // namespace storage
