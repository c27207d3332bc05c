// A signal that threads wait for. Safe to use from any thread; a waiter may destroy it as soon as its wait is over.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

/// The time-out that never runs out.
inline constexpr uint32_t kWaitForever = UINT32_MAX;

class CZthEvent {
 public:
  /// An automatic event lets one waiter through for each signal; a manual one stays signalled until `reset`.
  enum class Reset { kAuto, kManual };

  explicit CZthEvent(Reset reset = Reset::kAuto) : reset_(reset) {}

  void set();
  void reset();

  /// False when the time has run out, or when the calling `CZthThread` has been asked to stop.
  bool wait(uint32_t milliseconds = kWaitForever);

  /// A wait of no time, so it uses up the signal of an automatic event.
  bool isSet() { return wait(0); }

 private:
  std::mutex mutex_;
  std::condition_variable_any changed_;
  const Reset reset_;
  bool signalled_ = false;
};
