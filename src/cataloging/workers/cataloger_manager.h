// The pool of worker processes that run the jobs of server catalogs and the conversions of files.
//
// Any thread may run a job, and waits for its end; jobs of different threads run side by side, each in a worker of its
// own. `storeSettings` is the binary form of the asset-store manager's list of servers, or null.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "base/memory/handle.h"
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

  /// The procedures may be null.
  bool catalogAsset(const CXString& server, const CXString& user, const CXString& password, int32_t catalogID,
                    const CXString& assets, const CXString& handlingSet, const CXString& permissionTemplate,
                    uint32_t flags, const CXString& clientID, ConstHandle storeSettings, WorkerProgressProc progress,
                    WorkerErrorPackProc errors, void* data, bool showUI, int32_t categoryID);
  bool checkIn(const CXString& server, const CXString& user, const CXString& password, int32_t catalogID,
               int32_t recordID, const CXString& checkInUser, const CXString& comment, const CXString& handlingSet,
               const CXString& clientID, ConstHandle storeSettings, bool showUI, bool keepCheckedOut);
  bool update(const CXString& server, const CXString& user, const CXString& password, int32_t catalogID,
              int32_t recordID, bool force, const CXString& handlingSet, const CXString& clientID,
              ConstHandle storeSettings, bool showUI);
  bool convertAsset(const CXString& server, const CXString& user, const CXString& password, int32_t catalogID,
                    int32_t recordID, const CXString& destination, const CXString& parameters, const CLSID& converter,
                    const CXString& handlingSet, const CXString& clientID, ConstHandle storeSettings,
                    CXString* resultPath, bool showUI);
  bool convertAsset(const CXString& source, const CXString& destination, const CXString& parameters,
                    const CLSID& converter, const CXString& handlingSet, ConstHandle storeSettings,
                    CXString* resultPath, bool showUI, int32_t assetVersion);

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
