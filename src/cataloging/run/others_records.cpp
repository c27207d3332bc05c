#include "cataloging/run/others_records.h"

#include <algorithm>

#include "base/error/error_state.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/notify/update_source.h"
#include "services/databases/catalog_utilities.h"

namespace cataloging {
namespace {

constexpr int32_t kNoSuchRecord = 8008;  // The engine's number for it.

}  // namespace

CInterfacePtr<OthersRecords> OthersRecords::follow(ICatalog* catalog) {
  const ErrorSilencer worksWithout;
  bool isRemote = false;
  const auto database = databaseOf(catalog);
  CInterfacePtr<ITable> table;
  if (FAILED(catalog->getIsRemote(&isRemote)) || !isRemote || !database ||
      FAILED(database->getTable(table_name::kAssetRecords, table.out()))) {
    return nullptr;
  }
  const auto source = table.as<IUpdateSource>();
  auto others = makeObject<OthersRecords>(source);
  return source && SUCCEEDED(source->addListener(INotifyTableRecords::kIID, others->unknown())) ? others : nullptr;
}

void OthersRecords::stop() {
  const ErrorSilencer mayBeClosed;
  table_->removeListener(unknown());
}

void OthersRecords::forget() {
  const std::scoped_lock guard(lock_);
  added_.clear();
}

bool OthersRecords::hasEarlierThan(int32_t recordID) const {
  const std::scoped_lock guard(lock_);
  return std::ranges::any_of(added_, [&](int32_t id) { return id < recordID; });
}

HRESULT OthersRecords::recordAdded(int32_t id) {
  const std::scoped_lock guard(lock_);
  added_.push_back(id);
  return S_OK;
}

bool wasDeletedMeanwhile() {
  if (pendingErrorCode() != kNoSuchRecord) return false;
  uerIgnoreError();
  return true;
}

}  // namespace cataloging
