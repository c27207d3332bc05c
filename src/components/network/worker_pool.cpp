#include "components/network/worker_pool.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

#include "base/error/error.h"
#include "base/thread/thread.h"
#include "components/network/transport.h"

namespace network {

struct WorkerPool::Shared {
  void work();
  void bookTime();

  const char* name;
  size_t threadLimit;

  std::mutex lock;
  std::condition_variable queued;
  std::deque<std::function<void()>> jobs;
  std::vector<std::unique_ptr<CZthThread>> workers;
  size_t running = 0;
  bool stopped = false;

  Clock::time_point booked = Clock::now();
  Clock::duration busyTime{};
  Clock::duration wholeTime{};
};

class WorkerPool::Worker final : public CZthThread {
 public:
  explicit Worker(std::shared_ptr<Shared> shared) : CZthThread(shared->name), shared_(std::move(shared)) {}
  ~Worker() override { stop(); }

  void run() override { std::exchange(shared_, nullptr)->work(); }

 private:
  std::shared_ptr<Shared> shared_;
};

void WorkerPool::Shared::work() {
  const ErrorKeeper keepErrors;
  std::unique_lock guard(lock);
  while (true) {
    queued.wait(guard, [&] { return stopped || !jobs.empty(); });
    if (jobs.empty()) return;
    auto job = std::move(jobs.front());
    jobs.pop_front();
    bookTime();
    ++running;

    guard.unlock();
    job();
    job = nullptr;
    uerResetError_func();
    guard.lock();

    bookTime();
    --running;
  }
}

void WorkerPool::Shared::bookTime() {
  const auto now = Clock::now();
  const auto passed = now - std::exchange(booked, now);
  wholeTime += passed;
  if (running) busyTime += passed;
}

WorkerPool::WorkerPool(const char* name, size_t threadLimit) : shared_(new Shared{name, threadLimit}) {}

bool WorkerPool::submit(std::function<void()> job) {
  Shared& pool = *shared_;
  {
    const std::scoped_lock guard(pool.lock);
    if (pool.stopped) return false;
    if (pool.running + pool.jobs.size() >= pool.workers.size() && pool.workers.size() < pool.threadLimit) {
      if (auto worker = std::make_unique<Worker>(shared_); worker->start()) pool.workers.push_back(std::move(worker));
      if (pool.workers.empty()) return false;
    }
    pool.jobs.push_back(std::move(job));
  }
  pool.queued.notify_one();
  return true;
}

void WorkerPool::stop() {
  std::vector<std::unique_ptr<CZthThread>> workers;
  {
    const std::scoped_lock guard(shared_->lock);
    shared_->stopped = true;
    workers.swap(shared_->workers);
  }
  shared_->queued.notify_all();
  for (const auto& worker : workers) worker->requestStop();
}

double WorkerPool::takeActivity() {
  const std::scoped_lock guard(shared_->lock);
  shared_->bookTime();
  const double busy = std::exchange(shared_->busyTime, {}).count();
  const double whole = std::exchange(shared_->wholeTime, {}).count();
  return whole > 0 ? busy / whole : 0;
}

}  // namespace network
