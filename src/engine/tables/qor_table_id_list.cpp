// The table as the list of its record IDs.
#include "base/values/value_objects.h"
#include "engine/query/ranked_id_list.h"
#include "engine/tables/qor_table.h"

// Presents the table as a list of record IDs that can be counted, copied, read in portions and
// searched. countRecords and the Unlocked methods do the work, and the others wrap them in
// reading. When counting, reading portions or searching, a table without a record file is an empty
// list, not an error.
HRESULT CQorTable::countRecords(int32_t* count) {
  *count = 0;
  return toResult(checkAvailable() && (!hasRecordFile() || SUCCEEDED(recordFile().getRecordCount(count))));
}

HRESULT CQorTable::getRecordCount(int32_t* count) {
  return reading([&] { return countRecords(count); });
}

HRESULT CQorTable::copyAllRecordIDs(IIDList* ids) {
  return reading([&] { return copyAllRecordIDsUnlocked(ids); });
}

// Listeners of a rebuild ask for this while it runs.
HRESULT CQorTable::copyAllRecordIDsUnlocked(IIDList* ids) {
  // Names the two activities during which listeners still get an answer; the other methods here
  // call checkAvailable without exceptions.
  if (!checkAvailable({Activity::kCheckingRecords, Activity::kRebuildingIndexes})) return E_FAIL;
  const auto all = readRecordIDs();
  return all ? ids->copyFrom(makeObject<query::RankedIDList>(*all)) : E_FAIL;
}

HRESULT CQorTable::getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) {
  return reading([&] { return getIDsUnlocked(start, maximum, ids, copied); });
}

HRESULT CQorTable::getIDsUnlocked(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) {
  *copied = 0;
  if (!checkAvailable()) return E_FAIL;
  return hasRecordFile() ? recordFile().getRecordIDs(start, maximum, ids, copied) : S_OK;
}

HRESULT CQorTable::findID(int32_t id, bool* found, int32_t* position) {
  return reading([&] { return findIDUnlocked(id, found, position); });
}

// Either output may be null. Both are reset before the check, so a failed call leaves no stale
// position behind.
HRESULT CQorTable::findIDUnlocked(int32_t id, bool* found, int32_t* position) {
  if (found) *found = false;
  if (position) *position = 0;
  if (!checkAvailable()) return E_FAIL;
  return hasRecordFile() ? recordFile().findRecord(id, found, position) : S_OK;
}
