#include "base/thread/main_thread_queue.h"

#include "base/thread/thread.h"
#include "base/thread/thread_action.h"
#include "base/thread/timed_wait.h"

namespace {

/// A short action is over before the main thread starts on other work, which could call back into the waiter.
constexpr uint32_t kQuietWaitMilliseconds = 50;

/// Window events do not signal the queue, so they are looked for this often.
constexpr uint32_t kEventPollMilliseconds = 5;

}  // namespace

MainThreadQueue& MainThreadQueue::instance() {
  // Never destroyed: workers may still post while the process ends.
  static auto* queue = new MainThreadQueue;
  return *queue;
}

void MainThreadQueue::open() {
  const std::scoped_lock guard(mutex_);
  open_ = true;
}

void MainThreadQueue::close() {
  std::unique_lock guard(mutex_);
  open_ = false;
  guard.unlock();
  while (CThreadAction* action = takeNext()) {
    if (action->autoDelete_) {
      delete action;
    } else {
      finish(action);
    }
  }
}

void MainThreadQueue::setHooks(MainLoopHooks hooks) {
  const std::scoped_lock guard(mutex_);
  hooks_ = std::move(hooks);
  if (hooks_.wake && !actions_.empty()) hooks_.wake();
}

bool MainThreadQueue::post(CThreadAction* action) {
  const std::scoped_lock guard(mutex_);
  if (!open_) return false;
  actions_.push_back(action);
  changed_.notify_all();
  // Under the lock, so that no call is still on its way once the hooks have been removed.
  if (hooks_.wake) hooks_.wake();
  return true;
}

CThreadAction* MainThreadQueue::takeNext() {
  const std::scoped_lock guard(mutex_);
  if (actions_.empty()) return nullptr;
  CThreadAction* action = actions_.front();
  actions_.pop_front();
  // The action may open a dialog, whose event loop must hear of the ones behind it.
  if (hooks_.wake && !actions_.empty()) hooks_.wake();
  return action;
}

int32_t MainThreadQueue::runQueued(uint32_t waitMilliseconds) {
  std::unique_lock guard(mutex_);
  timedWait(changed_, guard, waitMilliseconds, {}, [this] { return !actions_.empty(); });
  // An action that posts itself again must not keep the loop from its other work.
  const auto queued = static_cast<int32_t>(actions_.size());
  guard.unlock();

  int32_t done = 0;
  for (; done < queued; ++done) {
    CThreadAction* action = takeNext();
    if (!action) break;
    action->doAction();
  }
  return done;
}

void MainThreadQueue::finish(CThreadAction* action) {
  const std::scoped_lock guard(mutex_);
  action->finished_ = true;
  changed_.notify_all();
}

void MainThreadQueue::waitInWorker(CThreadAction* action) {
  const std::stop_token stop = CZthThread::currentStopToken();
  const auto finished = [&] { return action->finished_; };
  std::unique_lock guard(mutex_);
  if (changed_.wait(guard, stop, finished) || std::erase(actions_, action) > 0) return;
  changed_.wait(guard, finished);
}

void MainThreadQueue::waitInMainThread(CThreadAction* action) {
  std::unique_lock guard(mutex_);
  if (timedWait(changed_, guard, kQuietWaitMilliseconds, {}, [&] { return action->finished_; })) return;

  const bool wasDispatching = dispatching_.exchange(true);
  while (!action->finished_) {
    const std::function<void()> dispatchEvents = hooks_.dispatchEvents;
    guard.unlock();
    runQueued(0);
    if (dispatchEvents) dispatchEvents();
    guard.lock();
    timedWait(changed_, guard, dispatchEvents ? kEventPollMilliseconds : kWaitForever, {},
              [&] { return action->finished_ || !actions_.empty(); });
  }
  dispatching_ = wasDispatching;
}
