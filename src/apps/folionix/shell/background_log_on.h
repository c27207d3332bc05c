// Logs on to servers while the user works on. Main thread only; the program looks at it from time to time.
#pragma once

#include <functional>

#include "base/error/error_state.h"
#include "base/thread/thread.h"

class BackgroundLogOn final : private CZthThread {
 public:
  /// `logOn` runs on a thread of its own, and `open` on the main thread when that has ended.
  BackgroundLogOn(std::function<void()> logOn, std::function<void()> open);
  /// Gives up.
  ~BackgroundLogOn() override { stop(); }

  bool isDone() const { return !isAlive(); }
  /// An error that `logOn` has left is then pending.
  void open() const;

 private:
  void run() override;

  const std::function<void()> logOn_;
  const std::function<void()> open_;
  SavedError error_;
};
