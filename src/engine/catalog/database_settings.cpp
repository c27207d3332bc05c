// The catalog's name, password, properties, users and groups.
#include "base/security/password_hash.h"
#include "base/values/pack_access.h"
#include "engine/catalog/catalog_error.h"
#include "engine/catalog/common_database.h"

// Reads and changes what the catalog keeps about itself in its misc table. Getters first check
// that the catalog is usable, or for the name just open, and leave the output untouched if not.
// Setters write within changing(), and several then announce the change to listeners from inside
// it, so a failed write is not announced. Catalog properties go through the mirroring instead of
// straight to the table. The save mode is stored there too, but a setting in memory can override
// it.
HRESULT CCommonDatabase::hasWriteAccessPassword(bool* present) {
  if (!checkUsable()) return E_FAIL;
  *present = !miscTable_->getPassword().isEmpty();
  return S_OK;
}

// Hands out the stored form, which is the hash for a password set through
// setWriteAccessPassword().
HRESULT CCommonDatabase::getWriteAccessPassword(CXString* stored) {
  if (!checkUsable()) return E_FAIL;
  *stored = miscTable_->getPassword();
  return S_OK;
}

HRESULT CCommonDatabase::setWriteAccessPassword(const CXString& password) {
  // A client that writes back what it has read must not turn the hash into the password.
  if (isPasswordHash(password) && password == miscTable_->getPassword()) return toResult(checkUsable());
  // Hashed before the change begins, so a failure here leaves the catalog untouched.
  const std::optional<CXString> stored = hashPassword(password);
  return toResult(stored && changing([&] {
                    return miscTable_->setPassword(*stored) &&
                           announce(&INotifyDBProperties::writeAccessPasswordChanged);
                  }));
}

// Takes the value as it is, without hashing it and without telling listeners. It must already be
// in the stored form; a plain password would be kept as plain text.
HRESULT CCommonDatabase::takeOverPassword(const CXString& stored) {
  return toResult(changing([&] { return miscTable_->setPassword(stored); }));
}

HRESULT CCommonDatabase::removeWriteAccessPassword() {
  return toResult(changing(
      [&] { return miscTable_->clearPassword() && announce(&INotifyDBProperties::writeAccessPasswordChanged); }));
}

HRESULT CCommonDatabase::getCatalogName(CXString* catalogName) {
  if (!checkOpen()) return E_FAIL;
  *catalogName = name();
  return S_OK;
}

HRESULT CCommonDatabase::setCatalogName(const CXString& name) {
  return toResult(
      changing([&] { return miscTable_->setCatalogName(name) && announce(&INotifyDBProperties::nameChanged, name); }));
}

HRESULT CCommonDatabase::getCatalogProperties(IPack** properties) {
  return checkUsable() ? miscTable_->getCatalogProperties().handOut(properties) : E_FAIL;
}

HRESULT CCommonDatabase::setCatalogProperties(IPack* properties) {
  if (!properties) return fail(CatalogError::kNullPointer);
  // A pack of kind 0 is stored as an empty record. Otherwise a clone is stored, so the caller's
  // pack stays its own.
  const auto copy = packs::kind(properties) != 0 ? packs::clone(properties) : newRecordPack();
  return toResult(copy && changing([&] {
                    return mirroring_.storeCatalogProperties(copy) &&
                           announce(&INotifyDBProperties::catalogPropertiesChanged);
                  }));
}

HRESULT CCommonDatabase::getUserPermissions(IPack** permissions) {
  return checkUsable() ? miscTable_->getUserPermissions().handOut(permissions) : E_FAIL;
}

HRESULT CCommonDatabase::setUserPermissions(IPack* permissions) {
  return toResult(changing(
      [&] { return miscTable_->setUserPermissions(permissions) && announce(&INotifyDBProperties::userPermsChanged); }));
}

HRESULT CCommonDatabase::getGroups(IPack** groups) {
  return checkUsable() ? miscTable_->getGroups().handOut(groups) : E_FAIL;
}

HRESULT CCommonDatabase::setGroups(IPack* groups) {
  return toResult(changing([&] { return miscTable_->setGroups(groups); }));
}

HRESULT CCommonDatabase::getCategoryCacheRecord(IPack** cache) {
  return checkUsable() ? miscTable_->getCategoryCache().handOut(cache) : E_FAIL;
}

HRESULT CCommonDatabase::putCategoryCacheRecord(IPack* cache) {
  return toResult(changing([&] {
    const bool stored = miscTable_->setCategoryCache(cache);
    // The cache counts as clean only once it is stored; after a failed write it stays dirty.
    categories_.setCacheDirty(!stored);
    return stored;
  }));
}

// Tells what is stored in the catalog, not what is in force: after saveAtOnce() it can still
// report false.
HRESULT CCommonDatabase::getSaveMode(bool* atOnce) {
  if (!checkUsable()) return E_FAIL;
  *atOnce = miscTable_->getCatalogFlag() == SaveMode::kAtOnce;
  return S_OK;
}

HRESULT CCommonDatabase::setSaveMode(bool atOnce) {
  const SaveMode mode = atOnce ? SaveMode::kAtOnce : SaveMode::kLater;
  return toResult(changing([&] { return miscTable_->setCatalogFlag(mode) && applySaveMode(); }));
}

// Holds for this object and is not written to the catalog. Nothing here resets it.
HRESULT CCommonDatabase::saveAtOnce() {
  savesAtOnce_ = true;
  return toResult(applySaveMode());
}

// The override wins over the stored flag. After saveAtOnce(), setSaveMode(false) stores kLater,
// but the container still gets kAtOnce. Repairs call this again after endRepair().
bool CCommonDatabase::applySaveMode() {
  return SUCCEEDED(container_->setSaveMode(savesAtOnce_ ? SaveMode::kAtOnce : miscTable_->getCatalogFlag()));
}

HRESULT CCommonDatabase::storeAsDefaultLayout() {
  return toResult(reading([&] { return saveDefaultLayoutFrom(this); }));
}

HRESULT CCommonDatabase::reloadDefaultLayout() { return toResult(resetDefaultLayout()); }
