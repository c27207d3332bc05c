// The worker's half of the cataloger channel. It keeps its connection and its catalog from one job to the next.
// Without `initialize` it is in batch mode: it runs the jobs that it is given, and prints what it would have sent.
// For the main thread of a process in which the application classes have been started.
#pragma once

#include "cataloging/workers/cataloger_job.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/server_databases.h"
#include "services/heap/ref.h"

class CCataloger;
class CPictaraSession;
class CSelectionHelper;
class CServer;
struct CAppEnv;
struct IAssetAccess;
struct IAssetConvert2;

class CCatalogerClient {
 public:
  CCatalogerClient();
  ~CCatalogerClient();

  /// Opens the channel to the parent, and waits for its greeting.
  bool initialize(int32_t mutexKey, int32_t memoryKey, pid_t parent);
  /// Serves jobs until the parent says so or has gone, or the catalog no longer answers.
  void mainLoop();

  /// The failures of a batch job go to standard error.
  bool runJob(const CatalogerJob& job);
  /// `text` is a module's class id or its name.
  bool findConverterModule(const CXString& text, CLSID* id);
  /// An empty name stands for the server's first catalog. `*catalogID` is 0 when there is no such catalog.
  bool findCatalog(const CatalogLogOn& logOn, const CXString& clientID, const CXString& name, int32_t* catalogID);

 private:
  // cataloger_client.cpp
  bool answerLiveness();
  void serve(const CatalogerMessage& request);
  bool run(const CatalogerJob& job);
  bool collectingErrors(bool catalogJob, const std::function<bool()>& work);
  bool endCollectError(bool succeeded, bool catalogJob);
  bool connect(const CatalogLogOn& logOn, const CXString& clientID);
  bool openCatalog(const CatalogerJob& job);
  void closeCatalog();
  bool checkCatalogConnection() const;
  void emptyCollection();
  CAppEnv* environmentFor(const CatalogerJob& job);

  // cataloger_client_jobs.cpp
  bool catalogAsset(CAppEnv* env, const CatalogerJob& job);
  bool runOnRecord(CAppEnv* env, const CatalogerJob& job, IAssetAccess* destination,
                   const std::function<bool(CSelectionHelper&)>& work);
  bool checkIn(CAppEnv* env, const CatalogerJob& job);
  bool update(CAppEnv* env, const CatalogerJob& job);
  bool convertAsset(CAppEnv* env, const CatalogerJob& job);
  bool convertFile(CAppEnv* env, const CatalogerJob& job);
  bool announceStart(const CatalogerJob& job);
  /// `subject` is what a batch job prints before the path.
  bool sendResult(const CXString& subject, IAssetAccess* asset);
  bool sendProgress(const std::string& line);
  bool printOutcome(char letter, int32_t recordID);
  static void catalogingProgressProc(IAssetTagCollection* records, assetProcessingMethod method, IAssetAccess* asset,
                                     int32_t recordID, int32_t processed, int32_t total, void* client);

  bool workerMode_ = false;
  CCatalogerChannel channel_;
  uint64_t memoryAtStart_ = 0;
  std::chrono::steady_clock::time_point lastCountLine_;
  /// During a catalog job.
  CCataloger* cataloger_ = nullptr;

  CatalogLogOn logOn_;
  CRefPtr<CServer> server_;
  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<ICategories> categories_;
  CInterfacePtr<IAssetTagCollection> records_;
};
