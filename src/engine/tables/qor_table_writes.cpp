// Writes as callers see them: access, dates, the storage step, triggers and notifications.
#include "base/thread/asker_scope.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "engine/storage/saving_later.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/record_dates.h"
#include "engine/tables/table_progress.h"
#include "services/triggers/trigger_manager.h"
#include "services/utilities/identifiers.h"

using namespace record_values;

// `positions` stays null unless somebody listens to the internal notifications.
CQorTable::Change CQorTable::beginChange(int32_t id) const {
  Change change{id};
  if (updateSource().hasListeners(INotifyTableRecordsInternal::kIID)) change.positions = newRecordPack();
  return change;
}

// The records present tell the kind of write: `after` alone is an addition, `before` alone a
// deletion, both together a change. Without a handler or a known user nothing runs, and the write
// still succeeds.
void CQorTable::runTriggers(const Change& change) {
  CTriggerManager* const triggers = CTriggerManager::getInstance();
  const auto& [id, before, after, positions] = change;
  CXString user;
  if ((!before && !after) || !triggers->hasHandler() || !getUserUIDForCurrentUser(&user)) return;
  IDatabase* const catalog = context().catalog.asDatabase();
  if (!before) {
    triggers->recordAdded(catalog, this, after, id, user);
  } else if (!after) {
    triggers->recordDeleted(catalog, this, before, id, user);
  } else {
    triggers->fieldValueChanged(catalog, this, after, before, id, user);
  }
}

bool CQorTable::announce(const Change& change) const {
  using Public = INotifyTableRecords;
  using Internal = INotifyTableRecordsInternal;
  const CAbstractUpdateSource& source = updateSource();
  const auto& [id, before, after, collected] = change;
  // An update whose record no longer matched its query arrives here with neither record, which
  // counts as success.
  if (!before && !after) return true;
  const auto event = !before ? &Public::recordAdded : !after ? &Public::recordDeleted : &Public::recordUpdated;
  if (!source.broadcast(event, id)) return false;

  if (!source.hasListeners(Internal::kIID)) return true;
  // A listener may have registered since beginChange, so it gets a fresh pack instead of null.
  const auto positions = collected ? collected : newRecordPack();
  if (!before) return source.broadcast(&Internal::recordAdded, id, after, positions);
  if (!after) return source.broadcast(&Internal::recordDeleted, id, before, positions);
  return source.broadcast(&Internal::recordUpdated, id, before, after, positions);
}

// `id` may be null here, but not in addRecordWithId, which also replaces whatever it holds with
// kAnyID.
HRESULT CQorTable::addRecord(IRecord* record, int32_t* id) {
  int32_t unwanted = 0;
  return addRecordWithId(record, false, id ? id : &unwanted);
}

HRESULT CQorTable::addRecordWithId(IRecord* record, bool useGivenID, int32_t* id) {
  if (!record || !id) return fail(TableError::kBadArgument);
  if (!useGivenID) *id = kAnyID;
  const auto client = clockOfClient();
  if (!client || !checkOpen()) return E_FAIL;
  if (*client == clockOf(context())) return add(record, id);

  // The conversion works on a copy so that the caller's record keeps its own dates. The new ID
  // then has to be carried back separately.
  const auto converted = copyOf(record, *id);
  if (!converted || !convertRecordDates(context(), converted, *client, clockOf(context()))) return E_FAIL;
  return SUCCEEDED(add(converted, id)) ? record->setRecordID(*id) : E_FAIL;
}

// Triggers run inside the write; listeners are told after it has returned, and only if it
// succeeded. `*id` is overwritten even on failure, so check the result before using it.
HRESULT CQorTable::add(IRecord* record, int32_t* id) {
  Change change;
  const HRESULT result = writing([&] {
    change = beginChange(*id);
    if (!storeAddition(record, change)) return false;
    runTriggers(change);
    return true;
  });
  *id = change.id;
  return toResult(SUCCEEDED(result) && announce(change));
}

HRESULT CQorTable::updateRecord(int32_t id, IRecord* record) { return update(id, record, Bulk::kNo); }

// The values are copied because the date conversion changes them in place. The query is tested in
// the same write that stores them, and a record that no longer matches is left alone, which counts
// as success.
HRESULT CQorTable::update(int32_t id, IRecord* record, Bulk bulk, IQuery* query) {
  if (!record) return fail(TableError::kBadArgument);
  const auto client = clockOfClient();
  const auto values = copyOf(record, id);
  if (!client || !values) return E_FAIL;
  Change change;
  const HRESULT result = writing([&] {
    change = beginChange(id);
    bool matches = true;
    if (!stillMatches(query, id, &matches)) return false;
    if (!matches) return true;
    if (!convertRecordDates(context(), values, *client, clockOf(context())) || !storeUpdate(values, bulk, change)) {
      return false;
    }
    runTriggers(change);
    return true;
  });
  return toResult(SUCCEEDED(result) && announce(change));
}

HRESULT CQorTable::deleteRecord(int32_t id) { return remove(id, nullptr); }

// Here listeners are told inside the write and before the triggers. The triggers run even if that
// broadcast fails, but its outcome decides the result.
HRESULT CQorTable::remove(int32_t id, IQuery* query) {
  return writing([&] {
    bool matches = true;
    if (!stillMatches(query, id, &matches)) return false;
    if (!matches) return true;
    Change change = beginChange(id);
    if (!storeDeletion(change)) return false;
    const bool announced = announce(change);
    runTriggers(change);
    return announced;
  });
}

// The return value says whether the test could be made, not how it ended. Without a query
// `*matches` stays untouched, so callers set it to true first.
bool CQorTable::stillMatches(IQuery* query, int32_t id, bool* matches) {
  if (!query) return true;
  // The search leaves in the list what it finds: for record 7 it starts as {7} and still counts 1
  // if the query matches, or else 0.
  const auto list = newIDList(std::array{id});
  if (!list || FAILED(find(query, list, MergeMode::kKeepFound, 0))) return false;
  *matches = id_lists::count(list) > 0;
  return true;
}

// Each record is written under an access of its own, so that others get their turn in between. What they change may
// then be no longer what the query asks for.
HRESULT CQorTable::forEachFound(IQuery* query, const std::function<HRESULT(int32_t)>& write) {
  const auto found = newIDList();
  if (!found || FAILED(findRecords(query, found))) return E_FAIL;
  const auto ids = id_lists::read(found);
  if (!ids) return E_FAIL;
  bool written = false;
  {
    const storage::SavingLater together(context().physicalFile);
    const AskerScope allAreWrittenOrNone(nullptr);
    // Stops at the first record that fails; one that no longer matches does not count as failed.
    written = std::ranges::all_of(*ids, [&](int32_t id) { return SUCCEEDED(write(id)); });
  }
  // This empty write has to follow the block, once SavingLater is gone. It runs even if a record
  // failed, and both outcomes decide the result.
  const HRESULT saved = writing([] { return true; });
  return toResult(written && SUCCEEDED(saved));
}

// The query goes along so that each record is tested again right before it is written.
HRESULT CQorTable::updateRecordsByQuery(IQuery* query, IRecord* values) {
  return forEachFound(query, [&](int32_t id) { return update(id, values, Bulk::kYes, query); });
}

HRESULT CQorTable::deleteRecordsByQuery(IQuery* query) {
  return forEachFound(query, [&](int32_t id) { return remove(id, query); });
}

// A table without a record file succeeds with a count of 0.
HRESULT CQorTable::getRecoverableCount(int32_t* count) {
  *count = 0;
  return reading(
      [&] { return checkAvailable() && (!hasRecordFile() || SUCCEEDED(recordFile().getRecoverableCount(count))); });
}

HRESULT CQorTable::canRecoverRecords(bool* possible) {
  *possible = true;
  return S_OK;
}

// Each record comes back in a write of its own and is announced before the next. With a count of 3
// there are at most three rounds; if the second yields no record, or advance returns false, the
// loop ends early with S_OK.
HRESULT CQorTable::recoverDeletedRecords(IProgress* progress) {
  int32_t count = 0;
  if (FAILED(getRecoverableCount(&count))) return E_FAIL;
  if (count == 0) return S_OK;
  if (!table_progress::start(progress, TableText::kRecoveryTitle, TableText::kRecoveringRecords, true)) return E_FAIL;
  if (progress) progress->setMaximum(count);

  // Bounded by the count, in case a listener deletes what comes back.
  for (; count > 0; --count) {
    Change change = beginChange(kAnyID);
    if (FAILED(writing([&] { return storeRecovery(change); })) || !announce(change)) return E_FAIL;
    if (!change.after || !table_progress::advance(progress, 1)) break;
  }
  return S_OK;
}
