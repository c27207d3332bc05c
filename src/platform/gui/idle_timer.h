// A timer for looking at what nobody announces. While the program is in use it calls back at its own pace. After a
// second without input and posted work all of these timers call once a second, at the same moment, so that an idle
// program hardly wakes. Main thread only.
#pragma once

#include "platform/gui/event_loop.h"

namespace gui {

class IdleTimer {
 public:
  explicit IdleTimer(std::function<void()> callback);
  ~IdleTimer() { stop(); }
  IdleTimer(const IdleTimer&) = delete;
  IdleTimer& operator=(const IdleTimer&) = delete;

  void start(std::chrono::milliseconds period);
  void stop();
  bool isRunning() const;

  /// For the event loop, which says so for each input and for posted work.
  static void noteActivity();
  /// Whether the calling thread is in a callback. What that posts is no activity.
  static bool isInCallback();

 private:
  void call();
  void schedule();

  std::function<void()> callback_;
  std::chrono::milliseconds period_{};
  /// Like any timer, it stands still while its callback runs, which may destroy it.
  const std::shared_ptr<bool> calling_ = std::make_shared<bool>(false);
  Timer timer_{[this] { call(); }};
};

}  // namespace gui
