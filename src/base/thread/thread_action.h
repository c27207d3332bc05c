// Work that another thread, usually the main thread, runs once for the caller.
//
// Either the caller waits, owns the action and receives its error; or it does not, and the action deletes itself
// after running. For a lambda use `callInMainThread` or `postToMainThread`.
#pragma once

#include <atomic>
#include <functional>

#include "base/error/error_state.h"

class CThreadAction {
 public:
  /// An action that is waited for never deletes itself.
  explicit CThreadAction(bool waitFinished = false, bool autoDelete = true)
      : waitFinished_(waitFinished), autoDelete_(autoDelete && !waitFinished) {}
  CThreadAction(const CThreadAction&) = delete;
  CThreadAction& operator=(const CThreadAction&) = delete;
  virtual ~CThreadAction() = default;

  /// The work; false, with the reason in the error state, when it fails.
  virtual bool run() = 0;

  /// Runs the action on the calling thread and releases whoever waits for it.
  bool doAction();

  /// Hands the action to the main thread. With waiting, it answers what `run` did and makes its error the caller's.
  /// False at once when it cannot be delivered; the action then still belongs to the caller.
  bool executeInMainThreadInternal();

  /// Blocks until `doAction` is over. The main thread goes on handling actions and window events meanwhile.
  void waitFinished();
  bool getWaitFinished() const { return waitFinished_; }

  /// After the wait: what `run` answered, with its error made the calling thread's.
  bool takeResult();

  /// True while the main thread handles window events inside `waitFinished`.
  static bool isDispatchEventRunning();

 private:
  friend class MainThreadQueue;

  const bool waitFinished_;
  const bool autoDelete_;
  bool succeeded_ = false;
  bool finished_ = false;  ///< Guarded by the queue's lock.
  SavedError error_;
};

/// Runs `work` on the main thread and waits for it; its result and error become the caller's.
bool callInMainThread(std::function<bool()> work);

/// Queues `work` for the main thread, even when called there. False when the queue is closed.
bool postToMainThread(std::function<void()> work);
