#include "access/catalog/catalog_properties.h"

#include "access/catalog/catalog_object_error.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/fields/table_names.h"
#include "platform/com/answer.h"

namespace {

constexpr FourCC kRestrictedPermissionsKey = "UPON"_fcc;
constexpr FourCC kThumbnailSizeKey = "THSZ"_fcc;
constexpr FourCC kWriteMetadataKey = "MetW"_fcc;

}  // namespace

// ---- Loading and saving

bool CCatalogProperties::Settings::readPack(IPack* pack) {
  location = packs::find<std::vector<uint8_t>>(pack, catalog_property::kAssetLocation);
  return packs::readIfPresent(pack, kRestrictedPermissionsKey, &restrictedPermissions) &&
         packs::readIfPresent(pack, catalog_property::kUniqueCategoryNames, &uniqueCategoryNames) &&
         packs::readIfPresent(pack, kThumbnailSizeKey, &thumbnailSize) &&
         packs::readIfPresent(pack, kWriteMetadataKey, &writeMetadata) &&
         packs::readIfPresent(pack, catalog_property::kAssetLocationMode, &locationUsage);
}

/// What somebody else has changed since stays.
bool CCatalogProperties::Settings::writePack(IPack* pack, const Settings& loaded) const {
  const auto put = [&](FourCC key, auto Settings::*setting) {
    return (this->*setting == loaded.*setting && packs::has(pack, key)) || packs::put(pack, key, this->*setting);
  };
  if (!put(kRestrictedPermissionsKey, &Settings::restrictedPermissions) ||
      !put(catalog_property::kAssetLocationMode, &Settings::locationUsage) ||
      !put(kThumbnailSizeKey, &Settings::thumbnailSize) ||
      !put(catalog_property::kUniqueCategoryNames, &Settings::uniqueCategoryNames) ||
      !put(kWriteMetadataKey, &Settings::writeMetadata)) {
    return false;
  }
  if (location == loaded.location) return true;
  if (location) return packs::put(pack, catalog_property::kAssetLocation, *location);
  return !packs::has(pack, catalog_property::kAssetLocation) ||
         SUCCEEDED(pack->recDeleteItem(catalog_property::kAssetLocation));
}

bool CCatalogProperties::Settings::readFrom(const BoundDatabase& catalog) {
  IDatabase* const database = catalog.database;
  CInterfacePtr<IPack> pack;
  bool hasPassword = false;
  if (FAILED(database->getCatalogProperties(pack.out())) || !readPack(pack) ||
      FAILED(database->getCatalogName(&name)) || FAILED(database->hasWriteAccessPassword(&hasPassword)) ||
      (hasPassword && FAILED(database->getWriteAccessPassword(&password))) ||
      FAILED(database->getFilePath(&fullName))) {
    return false;
  }
  const auto records = catalog.openTable(table_name::kAssetRecords);
  return records && SUCCEEDED(records->getRecordRecovery(&keepDeleted));
}

/// Only what has changed: the loaded password is a hash, and somebody else may have changed the rest since.
bool CCatalogProperties::Settings::writeTo(const BoundDatabase& catalog, const Settings& loaded) const {
  IDatabase* const database = catalog.database;
  if ((name != loaded.name && FAILED(database->setCatalogName(name))) ||
      (password != loaded.password && FAILED(database->setWriteAccessPassword(password))) ||
      (keepDeleted != loaded.keepDeleted && FAILED(catalog.records->setRecordRecovery(keepDeleted)))) {
    return false;
  }
  // The notice that has others read everything anew goes out with the pack, so this comes last. The pack also holds the
  // catalog's permissions, triggers and mirroring.
  static std::recursive_mutex changingPack;
  const std::scoped_lock guard(changingPack);
  CInterfacePtr<IPack> pack;
  if (FAILED(database->getCatalogProperties(pack.out()))) return false;
  if (!pack) pack = newRecordPack();
  return pack && writePack(pack, loaded) && SUCCEEDED(database->setCatalogProperties(pack));
}

/// Takes over how `present` differs from `known`, but for what has been set to something else since.
void CCatalogProperties::Settings::follow(const Settings& known, const Settings& present) {
  const auto take = [&](auto... settings) {
    ((this->*settings == known.*settings ? void(this->*settings = present.*settings) : void()), ...);
  };
  take(&Settings::restrictedPermissions, &Settings::keepDeleted, &Settings::uniqueCategoryNames,
       &Settings::thumbnailSize, &Settings::writeMetadata, &Settings::locationUsage, &Settings::password,
       &Settings::name, &Settings::fullName, &Settings::location);
}

HRESULT CCatalogProperties::bind(IDatabase* database) {
  if (!allGiven(database)) return E_FAIL;
  {
    const std::scoped_lock guard(lock_);
    binding_.database = database;
  }
  return load();
}

HRESULT CCatalogProperties::load() {
  std::unique_lock guard(lock_);
  if (saving_ > 0) return S_OK;
  const BoundDatabase catalog = binding_;
  const uint64_t reading = ++begun_;
  guard.unlock();

  Settings stored;
  if (!allGiven(catalog.database) || !stored.readFrom(catalog)) return E_FAIL;
  guard.lock();
  // What somebody else has read or saved meanwhile is newer.
  if (reading < latest_) return S_OK;
  latest_ = reading;
  settings_.follow(loaded_, stored);
  loaded_ = stored;
  return S_OK;
}

HRESULT CCatalogProperties::save() {
  std::unique_lock guard(lock_);
  const BoundDatabase catalog = binding_;
  const Settings wanted = settings_;
  const Settings loaded = loaded_;
  ++saving_;
  guard.unlock();

  const bool saved = allGiven(catalog.database) && wanted.writeTo(catalog, loaded);
  guard.lock();
  --saving_;
  latest_ = ++begun_;
  // All users of the catalog share this object. What was refused must not go along with somebody's next change.
  if (saved) {
    loaded_ = wanted;
  } else {
    settings_.follow(wanted, loaded_);
  }
  guard.unlock();
  // What others have changed meanwhile was announced while this object did not listen.
  const ErrorSilencer theResultIsKnown;
  load();
  return toResult(saved);
}

// ---- The settings

CInterfacePtr<IDatabase> CCatalogProperties::database() const {
  std::unique_lock guard(lock_);
  const auto database = binding_.database;
  guard.unlock();
  return allGiven(database) ? database : nullptr;
}

template <class T>
HRESULT CCatalogProperties::get(T Settings::*setting, T* value) const {
  if (!database() || !allGiven(value)) return E_FAIL;
  const std::scoped_lock guard(lock_);
  *value = settings_.*setting;
  return S_OK;
}

template <class T>
HRESULT CCatalogProperties::set(T Settings::*setting, const std::type_identity_t<T>& value) {
  if (!database()) return E_FAIL;
  const std::scoped_lock guard(lock_);
  settings_.*setting = value;
  return S_OK;
}

HRESULT CCatalogProperties::getRestrictedPermissions(bool* restricted) {
  return get(&Settings::restrictedPermissions, restricted);
}

HRESULT CCatalogProperties::setRestrictedPermissions(bool restricted) {
  return set(&Settings::restrictedPermissions, restricted);
}

HRESULT CCatalogProperties::getWriteAccessPassword(CXString* password) { return get(&Settings::password, password); }

HRESULT CCatalogProperties::setWriteAccessPassword(const CXString& password) {
  return set(&Settings::password, password);
}

HRESULT CCatalogProperties::clearWriteAccessPassword() { return set(&Settings::password, {}); }

HRESULT CCatalogProperties::hasWriteAccessPassword(bool* present) {
  CXString password;
  return SUCCEEDED(getWriteAccessPassword(&password)) ? answer(present, !password.isEmpty()) : E_FAIL;
}

HRESULT CCatalogProperties::getName(CXString* name) { return get(&Settings::name, name); }

HRESULT CCatalogProperties::setName(const CXString& name) { return set(&Settings::name, name); }

HRESULT CCatalogProperties::getFullName(CXString* name) { return get(&Settings::fullName, name); }

HRESULT CCatalogProperties::getKeepDeleted(bool* keep) { return get(&Settings::keepDeleted, keep); }

HRESULT CCatalogProperties::setKeepDeleted(bool keep) { return set(&Settings::keepDeleted, keep); }

HRESULT CCatalogProperties::getNativeThumbnailSize(int32_t* size) { return get(&Settings::thumbnailSize, size); }

HRESULT CCatalogProperties::setNativeThumbnailSize(int32_t size) { return set(&Settings::thumbnailSize, size); }

HRESULT CCatalogProperties::getKeepCategoryNamesUnique(bool* unique) {
  return get(&Settings::uniqueCategoryNames, unique);
}

HRESULT CCatalogProperties::setKeepCategoryNamesUnique(bool unique) {
  return set(&Settings::uniqueCategoryNames, unique);
}

HRESULT CCatalogProperties::getCentralAssetLocationUsage(int32_t* usage) {
  return get(&Settings::locationUsage, usage);
}

HRESULT CCatalogProperties::setCentralAssetLocationUsage(int32_t usage) { return set(&Settings::locationUsage, usage); }

HRESULT CCatalogProperties::getWriteMetadataToAssets(int32_t* mode) {
  if (!allGiven(mode)) return E_FAIL;
  const std::scoped_lock guard(lock_);
  return answer(mode, settings_.writeMetadata);
}

HRESULT CCatalogProperties::setWriteMetadataToAssets(int32_t mode) { return set(&Settings::writeMetadata, mode); }

HRESULT CCatalogProperties::getCentralAssetLocation(IAssetStoreMgr* stores, IAsset** location) {
  std::optional<std::vector<uint8_t>> reference;
  if (FAILED(get(&Settings::location, &reference)) || !allGiven(stores, location)) return E_FAIL;
  if (!reference) return fail(CatalogObjectError::kCannotCreate, "CAsset");

  const auto stream = newMemoryStream(*reference);
  CInterfacePtr<IAsset> asset;
  if (!stream || FAILED(stores->NewAsset(asset.out())) || FAILED(asset->LoadFromStream(stream))) return E_FAIL;
  return asset.handOut(location);
}

HRESULT CCatalogProperties::setCentralAssetLocation(IAsset* location) {
  if (!location) return SUCCEEDED(setCentralAssetLocationUsage(0)) ? set(&Settings::location, std::nullopt) : E_FAIL;
  const auto stream = newMemoryStream();
  if (!stream || FAILED(location->SaveToStream(stream))) return E_FAIL;
  const auto reference = streams::readAll(stream);
  return reference ? set(&Settings::location, reference) : E_FAIL;
}

HRESULT CCatalogProperties::getIsReadOnly(bool* readOnly) {
  const auto bound = database();
  return bound && allGiven(readOnly) ? bound->isReadOnly(readOnly) : E_FAIL;
}

HRESULT CCatalogProperties::getUserPermissions(IPack** permissions) {
  const auto bound = database();
  return bound && allGiven(permissions) ? bound->getUserPermissions(permissions) : E_FAIL;
}

HRESULT CCatalogProperties::setUserPermissions(IPack* permissions) {
  const auto bound = database();
  return bound && allGiven(permissions) ? bound->setUserPermissions(permissions) : E_FAIL;
}
