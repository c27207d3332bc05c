// Deletes files that have been copied, once the records that name the copies are on disk. Whenever the process dies,
// each record names a whole file. What has not been deleted when this object goes stays. For one thread.
#pragma once

#include <chrono>
#include <functional>

#include "interfaces/catalog/catalog.h"
#include "operations/selection/asset_copy.h"

class SourceRemoval {
 public:
  /// `stays`, which may be empty, is called if the sources must not go, or cannot, while the reason is pending. Without
  /// files, those that wait already wait for this catalog too.
  void add(ICatalog* catalog, std::vector<CopiedFile> files, std::function<void()> stays);
  bool isWaiting() const { return !waiting_.empty(); }
  /// Deletes the sources if the first of them has waited for about a second. That is how often catalogs save anyway.
  bool deleteDue();
  /// False when a catalog could not be saved. Its sources wait for the next call.
  bool deleteAll();

 private:
  struct Entry {
    CInterfacePtr<ICatalog> catalog;
    std::vector<CopiedFile> files;
    std::function<void()> stays;
  };

  std::vector<Entry> waiting_;
  std::chrono::steady_clock::time_point since_;
};
