// Fetches any record of a catalog. Its collection starts empty, as one of all records would cost their number each
// time.
#pragma once

#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "platform/com/interface_ptr.h"

class RecordFinder {
 public:
  explicit RecordFinder(ICatalog* catalog) : catalog_(catalog) {}
  RecordFinder(const RecordFinder&) = delete;
  RecordFinder& operator=(const RecordFinder&) = delete;
  ~RecordFinder();

  /// Null, with no error, when it does not exist.
  CInterfacePtr<IAssetTag> find(int32_t id);
  /// Reports why there is none.
  bool fetch(int32_t id, IAssetTag** record);
  /// Holds the records that were fetched.
  const CInterfacePtr<IAssetTagCollection>& collection() const { return fetched_; }

 private:
  ICatalog* const catalog_;
  CInterfacePtr<IAssetTagCollection> fetched_;
};
