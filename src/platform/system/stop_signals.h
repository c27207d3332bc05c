// The signals by which others ask the process to end: SIGTERM, SIGINT and SIGHUP.
#pragma once

#include <functional>
#include <thread>

namespace platform {

/// While it lives, each of them calls `onSignal`, on a thread of its own, in place of ending the process. One that was
/// ignored stays so, as `nohup` wants it for SIGHUP. For one object at a time.
class StopSignals {
 public:
  explicit StopSignals(std::function<void()> onSignal);
  ~StopSignals();
  StopSignals(const StopSignals&) = delete;
  StopSignals& operator=(const StopSignals&) = delete;

 private:
  std::jthread listener_;
};

}  // namespace platform
