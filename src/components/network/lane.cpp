#include "components/network/lane.h"

#include "base/error/error.h"
#include "components/network/waiting.h"

namespace network {
namespace {

constexpr std::chrono::seconds kStallLimit{5};

}  // namespace

void Lane::add(std::function<void()> job) {
  std::unique_lock guard(lock_);
  jobs_.push_back(std::move(job));
  ++added_;
  if (runners_ == width_) return;
  ++runners_;
  guard.unlock();
  // A pool that has stopped, or cannot start its first thread, leaves the work to the caller.
  const auto run = [self = shared_from_this()] { self->run(); };
  if (!pool_.submit(run)) run();
}

bool Lane::runHere(const std::function<void()>& job) {
  {
    const std::scoped_lock guard(lock_);
    if (runners_ > 0 || !jobs_.empty()) return false;
    jobs_.push_back(job);
    ++added_;
    ++runners_;
  }
  run();
  return true;
}

uint64_t Lane::added() const {
  const std::scoped_lock guard(lock_);
  return added_;
}

bool Lane::isIdle() const {
  const std::scoped_lock guard(lock_);
  return done_ == added_;
}

void Lane::waitFor(uint64_t count) {
  std::unique_lock guard(lock_);
  while (done_ < count) {
    const uint64_t before = done_;
    if (!waitUntil(progressed_, guard, Clock::now() + kStallLimit, true, [&] { return done_ != before; })) return;
  }
}

void Lane::run() {
  std::unique_lock guard(lock_);
  while (!jobs_.empty()) {
    auto job = std::move(jobs_.front());
    jobs_.pop_front();
    guard.unlock();
    job();
    job = nullptr;
    uerResetError_func();
    guard.lock();
    ++done_;
    progressed_.notify_all();
  }
  --runners_;
}

}  // namespace network
