// The base of every worker thread: derive, override `run`, `start`. Its methods may be called from any thread.
//
// A thread is never killed. `stop` asks it to end and waits; from then on its `CZthEvent` waits, its sleeps and its
// waits for the main thread end at once, and `run` must look at `stopRequested`. A derived class whose `run` uses its
// own members calls `stop` in its own destructor.
#pragma once

#include <cstdint>
#include <memory>
#include <stop_token>
#include <string>
#include <thread>

#include "base/thread/event.h"

enum class tThreadPriority : int32_t { kNormal = 0, kBelowNormal = 1, kIdle = 2 };

class CZthThread {
 public:
  /// Selects the constructor that stands for the calling thread, which becomes the main thread.
  struct Attached {};

  /// The name is cut to 63 bytes.
  explicit CZthThread(const char* name = nullptr);
  explicit CZthThread(Attached);
  CZthThread(const CZthThread&) = delete;
  CZthThread& operator=(const CZthThread&) = delete;
  virtual ~CZthThread();

  virtual void run() {}

  /// True when the thread runs, or did already. It takes over the language of the thread that made the object.
  bool start();

  /// True when the thread has ended within the time.
  bool join(uint32_t milliseconds = kWaitForever);

  /// Asks the thread to end, without waiting.
  void requestStop();
  bool stopRequested() const;

  /// Asks and waits. False only when the thread calls it itself.
  bool stop();

  /// A suspended thread halts after its next wait or sleep.
  bool suspend();
  bool resume();

  bool isAlive() const;
  const char* getName() const { return name_.c_str(); }

  /// Both take effect at the next `start`. An object that deletes itself must not be touched after that.
  void adjustPriority(tThreadPriority priority) { priority_ = priority; }
  void setAutoDelete() { autoDelete_ = true; }

  /// Null on a thread that has no such object.
  static CZthThread* currentThread();

  /// For waits of your own that a stop should end; never set on a thread without an object.
  static std::stop_token currentStopToken();

  /// Halts the calling thread while it is suspended.
  static void pauseWhileSuspended();

  static void sleepMilliSecs(uint32_t milliseconds);

  /// Threads are not counted.
  static uint32_t countActive() { return 0; }

 private:
  struct State;

  void threadMain(const std::shared_ptr<State>& state);

  std::shared_ptr<State> state_;  ///< Shared with the running thread, which may outlive this object.
  std::string name_;
  tThreadPriority priority_ = tThreadPriority::kNormal;
  uint8_t language_;
  bool attached_ = false;
  bool autoDelete_ = false;
};
