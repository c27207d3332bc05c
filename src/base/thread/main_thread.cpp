/*
 * Ties the main thread's `CZthThread` object to the queue of actions, to which the other functions
 * pass their calls. Before `cthInit` the main thread's ID is 0, which no thread has, so
 * `isMainThread` is false everywhere.
 */
#include "base/thread/main_thread.h"

#include <unistd.h>

#include <utility>

#include "base/thread/main_thread_queue.h"
#include "base/thread/thread.h"

namespace {

/// Owned from `cthInit` to `cthExit`.
CZthThread* mainThreadObject = nullptr;

}  // namespace

bool cthInit() {
  // A second call keeps the object, but opens the queue again.
  if (!mainThreadObject) mainThreadObject = new CZthThread(CZthThread::Attached());
  MainThreadQueue::instance().open();
  return true;
}

void cthExit() {
  // The queue closes while the thread object still exists. The exchange leaves null behind, so a
  // later `cthInit` makes a new one.
  MainThreadQueue::instance().close();
  delete std::exchange(mainThreadObject, nullptr);
}

uint32_t cthGetCurrentThreadID() { return static_cast<uint32_t>(gettid()); }
uint32_t cthGetMainThreadID() { return MainThreadQueue::instance().mainThreadID(); }
bool isMainThread() { return cthGetCurrentThreadID() == cthGetMainThreadID(); }

int32_t runMainThreadActions() { return waitAndRunMainThreadActions(0); }
int32_t waitAndRunMainThreadActions(uint32_t milliseconds) {
  return MainThreadQueue::instance().runQueued(milliseconds);
}

void setMainLoopHooks(MainLoopHooks hooks) { MainThreadQueue::instance().setHooks(std::move(hooks)); }
void setMenuLoopActive(bool active) { MainThreadQueue::instance().menuLoopActive = active; }
