// The queue behind main_thread.h and `CThreadAction`. Its one lock also guards whether an action has finished, so that
// finishing and signalling are one step, and the main thread can wait for "finished or more to do".
#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "base/thread/main_thread.h"

class CThreadAction;

class MainThreadQueue {
 public:
  static MainThreadQueue& instance();

  void adoptCallingThread() { mainThreadID_ = cthGetCurrentThreadID(); }
  uint32_t mainThreadID() const { return mainThreadID_; }

  void open();
  void close();
  void setHooks(MainLoopHooks hooks);

  /// False when the queue is closed.
  bool post(CThreadAction* action);
  int32_t runQueued(uint32_t waitMilliseconds);

  /// After this the action's waiter may delete it.
  void finish(CThreadAction* action);

  /// A worker that is asked to stop withdraws its action, unless that runs already.
  void waitInWorker(CThreadAction* action);
  void waitInMainThread(CThreadAction* action);
  bool isDispatching() const { return dispatching_; }

  std::atomic<bool> menuLoopActive = false;

 private:
  CThreadAction* takeNext();

  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::deque<CThreadAction*> actions_;
  MainLoopHooks hooks_;
  bool open_ = false;
  std::atomic<uint32_t> mainThreadID_ = 0;
  std::atomic<bool> dispatching_ = false;
};
