// A thread that runs a subclass's ThreadMain. It is made suspended, and Resume starts it.
//
// A thread is never interrupted: a body that runs for long calls ShouldStop now and then, which is also where Suspend
// takes hold. A subclass whose body uses its members calls Kill in its own destructor. The operations belong to the
// thread that owns the object.
#pragma once

#include <cstdint>
#include <memory>
#include <thread>

class ZT_M_Thread {
 public:
  static constexpr int32_t kPriorityError = 0x7FFFFFFF;

  ZT_M_Thread();
  ZT_M_Thread(const ZT_M_Thread&) = delete;
  ZT_M_Thread& operator=(const ZT_M_Thread&) = delete;
  virtual ~ZT_M_Thread();

  /// These do not nest.
  void Suspend();
  void Resume();
  bool IsSuspend() const;
  /// Asks the body to stop and waits until it has. A body that was never started does not run.
  void Kill();
  bool HasCompleted() const;

  /// 0 is normal and larger is more urgent. Both answer kPriorityError when there is no thread or the system refuses,
  /// as it does when an ordinary user raises a priority. SetPriority answers the previous one.
  int32_t GetPriority() const;
  int32_t SetPriority(int32_t priority);

  static void YieldThread(ZT_M_Thread* = nullptr) {}
  static void SleepThread(uint32_t milliseconds);

 protected:
  /// A ZT_BaseException that leaves it is shown to the user; any other exception just ends the thread.
  virtual uint32_t ThreadMain() = 0;

  /// For the body: waits while the thread is suspended.
  bool ShouldStop() const;
  uint32_t GetID() const;

 private:
  struct State;

  static uint32_t ThreadEntry(ZT_M_Thread* object, const std::shared_ptr<State>& state);

  std::shared_ptr<State> state_;  // Shared with the thread, since a body may delete its own object.
  std::thread thread_;
};
