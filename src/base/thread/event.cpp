/*
 * Guards a flag with a mutex and a condition variable, so a signal set before anybody waits is not
 * lost.
 */
#include "base/thread/event.h"

#include "base/thread/thread.h"
#include "base/thread/timed_wait.h"

void CZthEvent::set() {
  // Notifying under the lock lets the waiter destroy the event at once.
  const std::scoped_lock guard(mutex_);
  signalled_ = true;
  changed_.notify_all();
}

void CZthEvent::reset() {
  const std::scoped_lock guard(mutex_);
  signalled_ = false;
}

bool CZthEvent::wait(uint32_t milliseconds) {
  std::unique_lock guard(mutex_);
  const bool signalled =
      timedWait(changed_, guard, milliseconds, CZthThread::currentStopToken(), [this] { return signalled_; });
  // Cleared under the lock, so of several waiters woken only one finds the signal.
  if (reset_ == Reset::kAuto) signalled_ = false;
  guard.unlock();
  // The lock is released first, so a suspended thread doesn't block `set`.
  CZthThread::pauseWhileSuspended();
  return signalled;
}
