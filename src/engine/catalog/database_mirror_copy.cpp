// The catalog as a mirror copy, which takes the changes of its original, and as an original that is read out.
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"
#include "engine/catalog/mirrored_definition.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/table_browsing.h"

namespace {

// Replays on this catalog what happened in its original, and hands out its own records,
// definitions and settings by position. Changes run through applying(), which marks the thread as
// the mirror's writer inside a write. A change to the categories first marks the stored cache
// stale, then changes the table and last lets a loaded tree follow. A full reload lies between
// beginMirrorReload and endMirrorReload: commits are suspended and the tree is left alone until
// the end, when the stored settings are applied.
enum class Role { kOriginal, kCopy };

/// A copy of the preferences record whose mirroring settings are those of a catalog in that role.
CInterfacePtr<IPack> preferencesFor(Role role, IPack* preferences) {
  const auto record = packs::clone(preferences);
  const auto properties = packs::findPack(record, CCommonDBMiscTable::kPropertiesKey);
  const auto mirroring = packs::findPack(properties, catalog_property::kMirroring);
  // A record without mirroring settings goes back as a plain copy, since there is no role to
  // change.
  if (!mirroring) return record;
  const bool isCopy = role == Role::kCopy;
  // A copy gets active 0 and the copy mark 1. An original gets active 1, and its copy mark is put
  // as 0 and then deleted, so the item is there when it is to be removed.
  const bool marked =
      packs::put(mirroring, mirror_key::kActive, int32_t{!isCopy}, mirror_key::kIsCopy, int32_t{isCopy}) &&
      (isCopy || SUCCEEDED(mirroring->recDeleteItem(mirror_key::kIsCopy))) &&
      packs::put(properties, catalog_property::kMirroring, mirroring.get()) &&
      packs::put(record, CCommonDBMiscTable::kPropertiesKey, properties.get());
  return marked ? record : nullptr;
}

/// So that an update with `record` leaves nothing else of `old`.
bool markMissingValues(IRecord* old, IRecord* record) {
  int32_t count = 0;
  if (FAILED(old->getValueCount(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    int32_t field = 0;
    bool kept = false;
    if (FAILED(old->getFieldIDAt(index, &field)) || FAILED(record->hasValue(field, &kept))) return false;
    // With values in 1, 2 and 5 in the old record and in 1 and 5 in the new one, field 2 is set
    // undefined.
    if (!kept && FAILED(record->setUndefined(field))) return false;
  }
  return true;
}

}  // namespace

bool CCommonDatabase::applying(const std::function<bool()>& work) {
  return writing([&] {
    // The former value is put back at the end, however the work ends, so a nested call doesn't
    // take the mark from the outer one.
    const std::thread::id outer = mirrorWriter_.exchange(std::this_thread::get_id());
    const ScopeGuard end([&] { mirrorWriter_ = outer; });
    return checkNotReadOnly() && work();
  });
}

HRESULT CCommonDatabase::isMirrorResetPending(bool* pending) {
  *pending = mirroring_.isResetPending();
  return S_OK;
}

HRESULT CCommonDatabase::resetMirrorSettings() {
  // With nothing pending there is nothing to write, and just the state is checked.
  if (!mirroring_.isResetPending()) return toResult(checkUsable());
  if (!applying([&] { return mirroring_.switchOff(); })) return E_FAIL;
  // Cleared after switchOff has succeeded, so a failed attempt can be repeated.
  mirroring_.setResetPending(false);
  return S_OK;
}

// Nothing is committed before the end, so a transfer that breaks off leaves the old content in the file.
HRESULT CCommonDatabase::beginMirrorReload() {
  return toResult(applying([&] {
    mirroring_.unregister();
    // A transfer that begins again before its end wipes once more but doesn't commit or suspend
    // again. A commit here would put the half-transferred content into the file.
    if (!reloadingFromMirror_) {
      const bool saved = !container_->container().hasChanges() || SUCCEEDED(container_->commit());
      if (!saved || FAILED(container_->suspendCommit())) return false;
    }
    // Set before the wipe: if that fails, the next attempt still knows that commits are suspended.
    reloadingFromMirror_ = true;
    return wipe();
  }));
}

HRESULT CCommonDatabase::endMirrorReload() {
  return toResult(applying([&] {
    // The exchange clears the flag and tells whether a reload had begun, so commits are resumed
    // only if they were suspended.
    if (reloadingFromMirror_.exchange(false) && FAILED(container_->resumeCommit())) return false;
    // The commit comes first, so the settings are applied from content that is already in the
    // file.
    return SUCCEEDED(container_->commit()) && applyStoredSettings() && SUCCEEDED(announceCategoryTreeReset());
  }));
}

HRESULT CCommonDatabase::applyAddedRecord(const CXString& table, int32_t id, IPack* data) {
  return toResult(applying([&] {
    const auto records = tables_->tableAs<ITable2>(table);
    const auto record = recordOfValues(data);
    // The record keeps the ID that it has in the original. The tree follows after the table has
    // taken the record, so a refused one doesn't get into the tree.
    return records && record && beginCategoryChange(table) && SUCCEEDED(records->addRecordWithId(record, true, &id)) &&
           (!changesTree(table) || categories_.followRecord(id, record));
  }));
}

HRESULT CCommonDatabase::applyChangedRecord(const CXString& table, int32_t id, IPack* data) {
  return toResult(applying([&] {
    const auto records = tables_->tableAs<ITableBrowsing>(table);
    const auto record = recordOfValues(data);
    CInterfacePtr<IRecord> old;
    // markMissingValues adds undefined fields to `record`, so the tree gets a second record made
    // from the same data. The old values have to be read before the update replaces them.
    return records && record && SUCCEEDED(records->getWholeRecord(id, old.out())) && markMissingValues(old, record) &&
           beginCategoryChange(table) && SUCCEEDED(records.as<ITable>()->updateRecord(id, record)) &&
           (!changesTree(table) || categories_.followRecord(id, recordOfValues(data)));
  }));
}

HRESULT CCommonDatabase::applyDeletedRecord(const CXString& table, int32_t id) {
  return toResult(applying([&] {
    const auto records = tables_->tableAs<ITable>(table);
    return records && beginCategoryChange(table) && SUCCEEDED(records->deleteRecord(id)) &&
           (!changesTree(table) || categories_.followDeletion(id));
  }));
}

// During a reload the tree isn't kept up record by record, and a tree that isn't loaded has
// nothing to follow.
bool CCommonDatabase::changesTree(const CXString& table) const {
  return table == table_name::kCategories && !reloadingFromMirror_ && categories_.isLoaded();
}

// Must come before the table is changed, as the stored cache no longer fits the categories
// afterwards. Other tables pass at once.
bool CCommonDatabase::beginCategoryChange(const CXString& table) {
  return table != table_name::kCategories || categories_.markCategoryCacheStale();
}

HRESULT CCommonDatabase::applySettings(MirrorEntryKind kind, const CXString& name, IPack* entry) {
  if (!entry) return fail(CatalogError::kNullPointer);
  return toResult(applying([&] {
    if (kind == MirrorEntryKind::kTableDefinition) return addMirroredTable(name, entry);
    // Kinds that aren't handled here count as done, and so do settings records with other names
    // than those below.
    if (kind != MirrorEntryKind::kSettings) return true;
    if (name == CCommonDBMiscTable::kPreferencesRecord) return applyMirroredPreferences(entry);
    if (name == CCommonDBMiscTable::kUserPermissionsRecord) return writeSettingsRecord(name, entry);
    // A copy that has a tree keeps the cache of it itself.
    if (name != CCommonDBMiscTable::kCategoryCacheRecord || categories_.isLoaded()) return true;
    categories_.setCacheDirty(false);
    return writeSettingsRecord(name, entry);
  }));
}

HRESULT CCommonDatabase::applyStructureChange(MirrorEntryKind kind, const CXString& name, IPack* entry) {
  if (kind != MirrorEntryKind::kTableDefinition) return applySettings(kind, name, entry);
  // A definition of an obsolete table is passed over as a success, so it doesn't stop the
  // mirroring.
  return toResult(applying(
      [&] { return isObsoleteTable(name) || applyMirroredDefinition(*this, name, packs::LockedBytes(entry).view()); }));
}

bool CCommonDatabase::applyMirroredPreferences(IPack* record) {
  const auto preferences = preferencesFor(Role::kCopy, record);
  // Kept from before the write, because name() may answer differently afterwards and the change of
  // name is announced just in that case.
  const CXString oldName = name();
  if (!preferences || !writeSettingsRecord(CCommonDBMiscTable::kPreferencesRecord, preferences)) return false;
  // Makes a later resetMirrorSettings switch the mirroring off, which it doesn't do without this
  // flag.
  mirroring_.setResetPending(true);
  return announce(&INotifyDBProperties::catalogPropertiesChanged) &&
         (name() == oldName || announce(&INotifyDBProperties::nameChanged, name()));
}

HRESULT CCommonDatabase::applyTableDeletion(MirrorEntryKind kind, const CXString& table) {
  return toResult(applying([&] { return kind != MirrorEntryKind::kTableDefinition || SUCCEEDED(deleteTable(table)); }));
}

HRESULT CCommonDatabase::getRecordCount(const CXString& table, int32_t* count) {
  return toResult(reading([&] {
    const auto ids = tables_->tableAs<IIDList>(table);
    return ids && SUCCEEDED(ids->getCount(count));
  }));
}

HRESULT CCommonDatabase::readRecordAt(const CXString& table, int32_t position, int32_t* id, IPack** data) {
  return toResult(reading([&] {
    const auto records = tables_->tableAs<ITableBrowsing>(table);
    if (!records) return false;
    // The position counts in the table's ID list and is not a record ID. The ID found there is
    // handed out if the caller wants it.
    const std::optional<int32_t> found = id_lists::at(records.as<IIDList>(), position);
    if (!found) return reportError(CatalogError::kNoSuchRecord);
    if (id) *id = *found;
    CInterfacePtr<IRecord> record;
    return SUCCEEDED(records->getWholeRecord(*found, record.out())) && SUCCEEDED(record->getValuesPack(data));
  }));
}

HRESULT CCommonDatabase::getSettingsCount(MirrorEntryKind kind, int32_t* count) {
  return toResult(reading([&] {
    if (kind == MirrorEntryKind::kSettings) *count = static_cast<int32_t>(miscTable_->names().size());
    return kind != MirrorEntryKind::kTableDefinition || SUCCEEDED(masterTable_->getTableCount(count));
  }));
}

HRESULT CCommonDatabase::readSettingsAt(MirrorEntryKind kind, int32_t index, IPack** entry) {
  const bool isSettings = kind == MirrorEntryKind::kSettings;
  if (!isSettings && kind != MirrorEntryKind::kTableDefinition) return fail(CatalogError::kBadArgument);
  return toResult(reading([&] {
    const auto entries = isSettings ? miscTable_->snapshots() : masterTable_->records().snapshots();
    if (index < 0 || index >= std::ssize(entries)) return reportError(CatalogError::kBadArgument);
    // The index counts in a snapshot taken for this call, and `name` and `stored` refer into it,
    // so `entries` has to live until the pack is made.
    const auto& [name, stored] = entries[index];
    const auto pack = newPack(stored->bytes());
    // Preferences go out with the marks of an original, whatever is stored here. The receiver
    // turns them into those of a copy in applyMirroredPreferences.
    const bool isPreferences = isSettings && name == CCommonDBMiscTable::kPreferencesRecord;
    return SUCCEEDED((isPreferences ? preferencesFor(Role::kOriginal, pack) : pack).handOut(entry));
  }));
}
