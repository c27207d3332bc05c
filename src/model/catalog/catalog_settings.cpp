// The settings of a catalog.
#include "base/values/pack_access.h"
#include "cataloging/assets/asset_reference.h"
#include "interfaces/assets/asset.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog.h"
#include "model/catalog/central_asset_location.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

namespace {

constexpr uint32_t kLastWriteMetadataMode = 2;

/// `source` is empty when a check has failed.
template <class Source, class Stored, class Value>
bool read(const CInterfacePtr<Source>& source, HRESULT (Source::*getter)(Stored*), Value* value) {
  // Stored is deduced from the getter, so the interface may use another type than the caller, and
  // the cast bridges the two. The caller's variable is written only after the getter has
  // succeeded.
  Stored stored{};
  if (!source || FAILED((source.get()->*getter)(&stored))) return false;
  *value = static_cast<Value>(std::move(stored));
  return true;
}

// Calls the setter and saves at once, so a change counts as made only when both succeed.
// std::type_identity_t keeps the value out of deduction: the setter alone fixes Stored, and an
// argument such as nullptr converts to it. Null properties give false before anything is called.
template <class Stored>
bool store(ICatalogProperties* properties, HRESULT (ICatalogProperties::*setter)(Stored),
           std::type_identity_t<Stored> value) {
  return properties && SUCCEEDED((properties->*setter)(value)) && SUCCEEDED(properties->save());
}

// Callers run checkConsistency() first, as catalog is dereferenced here. The result of
// getUserInfo() is dropped, since an empty pointer already makes read() answer false.
CInterfacePtr<IUserInfo> userOf(ICatalog* catalog) {
  CInterfacePtr<IUserInfo> user;
  catalog->getUserInfo(user.out());
  return user;
}

}  // namespace

bool CCatalog::getName(CXString* name) { return read(properties(Access::kOpen), &ICatalogProperties::getName, name); }

bool CCatalog::setName(const CXString& name) {
  const auto settings = properties(Access::kModify);
  // The name is judged only once access was granted. Without settings, store() answers false, and
  // kEmptyCatalogName does not hide the reason for the refusal.
  if (settings && name.isEmpty()) return fail(ClassesError::kEmptyCatalogName);
  return store(settings, &ICatalogProperties::setName, name);
}

bool CCatalog::getFullName(CXString* name) {
  return read(properties(Access::kOpen), &ICatalogProperties::getFullName, name);
}

bool CCatalog::getCatalogServer(CXString* server) {
  return checkConsistency() && read(userOf(catalog_), &IUserInfo::getServerName, server);
}

bool CCatalog::getUserName(CXString* name) {
  return checkConsistency() && read(userOf(catalog_), &IUserInfo::getUserName, name);
}

bool CCatalog::getIsRemoteCatalog(bool* remote) {
  return checkConsistency() && SUCCEEDED(catalog_->getIsRemote(remote));
}

bool CCatalog::getIsReadOnly(bool* readOnly) { return read(database(Access::kOpen), &IDatabase::isReadOnly, readOnly); }

bool CCatalog::getRecordsDeleted(int32_t* count) {
  return checkConsistency(Access::kView) && SUCCEEDED(catalog_->getRecordsDeleted(count));
}

bool CCatalog::getAllowSharing(bool* allowed) {
  return checkConsistency(Access::kView) && SUCCEEDED(catalog_->getAllowSharing(allowed));
}

bool CCatalog::setAllowSharing(bool allow) {
  return checkConsistency(Access::kModify) && SUCCEEDED(allow ? catalog_->allowSharing() : catalog_->disallowSharing());
}

bool CCatalog::getPublishToWWW(bool* published) {
  return checkConsistency() && SUCCEEDED(catalog_->getPublishToWWW(published));
}

bool CCatalog::setPublishToWWW(bool publish) {
  return checkConsistency(Access::kModify) && SUCCEEDED(catalog_->setPublishToWWW(publish));
}

// A stored value above kForAllAssets, such as 4, makes this fail with kBadArgument although the
// read succeeded. *usage has been written by then, so callers must look at the result before using
// it.
bool CCatalog::getCentralAssetLocationUsage(uint32_t* usage) {
  return read(properties(Access::kOpen), &ICatalogProperties::getCentralAssetLocationUsage, usage) &&
         (*usage <= CentralAssetLocation::kForAllAssets || reportError(Error::kBadArgument));
}

bool CCatalog::setCentralAssetLocationUsage(uint32_t usage) {
  const auto settings = properties(Access::kModifyCentralLocation);
  if (settings && usage > CentralAssetLocation::kForAllAssets) return fail(Error::kBadArgument);
  // Whenever there are settings, the check above has left 0 to 3, so the cast to a signed type
  // cannot change the value.
  return store(settings, &ICatalogProperties::setCentralAssetLocationUsage, static_cast<int32_t>(usage));
}

bool CCatalog::getNativeThumbnailSize(uint32_t* size) {
  return read(properties(Access::kOpen), &ICatalogProperties::getNativeThumbnailSize, size);
}

bool CCatalog::setNativeThumbnailSize(uint32_t size) {
  const auto settings = properties(Access::kModify);
  if (!settings || size < kSmallestThumbnailSize || size > kLargestThumbnailSize) {
    return fail(ClassesError::kBadThumbnailSize);
  }
  return store(settings, &ICatalogProperties::setNativeThumbnailSize, static_cast<int32_t>(size));
}

bool CCatalog::getKeepCategoryNamesUnique(bool* unique) {
  return read(properties(Access::kOpen), &ICatalogProperties::getKeepCategoryNamesUnique, unique);
}

bool CCatalog::setKeepCategoryNamesUnique(bool unique) {
  return store(properties(Access::kModify), &ICatalogProperties::setKeepCategoryNamesUnique, unique);
}

bool CCatalog::getKeepDeleted(bool* keep) {
  return read(properties(Access::kView), &ICatalogProperties::getKeepDeleted, keep);
}

bool CCatalog::setKeepDeleted(bool keep) {
  return store(properties(Access::kModify), &ICatalogProperties::setKeepDeleted, keep);
}

bool CCatalog::getRestrictedPermissions(bool* restricted) {
  return checkConsistency(Access::kView) && SUCCEEDED(catalog_->getRestrictedPermissions(restricted));
}

bool CCatalog::setRestrictedPermissions(bool restricted) {
  return checkConsistency(Access::kModify) && SUCCEEDED(catalog_->setRestrictedPermissions(restricted));
}

bool CCatalog::getWriteMetadataToAssets(uint32_t* mode) {
  return read(properties(Access::kOpen), &ICatalogProperties::getWriteMetadataToAssets, mode);
}

bool CCatalog::setWriteMetadataToAssets(uint32_t mode) {
  const auto settings = properties(Access::kModify);
  // The mode is checked before it is cast, so a large unsigned value cannot slip through as a
  // negative one.
  if (mode > kLastWriteMetadataMode) return fail(ClassesError::kDoesNotApply);
  return store(settings, &ICatalogProperties::setWriteMetadataToAssets, static_cast<int32_t>(mode));
}

bool CCatalog::getIsLocked(bool* locked) { return checkConsistency() && SUCCEEDED(catalog_->getIsLocked(locked)); }

// Refuses a read-only catalog before the password is tried, so the caller learns kReadOnlyCatalog
// rather than kNotUnlocked. Failing to reach the database or to read its state counts as not
// unlocked.
bool CCatalog::unlock(const CXString& password) {
  bool readOnly = false;
  if (!read(database(Access::kModify), &IDatabase::isReadOnly, &readOnly)) return fail(ClassesError::kNotUnlocked);
  if (readOnly) return fail(ClassesError::kReadOnlyCatalog);
  return SUCCEEDED(catalog_->unlock(password)) || reportError(ClassesError::kNotUnlocked);
}

// Answers false both for a locked catalog and for a failed query, but reports kCatalogLocked only
// for the first. It uses catalog_ directly, so callers obtain the database first, as the password
// methods do.
bool CCatalog::checkUnlocked() const {
  bool locked = false;
  return SUCCEEDED(catalog_->getIsLocked(&locked)) && (!locked || reportError(ClassesError::kCatalogLocked));
}

bool CCatalog::getWriteAccessPassword(CXString* password) {
  const auto source = database(Access::kView);
  return source && checkUnlocked() && SUCCEEDED(source->getWriteAccessPassword(password));
}

/// An empty one lets everybody write again.
bool CCatalog::setWriteAccessPassword(const CXString& password) {
  // The lock is checked for removal too, so whoever has reopened a protected catalog must pass
  // unlock() before the password can be changed or dropped.
  const auto target = database(Access::kModify);
  return target && checkUnlocked() &&
         SUCCEEDED(password.isEmpty() ? target->removeWriteAccessPassword() : target->setWriteAccessPassword(password));
}

bool CCatalog::getProperties(IPack** properties) {
  const auto stored = catalog_.as<ICatalog3>();
  return checkConsistency() && stored && SUCCEEDED(stored->getProperties(properties));
}

// Replaces the whole pack and compares the central location in the old and the new one to see what
// else must happen. The old pack has to be fetched before it is overwritten, as the old location
// must still be told that the catalog leaves.
bool CCatalog::setProperties(IPack* properties) {
  const auto session = session_.get();
  const auto stored = catalog_.as<ICatalog3>();
  CInterfacePtr<IPack> previous;
  if (!checkConsistency(Access::kModify) || !stored || FAILED(stored->getProperties(previous.out()))) return false;

  const CentralAssetLocation before(previous);
  const CentralAssetLocation after(properties);
  // Usage and reference are both compared, so going from usage 1 to 3 at the same place counts as
  // a move too and leads to a new registration.
  const bool moves = before != after;
  // The extra permission is asked for before anything is stored, so a refusal leaves the other
  // settings in the pack unstored as well.
  if (moves && !checkPermission(permission::kModifyCentralAssetLocation)) return false;
  if (FAILED(stored->setProperties(properties))) return false;
  if (moves) {
    // The properties are stored by now, so a location that cannot be reached must not fail the
    // call: both results are dropped and errors silenced. The old place is left before the new one
    // is entered. If only the usage differs, both are the same place, and the other order would
    // end with the catalog unregistered.
    const ErrorSilencer silence;
    before.updateCentralAssetLocationMode(session, catalog_, CentralAssetLocation::Change::kUnregister);
    after.updateCentralAssetLocationMode(session, catalog_, CentralAssetLocation::Change::kRegister);
  }
  return true;
}

bool CCatalog::getCentralAssetLocation(CAssetReference** location) {
  const auto session = session_.get();
  const auto settings = properties(Access::kOpen);
  CAppEnv* env = nullptr;
  CInterfacePtr<IAsset> asset;
  // The store manager of the catalog's environment turns the stored location into an asset, so env
  // is needed before getCentralAssetLocation() can be called.
  if (!settings || !session || !session->getDefaultAppEnvByICatalog(catalog_, &env) ||
      FAILED(settings->getCentralAssetLocation(env->assetStoreMgr, asset.out()))) {
    return false;
  }
  auto created = makeObject<CAssetReference>();
  return created->initialize(session, session, asset, nullptr) && giveRef(std::move(created), location);
}

bool CCatalog::setCentralAssetLocation(CAssetReference* location) {
  if (!store(properties(Access::kModifyCentralLocation), &ICatalogProperties::setCentralAssetLocation,
             location ? location->peekIAsset() : nullptr)) {
    return false;
  }
  // Runs only after the location has been stored. Clearing the location needs no source fields,
  // and a failure to add them does not change the result.
  if (location) CentralAssetLocation::prepareCatalog(session_.get(), catalog_);
  return true;
}
