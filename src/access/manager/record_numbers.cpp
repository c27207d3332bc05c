#include "access/manager/record_numbers.h"

#include <algorithm>

#include "access/notify/listening.h"
#include "base/error/error_state.h"
#include "interfaces/database/database.h"
#include "interfaces/database/record_numbers.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"

namespace {

/// So that the list is written only now and then. A server that is killed leaves up to as many numbers unused.
constexpr int32_t kStep = 1000;

int32_t roundUp(int32_t id) { return id > INT32_MAX - kStep ? id : (id / kStep + 1) * kStep; }

}  // namespace

RecordNumbers::RecordNumbers(std::shared_ptr<CatalogList> list, const CXString& location)
    : list_(std::move(list)), location_(location) {}

void RecordNumbers::follow(IDatabase* catalog) {
  const ErrorSilencer servedAllTheSame;
  CInterfacePtr<ITable> table;
  if (FAILED(catalog->getTable(table_name::kAssetRecords, table.out()))) return;
  const auto numbers = table.as<IRecordNumbers>();
  int32_t last = 0;
  if (!numbers || FAILED(numbers->continueBehind(list_->lastRecord(location_), &last))) return;
  listening::start<INotifyTableRecords>(table, this);
  recordAdded(last);
}

void RecordNumbers::finish() {
  const std::scoped_lock guard(lock_);
  if (noted_ > last_) note(last_);
}

// The next numbers are noted before the first of them is given out.
HRESULT RecordNumbers::recordAdded(int32_t id) {
  const std::scoped_lock guard(lock_);
  last_ = std::max(last_, id);
  if (last_ >= noted_) note(roundUp(last_));
  return S_OK;
}

void RecordNumbers::note(int32_t id) {
  const ErrorSilencer triedAgainWithTheNextRecord;
  if (list_->noteLastRecord(location_, id)) noted_ = id;
}
