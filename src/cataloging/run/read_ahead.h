// Keeps the other processors busy with the files whose turn will come next, while one thread makes the records in the
// order of its walk. It finds those files by a walk of its own, so a run has the same results with it as without.
//
// For the cataloging thread. It reports no errors, and does nothing until the filters are first needed.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <thread>

#include "cataloging/run/asset_helpers.h"
#include "interfaces/plugins/read_ahead.h"

namespace cataloging {

/// The processors on which this process may run.
int32_t usableProcessors();

/// The plain files among some assets and inside their folders, in the order in which a run meets them.
class FileWalk {
 public:
  FileWalk(CAppEnv* env, IAssetAccessCollection* assets, bool entersFolders);

  /// Empty at the end. What cannot be listed is passed over.
  CInterfacePtr<IAssetAccess> next();

 private:
  CInterfacePtr<IAssetAccess> nextAsset();

  CAppEnv* const env_;
  const CInterfacePtr<IAssetAccessCollection> assets_;
  const bool entersFolders_;
  int32_t count_ = 0;
  int32_t index_ = 0;
  std::vector<CInterfacePtr<IAssetParser>> folders_;
};

class ReadAhead {
 public:
  struct Questions {
    /// The modification ID of a file for which the run is going to call the filters. Nothing for others.
    std::function<std::optional<CXString>(IAssetAccess*)> willRead;
    std::function<CXString(IAssetAccess*)> modificationID;
  };

  ReadAhead(CAppEnv* env, FileWalk walk, Questions questions, int32_t threads);
  /// Waits for the work that is under way, and drops the rest.
  ~ReadAhead();

  /// The run's walk has come to this asset.
  void arriveAt(IAssetAccess* asset);
  /// The finished work for that asset. Empty when there is none, or the file has changed since it was begun.
  CInterfacePtr<IReadAhead> take(IAssetAccess* asset);

 private:
  struct Job;

  std::shared_ptr<Job> removeJobOf(IAssetAccess* asset);
  void lookAhead();
  void start(const std::shared_ptr<Job>& job);
  void serve(const std::stop_token& stop);

  const CInterfacePtr<IFilterMgrReadAhead> filters_;
  FileWalk walk_;
  const Questions questions_;
  const size_t threadLimit_;
  /// How many files the run has met, and how many `walk_` has.
  int64_t arrived_ = 0;
  int64_t scouted_ = 0;
  std::deque<std::shared_ptr<Job>> jobs_;

  std::mutex lock_;
  std::condition_variable_any wakeUp_;
  /// Guarded by `lock_`.
  std::deque<std::weak_ptr<Job>> unstarted_;
  std::vector<std::jthread> threads_;
};

}  // namespace cataloging
