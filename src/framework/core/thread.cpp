#include "framework/core/thread.h"

#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <condition_variable>
#include <mutex>

#include "framework/core/exceptions.h"

struct ZT_M_Thread::State {
  void set(bool State::*flag, bool value) {
    const std::scoped_lock guard(lock);
    this->*flag = value;
    changed.notify_all();
  }

  bool get(bool State::*flag) {
    const std::scoped_lock guard(lock);
    return this->*flag;
  }

  /// Answers whether the thread is to stop.
  bool waitWhileSuspended() {
    std::unique_lock guard(lock);
    changed.wait(guard, [this] { return !suspended || stopping; });
    return stopping;
  }

  std::mutex lock;
  std::condition_variable changed;
  bool started = false;
  bool suspended = true;
  bool stopping = false;
  bool completed = false;
  pid_t id = 0;
};

ZT_M_Thread::ZT_M_Thread() : state_(std::make_shared<State>()), thread_(ThreadEntry, this, state_) {
  std::unique_lock guard(state_->lock);
  state_->changed.wait(guard, [this] { return state_->started; });
}

ZT_M_Thread::~ZT_M_Thread() { Kill(); }

uint32_t ZT_M_Thread::ThreadEntry(ZT_M_Thread* object, const std::shared_ptr<State>& state) {
  state->id = gettid();
  state->set(&State::started, true);
  uint32_t result = 0;
  try {
    if (!state->waitWhileSuspended()) result = object->ThreadMain();
  } catch (const ZT_BaseException& exception) {
    exception.ShowMessage();
  } catch (...) {
    // Ends this thread, not the program.
  }
  state->set(&State::completed, true);
  return result;
}

void ZT_M_Thread::Suspend() { state_->set(&State::suspended, true); }

void ZT_M_Thread::Resume() { state_->set(&State::suspended, false); }

bool ZT_M_Thread::IsSuspend() const { return state_->get(&State::suspended); }

bool ZT_M_Thread::HasCompleted() const { return state_->get(&State::completed); }

bool ZT_M_Thread::ShouldStop() const { return state_->waitWhileSuspended(); }

uint32_t ZT_M_Thread::GetID() const { return static_cast<uint32_t>(state_->id); }

void ZT_M_Thread::Kill() {
  state_->set(&State::stopping, true);
  if (!thread_.joinable()) return;
  if (thread_.get_id() == std::this_thread::get_id()) {
    thread_.detach();
  } else {
    thread_.join();
  }
}

int32_t ZT_M_Thread::GetPriority() const {
  if (HasCompleted()) return kPriorityError;
  errno = 0;
  const int niceness = getpriority(PRIO_PROCESS, GetID());
  return errno == 0 ? -niceness : kPriorityError;
}

int32_t ZT_M_Thread::SetPriority(int32_t priority) {
  const int32_t previous = GetPriority();
  return previous != kPriorityError && setpriority(PRIO_PROCESS, GetID(), -priority) == 0 ? previous : kPriorityError;
}

void ZT_M_Thread::SleepThread(uint32_t milliseconds) {
  std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}
