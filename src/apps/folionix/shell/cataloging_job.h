// One run that catalogs assets, or brings records up to date with theirs, on a thread of its own, with the dialog that
// shows its progress. The files that failed are listed when it ends. Made and destroyed on the main thread.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <vector>

#include "apps/folionix/records/record_operations.h"
#include "base/text/cxstring.h"
#include "base/thread/thread.h"
#include "cataloging/run/processing_method.h"
#include "interfaces/assets/asset_access.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"

class CCatalogingProgress;
class CCatalogingProgressDialog;
class ZT_Window;
struct CAppEnv;

/// What to catalog or to update, where and how.
struct CatalogingOrder {
  /// That of the target, in the window's collection.
  int32_t catalogID = -1;
  CRefPtr<CCatalogCollection> target{};
  /// Receives the new records. May be null.
  CRefPtr<CMultiCatalogCollection> collection{};
  /// Where the window has a saved one.
  bool joinsCollection = true;
  /// What the window shows. The records of the run join that, unless it is a saved collection, which shows nothing that
  /// doesn't belong to it. Then this is null.
  CRefPtr<CMultiCatalogCollection> shown{};
  /// Records that an earlier run has made, but could not hand over.
  std::vector<int32_t> madeBefore{};
  /// Null stands for the files and folders at `paths`.
  CInterfacePtr<IAssetAccessCollection> assets{};
  std::vector<CXString> paths{};
  /// With it, these records of the target are updated, and nothing else.
  std::optional<RecordUpdate> update{};
  std::vector<int32_t> recordIDs{};
  /// Empty for the default asset handling set.
  CXString setName{};
  CXString templateName{};
  int32_t categoryID = -1;
  uint32_t flags = 0;  ///< Those of a cataloging run.
  /// For the window to call after the run. May be empty.
  std::function<void()> whenDone{};
};

class CatalogingJob final : private CZthThread {
 public:
  explicit CatalogingJob(CatalogingOrder order);
  /// Cancels the run, and waits for the asset at hand.
  ~CatalogingJob() override;

  /// After a true answer `whenDone` is called on the main thread, where it may destroy the job.
  bool begin(ZT_Window* owner, std::function<void()> whenDone);
  const CatalogingOrder& order() const { return order_; }
  bool isDone() const { return done_; }
  /// By the user.
  bool isCanceled() const;
  /// Cancels the run, and answers what another one is to do, which passes over what this has done.
  CatalogingOrder takeBack();

 private:
  void run() override;
  void catalogAssets();
  void updateRecords();
  static void onAsset(IAssetTagCollection* records, assetProcessingMethod method, IAssetAccess* asset, int32_t recordID,
                      int32_t, int32_t, void* job);
  void handOverRecords();

  const CatalogingOrder order_;
  CAppEnv* env_ = nullptr;
  std::unique_ptr<CCatalogingProgress> progress_;
  CCatalogingProgressDialog* dialog_ = nullptr;  ///< Deletes itself once it has been unbound.
  std::function<void()> whenDone_;
  std::atomic<bool> done_ = false;
  /// For the collection of the order.
  std::vector<tRecordRec> added_;
  std::chrono::steady_clock::time_point handedOver_;
};
