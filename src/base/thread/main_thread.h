// The main thread, on which alone the user interface runs, and its queue of `CThreadAction`s. The queue needs no
// window: it is open from `cthInit` to `cthExit`, and whatever loop the main thread runs calls `runMainThreadActions`.
#pragma once

#include <cstdint>
#include <functional>

/// Makes the calling thread the main thread and opens the queue.
bool cthInit();

/// Closes the queue. Actions still in it never run: their waiters get false, and the others are deleted.
void cthExit();

uint32_t cthGetCurrentThreadID();

/// 0 before `cthInit`.
uint32_t cthGetMainThreadID();
bool isMainThread();

/// Runs the actions that are queued now, oldest first, and answers their number. For the main thread; it may nest.
int32_t runMainThreadActions();

/// The same, after waiting up to that long for there to be one.
int32_t waitAndRunMainThreadActions(uint32_t milliseconds);

/// How an event loop takes part.
struct MainLoopHooks {
  /// Called on any thread when an action has been queued; it must only arrange for `runMainThreadActions` to be called.
  std::function<void()> wake;

  /// Handles the pending window events without blocking; called while the main thread waits for an action.
  std::function<void()> dispatchEvents;
};

/// For the main thread. Empty hooks remove the earlier ones.
void setMainLoopHooks(MainLoopHooks hooks);

/// The main thread says so while a menu is open; other threads that run actions then stop showing errors.
void setMenuLoopActive(bool active);
