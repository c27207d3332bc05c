/*
 * Sorts the records by catalog and passes the IDs of each catalog in one call to its base object,
 * where that offers IWholeRecordsAhead.
 */
#include "operations/selection/records_ahead.h"

#include <map>
#include <vector>

#include "base/error/error.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/whole_records.h"

void readRecordsAhead(IAssetTagSuperCollection* collection, std::span<const tRecordRec> records) {
  // Reading ahead only saves time, so a failure here stays quiet and the records are still read
  // one by one.
  const ErrorSilencer theyAreReadAlone;
  std::map<int32_t, std::vector<int32_t>> catalogs;
  for (const tRecordRec& record : records) catalogs[record.catalogID].push_back(record.recordID);
  for (const auto& [catalogID, ids] : catalogs) {
    CInterfacePtr<IAssetTagCollection> found;
    CInterfacePtr<IUnknown> base;
    // A lone ID gains nothing from a group, and a catalog that isn't found doesn't keep the others
    // from being read.
    if (ids.size() < 2 || FAILED(collection->getCatalogByID(catalogID, nullptr, found.out(), nullptr))) continue;
    const auto wrapper = found.as<IGetBaseObject>();
    const auto reader =
        wrapper && SUCCEEDED(wrapper->getBaseObject(base.out())) ? base.as<IWholeRecordsAhead>() : nullptr;
    if (reader) reader->readWholeRecords(ids.data(), static_cast<int32_t>(ids.size()));
  }
}
