// The triggers and the permission list of single records.
#include "engine/tables/mirror_reports.h"
#include "engine/tables/qor_table.h"
#include "engine/tables/table_permissions.h"
#include "engine/values/record_values.h"
#include "engine/values/stored_lists.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"
#include "services/triggers/trigger_list.h"
#include "services/utilities/identifiers.h"

// Reads and changes two lists stored inside single records: triggers and permissions. A change
// loads the record in a writing bracket, checks the user's rights, and hands the edited list to
// storeList, which writes the record and brings its view keys up to date. The trigger methods pass
// a small edit function to editTriggers, which does everything around it. Their IUserInfo argument
// is ignored; the current user counts.
CInterfacePtr<IPack> CQorTable::loadList(int32_t pseudoField, int32_t recordID) {
  const auto record = checkAvailable() ? readStoredRecord(recordID) : nullptr;
  return record ? readStoredList(record, pseudoField) : nullptr;
}

bool CQorTable::storeList(int32_t pseudoField, IPack* list, int32_t recordID, IRecord* record) {
  // Has to be taken before writeStoredList changes the record in place, since the view keys are
  // updated from the difference between the old and the new viewers.
  const auto oldViewers = viewKeys().viewersOf(record);
  if (!checkWritable() || !oldViewers || !writeStoredList(record, pseudoField, list)) return false;
  const auto newViewers = viewKeys().viewersOf(record);
  const auto store = [&] { return recordFile().writeRecord(recordID, record_values::packOf(record).get()); };
  const auto follow = [&] { return viewKeys().updateViewKeys(*oldViewers, *newViewers, recordID); };
  // The test of newViewers comes first because the follow step dereferences it.
  return newViewers && inUpdateBracket([&] { return mirrorChange(context(), recordID, record); }, store, follow);
}

HRESULT CQorTable::editTriggers(int32_t recordID, const TriggerEdit& edit) {
  const TableContext& table = context();
  if (!checkOpen()) return E_FAIL;
  // With triggers inactive, edits succeed without doing anything, and installTrigger then leaves
  // its key unset.
  if (!triggersActive(table)) return S_OK;
  CXString user;
  if (!getUserUIDForCurrentUser(&user)) return E_FAIL;

  return writing([&] {
    const auto record = checkAvailable() ? readStoredRecord(recordID) : nullptr;
    const bool administrator = hasCatalogPermission(table, permission::kTriggerAdmin);
    // Trigger administrators need no permission on the record itself; others need manageTriggers
    // for it.
    if (!record || (!administrator && !checkRecordPermission(table, permissionsOf(table).manageTriggers, record))) {
      return false;
    }
    auto triggers = readStoredList(record, pseudo_field::kTriggers);
    if (!triggers) return false;
    CTriggerList list(triggers, user, administrator);
    // Starts as true, so edits that ignore the flag, such as installing and saving, are stored.
    // Removal sets it and can thereby spare the write.
    bool changed = true;
    if (!edit(list, &changed)) return false;
    return !changed ||
           (list.getTriggerList(triggers.out()) && storeList(pseudo_field::kTriggers, triggers, recordID, record));
  });
}

HRESULT CQorTable::installTrigger(IUserInfo*, int32_t recordID, IPack* trigger, int32_t* key) {
  return editTriggers(recordID, [&](CTriggerList& list, bool*) {
    uint32_t chosen = 0;
    if (!list.installTrigger(trigger, &chosen)) return false;
    // The key is handed out before the list is stored, so it is valid only if the whole call
    // succeeds. Removing and saving by key cast it back, and large keys survive the trip:
    // 4294967295 becomes -1 and then 4294967295 again.
    if (key) *key = static_cast<int32_t>(chosen);
    return true;
  });
}

HRESULT CQorTable::removeTrigger(IUserInfo*, int32_t recordID, IPack* trigger) {
  return editTriggers(recordID,
                      [&](CTriggerList& list, bool* changed) { return list.removeTrigger(trigger, changed); });
}

HRESULT CQorTable::removeTriggerByKey(IUserInfo*, int32_t recordID, int32_t key) {
  return editTriggers(recordID, [&](CTriggerList& list, bool* changed) {
    return list.removeTrigger(static_cast<uint32_t>(key), changed);
  });
}

HRESULT CQorTable::saveTrigger(IUserInfo*, int32_t recordID, int32_t key, IPack* trigger) {
  return editTriggers(recordID,
                      [&](CTriggerList& list, bool*) { return list.saveTrigger(static_cast<uint32_t>(key), trigger); });
}

HRESULT CQorTable::getTriggers(IUserInfo*, int32_t recordID, IPack** triggers) {
  CXString user;
  if (!getUserUIDForCurrentUser(&user)) return E_FAIL;
  return reading([&] {
    const auto all = loadList(pseudo_field::kTriggers, recordID);
    if (!all) return false;
    CTriggerList list(all, user, hasCatalogPermission(context(), permission::kTriggerAdmin));
    // Foreign triggers are dropped only from the list that is handed out; nothing is written back.
    return list.removeForeignTriggers() && list.getTriggerList(triggers);
  });
}

HRESULT CQorTable::getObjectPermissions(int32_t recordID, CPermissions* permissions) {
  return reading([&] {
    const auto list = loadList(pseudo_field::kPermissions, recordID);
    return list && permissions->initialize(list);
  });
}

HRESULT CQorTable::setObjectPermissions(int32_t recordID, CPermissions* permissions) {
  // Lives outside the writing bracket because the announcement needs it after the bracket has
  // ended.
  Change change{recordID};
  const HRESULT stored = writing([&] {
    const auto record = checkAvailable() ? readStoredRecord(recordID) : nullptr;
    change.before = change.after = record;
    // The permission is checked against the record as stored, before the new list is written into
    // it, so a user cannot gain the right through the very list being set.
    return record && checkRecordPermission(context(), permissionsOf(context()).modifyPermissions, record) &&
           storeList(pseudo_field::kPermissions, permissions->peekIPermissionsPack(), recordID, record);
  });
  // A listener may read other catalogs.
  return toResult(SUCCEEDED(stored) && announce(change));
}
