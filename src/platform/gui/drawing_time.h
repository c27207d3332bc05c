// Keeps drawings that others have made from taking forever.
#pragma once

#include <algorithm>
#include <cstddef>
#include <ctime>

namespace gui {

/// Asked between two steps, so that whoever waits for a drawing can go on or cancel. Counts the thread's own work, not
/// what else the computer does meanwhile.
class DrawingTime {
 public:
  explicit DrawingTime(double mostSeconds = 3) : mostSeconds_(mostSeconds) {}

  bool isOver() const { return now() - start_ > mostSeconds_; }

  /// After a step that took so many bytes of the drawing. Large maps and plans are honest work: their bytes earn them
  /// more time, but not more than people wait for "Cancel".
  bool isOverAfter(size_t bytes) {
    constexpr double kSecondsPerByte = 2e-6;
    constexpr double kMostSeconds = 15;
    mostSeconds_ = std::min(mostSeconds_ + static_cast<double>(bytes) * kSecondsPerByte, kMostSeconds);
    return isOver();
  }

 private:
  static double now() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
  }

  double mostSeconds_;
  const double start_ = now();
};

}  // namespace gui
