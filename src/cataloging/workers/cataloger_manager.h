// The pool of worker processes that run the jobs of server catalogs and the conversions of files.
//
// Any thread may run a job, and waits for its end; jobs of different threads run side by side, each in a worker of its
// own.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/text/cxstring.h"
#include "cataloging/run/processing_method.h"
#include "platform/com/interface_ptr.h"

class CCatalogerServer;
struct CAppEnv;
struct CatalogerJob;
struct IAssetAccessCollection;
struct IConnectionManager;
struct INotifyIdle;
struct IUpdateSource;

/// When the whole job fails, `asset` is the job's list of assets.
using WorkerProgressProc = void (*)(assetProcessingMethod method, const CXString& asset, int32_t recordID,
                                    const CXString& message, void* data);
/// Receives the binary form of a pack of collected errors, in place of the thread's error state.
using WorkerErrorPackProc = void (*)(const void* pack, uint32_t size, void* data);

class CCatalogerManager {
 public:
  CCatalogerManager();
  ~CCatalogerManager();

  /// The program lies beside this library. Without `connections` there is no timed purge.
  bool initialize(const CXString& programName, IConnectionManager* connections);
  bool close();

  static bool setMaxCatalogers(uint32_t count);
  /// Paths, one a line, or else an XML document of asset references.
  static bool assetAccessCollectionToString(CAppEnv* env, IAssetAccessCollection* assets, CXString* text);

  // Each sets the kind of the job.

  /// The procedures may be null.
  bool catalogAsset(CatalogerJob job, WorkerProgressProc progress, WorkerErrorPackProc errors, void* data);
  bool checkIn(CatalogerJob job);
  bool update(CatalogerJob job);
  /// Of a record, or of a file when the job has no catalog.
  bool convertAsset(CatalogerJob job, CXString* resultPath);

  /// Retires the idle workers that are logged on to that server as that user.
  bool closeCatalogers(const CXString& server, const CXString& user);

  // The limits of the pool, in seconds and bytes. 0 switches one off.
  static std::atomic<uint32_t> g_ulMaxPictaraTools;
  static std::atomic<uint32_t> g_ulPictaraToolCheckInterval;
  static std::atomic<uint32_t> g_ulPictaraToolMaxUsageCount;
  static std::atomic<uint32_t> g_ulPictaraToolMaxTimeToLive;
  static std::atomic<uint32_t> g_ulPictaraToolMaxInactiveTimeToLive;
  static std::atomic<uint32_t> g_ulPictaraToolMaxMemorySizeToLive;

 private:
  class IdleListener;
  using Worker = std::shared_ptr<CCatalogerServer>;

  bool run(const CatalogerJob& job, const std::function<bool(CCatalogerServer&)>& exchange);
  Worker getCataloger(const CatalogerJob& job);
  void releaseCataloger(const Worker& worker);
  static bool canPurge(CCatalogerServer& worker);
  void retireIdle_locked(const std::function<bool(CCatalogerServer&)>& isDue);
  void doIdle();

  std::mutex lock_;
  std::vector<Worker> workers_;
  CXString programName_;
  CInterfacePtr<IUpdateSource> idleSource_;
  CInterfacePtr<INotifyIdle> idleListener_;
  int64_t lastCheck_ = 0;
};
