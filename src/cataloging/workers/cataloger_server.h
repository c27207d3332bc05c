// One worker process, as the process that owns the pool sees it. The thread that has marked it busy uses it alone.
#pragma once

#include <atomic>

#include "cataloging/workers/cataloger_job.h"
#include "cataloging/workers/cataloger_manager.h"

class CCatalogerServer {
 public:
  using Clock = std::chrono::steady_clock;

  /// Both procedures may be null.
  struct Listener {
    WorkerProgressProc progress = nullptr;
    WorkerErrorPackProc errors = nullptr;
    void* data = nullptr;
  };

  bool start(const CXString& programName);
  /// Asks the worker, which also tells its memory use.
  bool isAlive();
  void terminate();

  bool catalogAsset(const CatalogerJob& job, const Listener& listener);
  /// Any other kind of job. `resultPath` may be null.
  bool runJob(const CatalogerJob& job, CXString* resultPath);

  bool isBusy() const { return busy_; }
  void markBusy();
  void markIdle() { busy_ = false; }
  const CatalogLogOn& getLogOn() const { return logOn_; }
  Clock::time_point getStartTime() const { return started_; }
  Clock::time_point getLastUseTime() const { return lastUse_; }
  uint32_t getUseCount() const { return useCount_; }
  uint64_t getMemorySize() const { return memorySize_; }

 private:
  bool send(const CatalogerJob& job);
  /// Ends a worker that has stopped answering, and reports why.
  bool reportSilence();
  void kill();

  CIPCProcess process_;
  CCatalogerChannel channel_;
  std::atomic<bool> busy_ = true;
  CatalogLogOn logOn_;
  const Clock::time_point started_ = Clock::now();
  Clock::time_point lastUse_ = started_;
  uint32_t useCount_ = 0;
  uint64_t memorySize_ = 0;
};

/// The message of the thread's pending error, which stays pending.
CXString describePendingError();
