#include "base/thread/thread.h"

#include <gtest/gtest.h>

#include <future>

#include "base/thread/local_storage.h"
#include "base/thread/locks.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "tests/support/main_thread_pump.h"

namespace {

class Worker final : public CZthThread {
 public:
  explicit Worker(std::function<void()> work) : work_(std::move(work)) {}
  ~Worker() override { stop(); }
  void run() override { work_(); }

 private:
  std::function<void()> work_;
};

bool anotherThreadCanRead(CZthReadWriteLock& lock) {
  return std::async(std::launch::async, [&] { return std::shared_lock(lock, std::try_to_lock).owns_lock(); }).get();
}

TEST(ReadWriteLock, AWaitingWriterHoldsBackOnlyNewReaders) {
  CZthReadWriteLock lock;
  lock.readlock();
  EXPECT_TRUE(anotherThreadCanRead(lock));
  std::atomic<bool> written = false;
  std::jthread writer([&] {
    const std::scoped_lock write(lock);
    const std::scoped_lock again(lock);
    const std::shared_lock read(lock);
    written = true;
  });
  while (anotherThreadCanRead(lock)) std::this_thread::yield();
  lock.readlock();
  lock.readunlock();
  EXPECT_FALSE(written);
  lock.readunlock();
  writer.join();
  EXPECT_TRUE(written);
}

TEST(ReadWriteLock, AReaderGetsItsTurnAmongManyWriters) {
  CZthReadWriteLock lock;
  std::atomic<bool> finished = false;
  std::vector<std::jthread> writers;
  for (int i = 0; i < 4; ++i) {
    writers.emplace_back([&] {
      while (!finished) {
        const std::scoped_lock guard(lock);
        std::this_thread::sleep_for(std::chrono::microseconds(100));
      }
    });
  }
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < 50; ++i) {
    const std::shared_lock guard(lock);
    const std::shared_lock nested(lock);
  }
  finished = true;
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
}

TEST(ReadWriteLock, ReadersNeverSeeHalfAWrite) {
  CZthReadWriteLock lock;
  int first = 0;
  int second = 0;
  const auto work = [&] {
    for (int i = 0; i < 500; ++i) {
      std::unique_lock write(lock);
      ++first;
      std::this_thread::yield();
      ++second;
      write.unlock();
      const std::shared_lock read(lock);
      ASSERT_EQ(first, second);
    }
  };
  std::vector<std::jthread> threads;
  for (int i = 0; i < 4; ++i) threads.emplace_back(work);
  threads.clear();
  EXPECT_EQ(second, 2000);
}

TEST(ReadWriteLock, WhoHoldsTheWritersBackLetsReadersPassThem) {
  CZthReadWriteLock lock;
  std::atomic<int> written = 0;
  const auto write = [&] {
    const std::scoped_lock guard(lock);
    ++written;
  };
  lock.writelock();
  EXPECT_FALSE(std::async(std::launch::async, [&] { return lock.holdWriters({}); }).get());
  EXPECT_TRUE(lock.holdWriters({}));
  write();
  std::jthread waiting(write);
  EXPECT_FALSE(anotherThreadCanRead(lock));
  lock.writeunlock();
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_TRUE(anotherThreadCanRead(lock));
  EXPECT_EQ(written, 1);
  lock.releaseWriters();
  waiting.join();
  EXPECT_EQ(written, 2);
}

TEST(LocalStorage, EachThreadHasItsOwnValueAndZeroIsTheDefault) {
  CZthLocalStorage<int32_t> storage(7);
  storage.set(-1);
  std::jthread([&] { EXPECT_EQ(storage.get(), 7); }).join();
  EXPECT_EQ(storage.get(), -1);
  storage.set(0);
  EXPECT_EQ(storage.get(), 7);
}

TEST(Event, OnlyAnAutomaticOneIsUsedUp) {
  for (const auto reset : {CZthEvent::Reset::kAuto, CZthEvent::Reset::kManual}) {
    CZthEvent event(reset);
    event.set();
    EXPECT_TRUE(event.isSet());
    EXPECT_EQ(event.isSet(), reset == CZthEvent::Reset::kManual);
  }
}

TEST(Thread, StopWakesEveryKindOfWaitAndLetsRunEnd) {
  bool actionRan = false;
  const std::function<void()> waits[] = {
      [] { EXPECT_FALSE(CZthEvent().wait()); },
      [] { CZthThread::sleepMilliSecs(kWaitForever); },
      [&] { EXPECT_FALSE(callInMainThread([&] { return actionRan = true; })); },
  };
  for (const auto& wait : waits) {
    bool ended = false;
    Worker worker([&] {
      wait();
      ended = CZthThread::currentThread()->stopRequested();
    });
    ASSERT_TRUE(worker.start());
    EXPECT_FALSE(worker.join(0));
    EXPECT_TRUE(worker.stop());
    EXPECT_TRUE(ended);
  }
  runMainThreadActions();
  EXPECT_FALSE(actionRan);
}

TEST(Thread, ASuspendedOneGoesOnWhenResumedOrStopped) {
  for (const auto release : {&CZthThread::resume, &CZthThread::stop}) {
    CZthEvent go;
    std::atomic<bool> released = false;
    Worker worker([&] {
      go.wait();
      EXPECT_TRUE(released);
    });
    ASSERT_TRUE(worker.start());
    ASSERT_TRUE(worker.suspend());
    go.set();
    EXPECT_FALSE(worker.join(20));
    released = true;
    EXPECT_TRUE((worker.*release)());
    EXPECT_TRUE(worker.join());
  }
}

TEST(Thread, DeletesItselfWhenAsked) {
  CZthEvent deleted;
  auto* worker = new Worker([held = std::shared_ptr<CZthEvent>(&deleted, std::mem_fn(&CZthEvent::set))] {});
  worker->setAutoDelete();
  ASSERT_TRUE(worker->start());
  EXPECT_TRUE(deleted.wait());
}

TEST(ThreadAction, ResultAndErrorReachTheWaitingWorker) {
  runOnWorkerThread([] {
    for (int i = 0; i < 200; ++i) ASSERT_TRUE(callInMainThread(isMainThread));
    EXPECT_FALSE(callInMainThread([] { return false; }));
    EXPECT_FALSE(callInMainThread([] { return reportError(Error::kDiskFull); }));
    EXPECT_TRUE(isPendingError(Error::kDiskFull));
  });
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(ThreadAction, KeepsTheErrorOfWhichTheUserOfTheMainThreadHasYetToBeTold) {
  fail(Error::kFileNotFound);
  const ErrorSilencer silence;
  runOnWorkerThread([] {
    EXPECT_FALSE(callInMainThread([] { return reportError(Error::kDiskFull); }));
    EXPECT_TRUE(isPendingError(Error::kDiskFull));
  });
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
}

TEST(ThreadAction, PostedWorkRunsLaterAndInOrder) {
  std::string order;
  postToMainThread([&] {
    order += 'a';
    postToMainThread([&] { order += 'c'; });
  });
  postToMainThread([&] { order += 'b'; });
  EXPECT_EQ(order, "");
  EXPECT_EQ(runMainThreadActions(), 2);
  EXPECT_EQ(runMainThreadActions(), 1);
  EXPECT_EQ(order, "abc");
}

TEST(ThreadAction, TheWaitingMainThreadStillServesOthers) {
  struct CallsBack : CThreadAction {
    CallsBack() : CThreadAction(true) {}
    bool run() override { return callInMainThread(isDispatchEventRunning); }
  } action;
  const std::jthread other([&] { action.doAction(); });
  action.waitFinished();
  EXPECT_TRUE(action.takeResult());
}

TEST(ThreadAction, ClosingTheQueueReleasesItsWaiters) {
  CZthEvent queued;
  setMainLoopHooks({.wake = [&] { queued.set(); }});
  auto waiter = std::async(std::launch::async, [] { return callInMainThread([] { return true; }); });
  queued.wait();
  setMainLoopHooks({});
  cthExit();
  EXPECT_FALSE(waiter.get());
  EXPECT_FALSE(postToMainThread([] {}));
  cthInit();
}

}  // namespace
