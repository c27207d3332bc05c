/*
 * Fetches records by ID through one collection, which is opened at the first request and closed
 * with the finder.
 */
#include "operations/saving/record_finder.h"

#include "base/error/error.h"
#include "interfaces/catalog/asset_tag.h"
#include "services/utilities/utils.h"

RecordFinder::~RecordFinder() {
  if (fetched_) fetched_->close();
}

CInterfacePtr<IAssetTag> RecordFinder::find(int32_t id) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAssetTag> record;
  return fetch(id, record.out()) ? record : nullptr;
}

bool RecordFinder::fetch(int32_t id, IAssetTag** record) {
  if (!fetched_ && !CUtils::getIAssetTagCollection(nullptr, catalog_, QueryType::kNoRecords, fetched_.out())) {
    return false;
  }
  // The collection starts without records, so each has to be added before it can be fetched.
  return SUCCEEDED(fetched_->addRecordByID(id, nullptr)) && SUCCEEDED(fetched_->getAssetTagByID(id, nullptr, record));
}
