#include "base/thread/thread.h"

#include <pthread.h>
#include <sys/resource.h>

#include <system_error>

#include "base/language/language.h"
#include "base/text/utf8.h"
#include "base/thread/main_thread.h"
#include "base/thread/main_thread_queue.h"
#include "base/thread/timed_wait.h"

namespace {

constexpr size_t kMaxNameBytes = 63;
constexpr size_t kMaxSystemNameBytes = 15;
constexpr int kBelowNormalNiceness = 5;
constexpr int kIdleNiceness = 19;

constinit thread_local CZthThread* current = nullptr;

void applyToCallingThread(tThreadPriority priority) {
  if (priority != tThreadPriority::kBelowNormal && priority != tThreadPriority::kIdle) return;
  const int niceness = priority == tThreadPriority::kIdle ? kIdleNiceness : kBelowNormalNiceness;
  setpriority(PRIO_PROCESS, cthGetCurrentThreadID(), niceness);
}

}  // namespace

struct CZthThread::State {
  std::mutex mutex;
  std::condition_variable_any changed;
  std::thread thread;
  std::stop_source stop;
  bool alive = false;
  bool suspended = false;
};

CZthThread::CZthThread(const char* name)
    : state_(std::make_shared<State>()),
      name_(text::utf8Prefix(name ? name : "<noNameThread>", kMaxNameBytes)),
      language_(uiuGetModuleDefaultLanguage()) {}

CZthThread::CZthThread(Attached) : CZthThread("<MainThread>") {
  attached_ = true;
  state_->alive = true;
  current = this;
  MainThreadQueue::instance().adoptCallingThread();
}

CZthThread::~CZthThread() {
  stop();
  if (current == this) current = nullptr;
  const std::scoped_lock guard(state_->mutex);
  if (state_->thread.joinable()) state_->thread.detach();
}

bool CZthThread::start() {
  // An object that deletes itself may be gone before this function ends.
  const std::shared_ptr<State> state = state_;
  if (!join(0)) return true;
  const std::scoped_lock guard(state->mutex);
  if (state->alive) return true;
  if (state->thread.joinable()) state->thread.detach();
  state->stop = {};
  try {
    state->thread = std::thread([this, state] { threadMain(state); });
  } catch (const std::system_error&) {
    return false;
  }
  state->alive = true;
  return true;
}

void CZthThread::threadMain(const std::shared_ptr<State>& state) {
  current = this;
  pthread_setname_np(pthread_self(), name_.substr(0, kMaxSystemNameBytes).c_str());
  applyToCallingThread(priority_);
  if (language_ != 0) uiuSetModuleDefaultLanguage(language_);
  pauseWhileSuspended();
  run();

  std::unique_lock guard(state->mutex);
  // A thread that deleted its own object inside `run` has none any more.
  const bool deleteObject = current == this && autoDelete_;
  current = nullptr;
  state->alive = false;
  state->suspended = false;
  state->changed.notify_all();
  guard.unlock();
  if (deleteObject) delete this;
}

bool CZthThread::join(uint32_t milliseconds) {
  const std::shared_ptr<State> state = state_;
  std::unique_lock guard(state->mutex);
  if (state->thread.get_id() == std::this_thread::get_id()) return !state->alive;
  if (!timedWait(state->changed, guard, milliseconds, {}, [&] { return !state->alive; })) return false;
  std::thread ended = std::move(state->thread);
  guard.unlock();
  if (ended.joinable()) ended.join();
  return true;
}

void CZthThread::requestStop() {
  if (attached_) return;
  std::unique_lock guard(state_->mutex);
  std::stop_source source = state_->stop;
  guard.unlock();
  source.request_stop();
}

bool CZthThread::stopRequested() const {
  const std::scoped_lock guard(state_->mutex);
  return state_->stop.stop_requested();
}

bool CZthThread::stop() {
  if (attached_) return true;
  requestStop();
  return join();
}

bool CZthThread::suspend() {
  const std::scoped_lock guard(state_->mutex);
  state_->suspended = state_->alive;
  return state_->suspended;
}

bool CZthThread::resume() {
  const std::scoped_lock guard(state_->mutex);
  state_->suspended = false;
  state_->changed.notify_all();
  return true;
}

bool CZthThread::isAlive() const {
  const std::scoped_lock guard(state_->mutex);
  return state_->alive;
}

CZthThread* CZthThread::currentThread() { return current; }

std::stop_token CZthThread::currentStopToken() {
  if (!current) return {};
  const std::scoped_lock guard(current->state_->mutex);
  return current->state_->stop.get_token();
}

void CZthThread::pauseWhileSuspended() {
  if (!current) return;
  State& state = *current->state_;
  std::unique_lock guard(state.mutex);
  state.changed.wait(guard, state.stop.get_token(), [&] { return !state.suspended; });
}

void CZthThread::sleepMilliSecs(uint32_t milliseconds) {
  if (milliseconds == 0) std::this_thread::yield();
  CZthEvent().wait(milliseconds);
}
