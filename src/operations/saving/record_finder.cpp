#include "operations/saving/record_finder.h"

#include "base/error/error.h"
#include "interfaces/catalog/asset_tag.h"
#include "services/utilities/utils.h"

RecordFinder::~RecordFinder() {
  if (fetched_) fetched_->close();
}

CInterfacePtr<IAssetTag> RecordFinder::find(int32_t id) {
  const ErrorSilencer quiet;
  if (!fetched_) CUtils::getIAssetTagCollection(nullptr, catalog_, QueryType::kNoRecords, fetched_.out());
  CInterfacePtr<IAssetTag> record;
  if (fetched_ && SUCCEEDED(fetched_->addRecordByID(id, nullptr))) fetched_->getAssetTagByID(id, nullptr, record.out());
  return record;
}
