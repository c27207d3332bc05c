/*
 * Lists the modules known to the manager behind stores() and wraps one of them as a CAssetStorage.
 * That object keeps the class ID, not the module: its active state is asked of the manager by ID,
 * while name, setup and about box go through module(), which fetches the module anew for each
 * call. Without a manager, the calls that need one fail.
 */
#include "cataloging/assets/asset_storages.h"

#include "cataloging/assets/asset_error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "model/record/new_object.h"
#include "model/session/pictara_session.h"

bool CAssetStorage::initialize(CPictaraSession* session, const CLSID& id, CAppEnv* env) {
  bind(session, env);
  id_ = id;
  return true;
}

// Null stands for both a missing manager and an ID the manager can't resolve, so callers test the
// result before using it.
CInterfacePtr<IPlugInModule> CAssetStorage::module() const {
  CInterfacePtr<IPlugInModule> found;
  return stores() && SUCCEEDED(stores()->GetModule(id_, found.out())) ? found : nullptr;
}

bool CAssetStorage::getAssetStorageUID(CLSID* id) const {
  *id = id_;
  return true;
}

bool CAssetStorage::getActive(bool* active) const {
  return stores() && SUCCEEDED(stores()->IsModuleActive(id_, active));
}

bool CAssetStorage::setActive(bool active) { return stores() && SUCCEEDED(stores()->SetStoreActive(id_, active)); }

bool CAssetStorage::getName(uint8_t language, CXString* name) const {
  const auto store = module();
  return store && SUCCEEDED(store->GetName(language, name));
}

bool CAssetStorage::hasSetup() const {
  const auto store = module();
  // S_FALSE is a success code too, so SUCCEEDED would take a "no" for a "yes".
  return store && store->HasSetup() == S_OK;
}

bool CAssetStorage::showSetupDialog(bool* changed) {
  const auto store = module();
  return store && store->HasSetup() == S_OK && SUCCEEDED(store->Setup(changed));
}

bool CAssetStorage::showAboutDialog() {
  const auto store = module();
  return store && SUCCEEDED(store->ShowAbout());
}

bool CAssetStorages::countAssetStorage(int32_t* count) const {
  return stores() && SUCCEEDED(stores()->GetModuleCount(count));
}

bool CAssetStorages::getAssetStorage(int32_t index, CAssetStorage** storage) const {
  int32_t count = 0;
  if (!countAssetStorage(&count)) return false;
  // With three modules, 0 to 2 are valid; -1 and 3 give kBadIndex.
  if (index < 0 || index >= count) return fail(AssetError::kBadIndex);
  CLSID id{};
  return SUCCEEDED(stores()->GetModuleClassID(index, &id)) && newInitialized(storage, session_, id, env_);
}

bool CAssetStorages::getAssetStorage(const CLSID& id, CAssetStorage** storage) const {
  int32_t count = 0;
  if (!countAssetStorage(&count)) return false;
  // The search makes sure that a storage is created only for an ID the manager lists. An ID that
  // can't be read ends it at once, without kModuleNotFound.
  for (int32_t index = 0; index < count; ++index) {
    CLSID candidate{};
    if (FAILED(stores()->GetModuleClassID(index, &candidate))) return false;
    if (candidate == id) return newInitialized(storage, session_, id, env_);
  }
  return fail(AssetError::kModuleNotFound, id.toString());
}
