#include "engine/catalog/common_db_misc_table.h"

#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"

namespace {

constexpr FourCC kSaveModeKey = "FlIm"_fcc;
constexpr FourCC kPasswordKey = "Pass"_fcc;
constexpr FourCC kUserPermissionsKey = "UPrm"_fcc;
constexpr FourCC kGroupsKey = "Grps"_fcc;
constexpr FourCC kUserKey = "User"_fcc;
constexpr FourCC kRightsKey = "Prms"_fcc;
constexpr int32_t kAllRights = 7;

/// Older versions could leave a key more than once.
bool removeEvery(Pack& record, FourCC key) {
  while (record.view().has(key)) {
    if (!record.remove(key)) return false;
  }
  return true;
}

}  // namespace

CNamedRecords::Snapshot CCommonDBMiscTable::recordOrDefault(const CXString& name) const {
  if (Snapshot stored = hasRecord(name) ? getRecord(name) : nullptr) return stored;
  const auto record = std::make_shared<Pack>(Pack::record());
  if (name == kPreferencesRecord) {
    record->putString(kNameKey, u"");
    record->putLong(kSaveModeKey, static_cast<int32_t>(SaveMode::kLater));
  }
  return record;
}

CInterfacePtr<IPack> CCommonDBMiscTable::findPack(const CXString& record, FourCC key) const {
  const Snapshot stored = recordOrDefault(record);
  const PackView value = stored->view()[key];
  return value ? newPack(value.bytes()) : nullptr;
}

template <class Put>
bool CCommonDBMiscTable::replace(const CXString& record, FourCC key, Put put) {
  const auto guard = lockForChange();
  Pack changed = Pack::copyOf(*recordOrDefault(record));
  return removeEvery(changed, key) && put(changed) && writeRecord(record, changed);
}

bool CCommonDBMiscTable::replacePack(const CXString& record, FourCC key, IPack* value) {
  if (!value) return fail(CatalogError::kNullPointer);
  const packs::LockedBytes bytes(value);
  return replace(record, key, [&](Pack& changed) {
    return bytes.view() ? changed.putPack(key, bytes.view()) : changed.putPack(key, Pack::record());
  });
}

bool CCommonDBMiscTable::ensureMiscRecords() {
  const auto ensure = [&](const CXString& name) { return hasRecord(name) || addRecord(name, *recordOrDefault(name)); };
  return ensure(kPreferencesRecord) && ensure(kUserPermissionsRecord);
}

CXString CCommonDBMiscTable::getCatalogName() const {
  return recordOrDefault(kPreferencesRecord)->view().getString(kNameKey).value_or(u"");
}

bool CCommonDBMiscTable::setCatalogName(const CXString& name) {
  return replace(kPreferencesRecord, kNameKey, [&](Pack& record) { return record.putString(kNameKey, name); });
}

SaveMode CCommonDBMiscTable::getCatalogFlag() const {
  const bool atOnce = recordOrDefault(kPreferencesRecord)->view().getLong(kSaveModeKey).value_or(0) != 0;
  return atOnce ? SaveMode::kAtOnce : SaveMode::kLater;
}

bool CCommonDBMiscTable::setCatalogFlag(SaveMode mode) {
  return replace(kPreferencesRecord, kSaveModeKey,
                 [&](Pack& record) { return record.putLong(kSaveModeKey, static_cast<int32_t>(mode)); });
}

CXString CCommonDBMiscTable::getPassword() const {
  return recordOrDefault(kPreferencesRecord)->view().getString(kPasswordKey).value_or(u"");
}

bool CCommonDBMiscTable::setPassword(const CXString& stored) {
  return replace(kPreferencesRecord, kPasswordKey,
                 [&](Pack& record) { return record.putString(kPasswordKey, stored); });
}

bool CCommonDBMiscTable::clearPassword() {
  return !recordOrDefault(kPreferencesRecord)->view().has(kPasswordKey) ||
         replace(kPreferencesRecord, kPasswordKey, [](Pack&) { return true; });
}

CInterfacePtr<IPack> CCommonDBMiscTable::getCatalogProperties() const {
  const auto stored = findPack(kPreferencesRecord, kPropertiesKey);
  return stored ? stored : newRecordPack();
}

bool CCommonDBMiscTable::setCatalogProperties(IPack* properties) {
  return replacePack(kPreferencesRecord, kPropertiesKey, properties);
}

CInterfacePtr<IPack> CCommonDBMiscTable::getUserPermissions() const {
  if (auto stored = findPack(kUserPermissionsRecord, kUserPermissionsKey)) return stored;
  const auto list = newListPack();
  const auto everybody = packs::record(kUserKey, CXString(), kRightsKey, kAllRights);
  return list && everybody && SUCCEEDED(list->listAppendPack(everybody)) ? list : nullptr;
}

bool CCommonDBMiscTable::setUserPermissions(IPack* permissions) {
  return replacePack(kUserPermissionsRecord, kUserPermissionsKey, permissions);
}

CInterfacePtr<IPack> CCommonDBMiscTable::getGroups() const {
  const auto stored = findPack(kUserPermissionsRecord, kGroupsKey);
  return stored ? stored : newListPack();
}

bool CCommonDBMiscTable::setGroups(IPack* groups) { return replacePack(kUserPermissionsRecord, kGroupsKey, groups); }

CInterfacePtr<IPack> CCommonDBMiscTable::getCategoryCache() const {
  return newPack(recordOrDefault(kCategoryCacheRecord)->bytes());
}

bool CCommonDBMiscTable::setCategoryCache(IPack* cache) {
  if (!cache) return fail(CatalogError::kNullPointer);
  return writeRecord(kCategoryCacheRecord, packs::LockedBytes(cache).view());
}
