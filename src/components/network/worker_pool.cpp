/*
 * Spreads queued jobs over threads by way of one `Shared` block, which the pool and its workers
 * own together. `submit` queues a job and starts another thread when the waiting and running jobs
 * outnumber the threads; a thread loops in `work` until the pool is stopped and the queue is
 * empty. `lock` guards the queue, the counters and the thread list, and is released while a job
 * runs or a thread starts.
 */
#include "components/network/worker_pool.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

#include "base/error/error.h"
#include "base/thread/thread.h"

namespace network {

struct WorkerPool::Shared {
  void work();
  // Needs `lock`. Threads still being started count too, else several calls of `submit` would each
  // start one for the same job. With 1 thread, 1 running job and 1 queued, 2 > 1 asks for a second
  // thread.
  bool wantsThread() const {
    const size_t threads = workers.size() + starting;
    return running + jobs.size() > threads && threads < threadLimit;
  }

  const char* name;
  size_t threadLimit;

  std::mutex lock;
  std::condition_variable queued;
  std::deque<std::function<void()>> jobs;
  std::vector<std::unique_ptr<CZthThread>> workers;
  size_t starting = 0;
  size_t running = 0;
  bool stopped = false;
};

class WorkerPool::Worker final : public CZthThread {
 public:
  explicit Worker(std::shared_ptr<Shared> shared) : CZthThread(shared->name), shared_(std::move(shared)) {}
  ~Worker() override { stop(); }

  // The temporary holds the reference until `work` returns, so the state outlasts a pool that is
  // destroyed meanwhile.
  void run() override { std::exchange(shared_, nullptr)->work(); }

 private:
  std::shared_ptr<Shared> shared_;
};

void WorkerPool::Shared::work() {
  const ErrorKeeper keepErrors;
  std::unique_lock guard(lock);
  while (true) {
    queued.wait(guard, [&] { return stopped || !jobs.empty(); });
    // After `stopped`, the jobs still queued are run before the thread ends.
    if (jobs.empty()) return;
    auto job = std::move(jobs.front());
    jobs.pop_front();
    ++running;

    guard.unlock();
    try {
      job();
    } catch (const std::exception&) {
      // Memory has run out where nobody had expected it: the work is lost, but not the process.
    }
    // Destroys what the job has captured while the lock is free, and before pending errors are
    // dropped.
    job = nullptr;
    uerResetError_func();
    guard.lock();
    --running;
  }
}

WorkerPool::WorkerPool(const char* name, size_t threadLimit) : shared_(new Shared{name, threadLimit}) {}

bool WorkerPool::submit(std::function<void()> job) {
  Shared& pool = *shared_;
  std::unique_lock guard(pool.lock);
  // The first thread must exist before the job is queued, so that false means that the job was not
  // taken.
  if (pool.stopped || (pool.workers.empty() && !addWorker(guard))) return false;
  pool.jobs.push_back(std::move(job));
  const bool wantsThread = pool.wantsThread();
  guard.unlock();  // Else the worker would wake only to wait for the lock.
  pool.queued.notify_one();
  if (!wantsThread) return true;
  guard.lock();
  // Asked again, because other calls may have changed the counts while the lock was free.
  if (!pool.stopped && pool.wantsThread()) addWorker(guard);
  return true;
}

/// Starts a thread with the lock released, because that can take long while others are using the processors.
bool WorkerPool::addWorker(std::unique_lock<std::mutex>& guard) {
  Shared& pool = *shared_;
  auto worker = std::make_unique<Worker>(shared_);
  ++pool.starting;
  guard.unlock();
  const bool started = worker->start();
  guard.lock();
  --pool.starting;
  if (!started) return !pool.workers.empty();
  if (!pool.stopped) {
    pool.workers.push_back(std::move(worker));
    return true;
  }
  // `stop` has not seen this worker, so it is ended here, without the lock that its thread needs
  // to leave `work`.
  guard.unlock();
  worker.reset();
  guard.lock();
  return false;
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

}  // namespace network
