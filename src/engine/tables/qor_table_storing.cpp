// The storage steps of a write. The caller holds write access.
#include "engine/storage/io/disk_patience.h"
#include "engine/tables/mirror_reports.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/record_dates.h"
#include "engine/tables/record_relations.h"
#include "engine/tables/table_permissions.h"
#include "engine/values/record_values.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/guarded_changes.h"
#include "interfaces/users/permission_names.h"

using record_values::packOf;

namespace {

/// Where the changes say which values they replace, whether these are still the stored ones.
bool checkFormerValues(const TableContext& table, IRecord* stored, IRecord* changes, int32_t id) {
  // Changes that carry no former values are not compared at all, so the later of two such updates
  // wins.
  if (!record_values::has(changes, pseudo_field::kValuesBefore)) return true;
  // Taken out before the field is deleted, because the comparison needs these values while the
  // changes go on to be merged without them.
  const auto former = packs::getPack(packOf(changes), pseudo_field::kValuesBefore);
  CInterfacePtr<IRecord> present;  // as the client reads it
  if (!former || FAILED(changes->deleteValue(pseudo_field::kValuesBefore)) ||
      FAILED(record_values::handOutToClient(table, record_values::copyOf(stored, id), present.out()))) {
    return false;
  }
  const packs::LockedBytes before(former);
  const packs::LockedBytes now(packOf(present));
  // Only the fields that the client names are compared. If it sends 10 for a field that now holds
  // 11, the update fails with kChangedByOthers, but a change to a field that it does not name does
  // not stop it.
  for (const auto& [field, value] : before.view()) {
    if (!std::ranges::equal(value.data(), now.view()[field].data())) return fail(SaveError::kChangedByOthers);
  }
  return true;
}

}  // namespace

HRESULT CQorTable::addRecordRaw(int32_t requestedID, IRecord* record) {
  Change change{requestedID};
  return toResult(storeAddition(record, change));
}

HRESULT CQorTable::addRecordRawSimple(IRecord* record, int32_t* id) {
  Change change;
  const bool stored = storeAddition(record, change);
  // Filled even after a failure, so the caller has to go by the result. It may pass null.
  if (id) *id = change.id;
  return toResult(stored);
}

HRESULT CQorTable::updateRecordRawSimple(int32_t id, IRecord* record) {
  if (!record) return fail(TableError::kBadArgument);
  // Works on a copy, because storeUpdate deletes the former values from the record that it is
  // given.
  const auto values = record_values::copyOf(record, id);
  Change change{id};
  return toResult(values && storeUpdate(values, Bulk::kNo, change));
}

HRESULT CQorTable::deleteRecordRawSimple(int32_t id) {
  Change change{id};
  return toResult(storeDeletion(change));
}

// The record file claims its room before it changes anything, so a full disk refuses the change and damages nothing.
// After a failure half-way the file stays marked, so that the catalog is repaired even if it is never closed.
bool CQorTable::inUpdateBracket(const std::function<bool()>& tellMirror, const std::function<HRESULT()>& store,
                                const std::function<bool()>& follow) {
  // Both may still refuse while the file is unchanged. The mirror hears of the change first, so a
  // store that fails afterwards leaves it ahead of the file.
  if (!checkInterrupt() || !tellMirror()) return false;
  const storage::DiskPatience patience;
  try {
    const bool isStored = SUCCEEDED(store());
    const bool isBrokenOff = context().container->physicalFile().container().isAbandoned();
    // A refused store has changed nothing, and the caller gets a plain failure. With a mirror
    // active, or a container that broke off, this does not hold, and the failure counts as damage.
    if (!isStored && !isBrokenOff && !context().catalog.activeMirroringID()) return false;
    // The batch opens after the record is stored and closes only once the indexes have followed.
    // If follow fails, it stays open.
    if (isStored && SUCCEEDED(recordFile().beginBatch()) && follow() && SUCCEEDED(recordFile().endBatch())) return true;
  } catch (const std::exception&) {
    // What was written so far has no end either.
  }
  fail(TableError::kDamaged);
  context().catalog.markCatalogDamaged();
  return false;
}

bool CQorTable::checkInterrupt() const {
  const auto interrupt = context().container.as<IInterrupt>();
  return interrupt ? SUCCEEDED(interrupt->checkInterrupt()) : reportError(TableError::kMissingInterface);
}

bool CQorTable::assignID(int32_t* id) {
  // Only a request for any ID takes a new number. A given one must be free: if 500 has a record,
  // asking for 500 again fails with kBadArgument.
  if (*id == kAnyID) return SUCCEEDED(recordFile().newRecordID(id));
  bool taken = false;
  return SUCCEEDED(recordFile().findRecord(*id, &taken, nullptr)) && (!taken || reportError(TableError::kBadArgument));
}

bool CQorTable::checkWritable() {
  bool readOnly = false;
  return checkReady() && SUCCEEDED(context().physicalFile->isReadOnly(&readOnly)) &&
         (!readOnly || reportError(TableError::kReadOnly));
}

HRESULT CQorTable::continueBehind(int32_t id, int32_t* last) {
  return writing([&] { return checkWritable() && SUCCEEDED(recordFile().continueBehind(id, last)); });
}

HRESULT CQorTable::getLastID(int32_t* last) {
  *last = 0;
  // A table without a record file reports 0, which continueNumbersOf takes as nothing to continue.
  return reading([&] { return !hasRecordFile() || SUCCEEDED(recordFile().getLastID(last)); });
}

// The checks come before the bracket, since a failure inside follow marks the catalog as damaged.
// The caller's own record is changed on the way, as it is given its ID here.
bool CQorTable::storeAddition(IRecord* record, Change& change) {
  if (!record) return fail(TableError::kBadArgument);
  const TableContext& table = context();
  if (!checkWritable() || !spaceCheck_.hasRoom(table)) return false;
  if (table.holdsAssets() && !checkRecordAccess(table, permission::kCreateRecords, nullptr)) return false;
  // Both calls work on the categories of the record, so its values and viewers are taken only
  // after them.
  if (!storeUnderAssigned(record, assignedCategories()) || !leaveOutDeletedCategories(table, record)) return false;
  const auto values = packOf(record);
  const auto viewers = viewKeys().viewersOf(record);
  if (!values || !viewers || !indexFiles_.checkValues(record)) return false;
  // Comes after the checks, so that an addition they refuse asks for no number. It cannot wait for
  // the store either, as the mirror is told the ID before that.
  if (!assignID(&change.id) || FAILED(record->setRecordID(change.id))) return false;

  const int32_t id = change.id;
  change.after = record;
  const auto store = [&] { return recordFile().addRecord(id, values.get()); };
  const auto follow = [&] {
    return indexFiles_.addRecord(record, change.positions.get()) && updatePendingIndex(id, nullptr, record) &&
           replaceLegacyCategoryRelations(table, record, id) && viewKeys().updateViewKeys({}, *viewers, id);
  };
  return inUpdateBracket([&] { return mirrorAddition(table, id, record); }, store, follow);
}

// The right to change a record does not include its permissions and triggers.
bool CQorTable::checkListChanges(IRecord* before, IRecord* after) {
  const TableContext& table = context();
  const TablePermissions& needed = permissionsOf(table);
  // Access is judged by the record as it was, so an update cannot grant itself the right that it
  // needs.
  if (!record_values::haveSameValue(before, after, pseudo_field::kPermissions) &&
      !checkRecordAccess(table, needed.modifyPermissions, before)) {
    return false;
  }
  return record_values::haveSameValue(before, after, pseudo_field::kTriggers) ||
         hasCatalogPermission(table, permission::kTriggerAdmin) ||
         checkRecordAccess(table, needed.manageTriggers, before);
}

bool CQorTable::storeUpdate(IRecord* values, Bulk bulk, Change& change) {
  const TableContext& table = context();
  const int32_t id = change.id;
  if (!checkWritable() || !spaceCheck_.hasRoom(table)) return false;
  CInterfacePtr<IRecord> before;
  if (bulk == Bulk::kNo) {
    before = loadRecord(id, nullptr);
  } else if (!loadIfReadable(id, &before)) {
    return false;
  }
  // A bulk update counts a record that it cannot read as done and changes nothing, while a single
  // update fails here.
  if (!before) return bulk == Bulk::kYes;
  std::vector<int32_t> addedCategories;
  // Only the categories that the update adds have to exist. The former values must be gone from
  // the changes before these are merged.
  if (!checkRecordAccess(table, permissionsOf(table).modify, before) || !checkFormerValues(table, before, values, id) ||
      !rebaseCategories(before, values, assignedCategories(), &addedCategories) ||
      !checkCategoriesExist(table, addedCategories)) {
    return false;
  }

  const auto after = record_values::merged(before, values, id);
  // Just the changed values are checked, because changeRecord is given these too. The record file
  // gets the merged record as a whole.
  if (!after || !checkListChanges(before, after) || !indexFiles_.checkValues(values)) return false;
  const auto oldViewers = viewKeys().viewersOf(before);
  const auto newViewers = viewKeys().viewersOf(after);
  if (!oldViewers || !newViewers) return false;
  const bool sameCategories = record_values::haveSameValue(before, after, pseudo_field::kCategories);

  change.before = before;
  change.after = after;
  const auto store = [&] { return recordFile().writeRecord(id, packOf(after).get()); };
  const auto follow = [&] {
    return indexFiles_.changeRecord(before, values, change.positions.get()) && updatePendingIndex(id, before, values) &&
           (sameCategories || replaceLegacyCategoryRelations(table, after, id)) &&
           viewKeys().updateViewKeys(*oldViewers, *newViewers, id);
  };
  return inUpdateBracket([&] { return mirrorChange(table, id, after); }, store, follow);
}

bool CQorTable::storeDeletion(Change& change) {
  const TableContext& table = context();
  const int32_t id = change.id;
  bool exists = false;
  if (!checkWritable() || FAILED(recordFile().findRecord(id, &exists, nullptr))) return false;
  // Nothing to delete is a success. No listener hears of it, as change.before stays unset.
  if (!exists) return true;

  // A record that cannot be read can still be deleted, by whoever may delete any record.
  CInterfacePtr<IRecord> record;
  if (!loadIfReadable(id, &record) || !checkRecordAccess(table, permissionsOf(table).remove, record)) return false;
  const auto viewers = viewKeys().viewersOf(record);
  int32_t recovery = 0;
  if (!viewers || FAILED(masterTable().getTableRecordRecovery(name(), &recovery))) return false;
  // A record that could not be read is not kept for recovery, even where the table has that
  // switched on.
  const bool keep = recovery != 0 && record;
  CInterfacePtr<IIDList> related;
  // Collected now, because follow removes the relations. They are stored with the deleted record,
  // and storeRecovery puts them back.
  if (keep && !collectRecordRelations(table, id, related.out())) return false;

  change.before = record;
  const auto store = [&] { return recordFile().deleteRecord(id, keep, related); };
  const auto follow = [&] {
    return (!record || indexFiles_.removeRecord(record, change.positions.get())) &&
           updatePendingIndex(id, record, nullptr) && replaceLegacyCategoryRelations(table, nullptr, id) &&
           viewKeys().updateViewKeys(*viewers, {}, id);
  };
  return inUpdateBracket([&] { return mirrorDeletion(table, id); }, store, follow);
}

bool CQorTable::storeRecovery(Change& change) {
  const TableContext& table = context();
  if (!checkWritable() || !spaceCheck_.hasRoom(table)) return false;
  bool refused = false;
  bool found = false;
  CInterfacePtr<IIDList> related;
  const auto store = [&] { return recordFile().takeBackRecord(&found, &change.id, related.out()); };
  const auto follow = [&] {
    if (!found) return true;
    const int32_t id = change.id;
    if (!restoreRecordRelations(table, id, related)) return false;
    const auto record = loadRecord(id, nullptr);
    if (!record) return false;
    // Only now is it known what the mirror has to hear.
    refused = !mirrorAddition(table, id, record);
    // A mirror that refuses is no damage. The record is deleted again, with its relations kept for
    // another recovery, and follow succeeds so that the batch closes. The flag then makes the
    // whole call fail.
    if (refused) {
      return replaceLegacyCategoryRelations(table, nullptr, id) &&
             SUCCEEDED(recordFile().deleteRecord(id, true, related));
    }
    change.after = record;
    return indexFiles_.addRecord(record, change.positions.get()) && updatePendingIndex(id, nullptr, record) &&
           viewKeys().addViewKeys(record, id);
  };
  return inUpdateBracket([] { return true; }, store, follow) && !refused;
}
