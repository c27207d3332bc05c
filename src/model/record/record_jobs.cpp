// The operations of CRecord that a worker process does for a served catalog, and asset actions.
#include "base/product/product_info.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/assets/asset.h"
#include "cataloging/workers/cataloger_manager.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/collection/catalog_entries.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "model/session/app_env.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/selection_helper.h"
#include "services/permissions/permission_helper.h"

namespace {

/// What a worker process needs to reach a served catalog.
struct ServerIdentity {
  int32_t databaseID = 0;
  CXString server;
  CXString user;
  CXString password;
  CXString clientID;
  OwnedHandle remoteStores;
};

std::optional<ServerIdentity> serverIdentityOf(CPictaraSession* session, ICatalog* catalog) {
  const auto databaseID = serverDatabaseID(catalog);
  CInterfacePtr<IUserInfo> login;
  if (!databaseID) reportError(RecordsError::kNotOnServer);
  if (!databaseID || FAILED(catalog->getUserInfo(login.out()))) return std::nullopt;
  const auto client = login.as<IUserInfo2>();
  ServerIdentity identity;
  identity.databaseID = *databaseID;
  if (!client || FAILED(login->getServerName(&identity.server)) || FAILED(login->getUserName(&identity.user)) ||
      FAILED(login->getPassword(&identity.password)) || FAILED(client->getClientID(&identity.clientID)) ||
      !session->getRemoteAssetStoreList(identity.remoteStores.out())) {
    return std::nullopt;
  }
  return identity;
}

CInterfacePtr<IAssetConvert2> findConverter(IAssetStoreMgr* stores, const CLSID& id) {
  const auto roles = queryInterface<IAssetStoreMgr7>(stores);
  bool active = false;
  CInterfacePtr<IPlugInModule> module;
  if (FAILED(roles ? roles->GetModuleRole(id, ModuleRole::kProcessor, &active) : stores->IsModuleActive(id, &active)) ||
      FAILED(stores->GetModule(id, module.out()))) {
    return nullptr;
  }
  return module.as<IAssetConvert2>();
}

bool destinationOf(CAppEnv* environment, CAsset* folder, CXString* destination) {
  {
    const ErrorSilencer quiet;
    if (folder->getFilePath(destination) && !destination->isEmpty()) return true;
  }
  return duAssetAccessToXMLAssetRef(environment, folder->peekIAssetAccess(), destination, true);
}

}  // namespace

bool CRecord::checkIn(const CXString& user, const CXString& comment, const CXString& handlingSet, bool keepCheckedOut) {
  const std::scoped_lock guard(lock_);
  CXString set;
  if (!checkConsistency() || !checkPermission(permission::kModifyRecords) ||
      !checkPermission(permission::kCheckoutAssets) ||
      !session_->checkAssetHandlingSetForCatalog(handlingSet, catalog_, &set, kCatalogingSetKind)) {
    return false;
  }
  const auto as = serverIdentityOf(session_, catalog_);
  return as && CPictara::g_catalogerManager.checkIn(as->server, as->user, as->password, as->databaseID, recordID_, user,
                                                    comment, set, as->clientID, as->remoteStores.get(),
                                                    updGetProductHasUI(), keepCheckedOut);
}

bool CRecord::update(bool always, const CXString& handlingSet) {
  const std::scoped_lock guard(lock_);
  CXString set;
  bool served = false;
  if (!checkConsistency() || !checkPermission(permission::kModifyRecords) ||
      !session_->checkAssetHandlingSetForCatalog(handlingSet, catalog_, &set, kCatalogingSetKind) ||
      FAILED(catalog_->getIsRemote(&served))) {
    return false;
  }
  if (served) {
    const auto as = serverIdentityOf(session_, catalog_);
    return as &&
           CPictara::g_catalogerManager.update(as->server, as->user, as->password, as->databaseID, recordID_, always,
                                               set, as->clientID, as->remoteStores.get(), updGetProductHasUI());
  }
  CAppEnv* environment = nullptr;
  if (!set.isEmpty() && !session_->getAppEnv(set, &environment)) return false;
  return runOnSelection(environment, nullptr, [&](CSelectionHelper& helper) {
    return helper.UpdateSelectedAssetTags(environment, always, false);
  });
}

bool CRecord::convertOnServer(CAppEnv* environment, const CXString& handlingSet, CAsset* folder,
                              const CXString& options, const CLSID& converter, CAsset** converted) {
  const auto as = serverIdentityOf(session_, catalog_);
  CXString destination;
  CXString reference;
  return as && destinationOf(environment, folder, &destination) &&
         CPictara::g_catalogerManager.convertAsset(as->server, as->user, as->password, as->databaseID, recordID_,
                                                   destination, options, converter, handlingSet, as->clientID,
                                                   as->remoteStores.get(), &reference, updGetProductHasUI()) &&
         newInitialized(converted, this, session_, reference, handlingSet, true);
}

bool CRecord::convertAsset(CAsset* folder, const CXString& options, const CLSID& converter, CAsset** converted) {
  const std::scoped_lock guard(lock_);
  *converted = nullptr;
  if (!folder) return fail(ClassesError::kBadArgument);
  CXString set;
  CAppEnv* environment = nullptr;
  bool served = false;
  if (!checkConsistency() ||
      !session_->getAppEnv(handlingSet_, catalog_.get(), &set, &environment, false, kCatalogingSetKind) ||
      FAILED(catalog_->getIsRemote(&served))) {
    return false;
  }
  if (served) return convertOnServer(environment, set, folder, options, converter, converted);

  const auto module = findConverter(environment->assetStoreMgr, converter);
  CInterfacePtr<IAssetAccess> access;
  const auto run = [&](CSelectionHelper& helper) {
    return helper.ConvertSelectedAssets(module, &options, access.out());
  };
  return module && runOnSelection(environment, folder, run) && newResultAsset(access, true, converted);
}

bool CRecord::doAction(const CXString& action, CAsset* target, CMultiCatalogCollection* collection,
                       IAssetAccessCollection2* results) {
  const std::scoped_lock guard(lock_);
  if (!checkConsistency()) return false;
  if (!CPermissionHelper::isAllowedSet(set_kind::kAssetAction, session_, catalog_.get(), action)) {
    return fail(RecordsError::kSetNotAllowed, action);
  }
  CInterfacePtr<IAssetTagSuperCollection> records;
  if (collection) collection->getAssetTagSuperCollection(records.out());
  CActionManager manager;
  CXString set;
  if (!manager.prepareAction(session_, records, &action, &set)) return false;
  CAppEnv* environment = set.isEmpty() ? getAppEnv() : nullptr;
  if (!environment && (set.isEmpty() || !session_->getAppEnv(set, catalog_.get(), nullptr, &environment))) return false;

  CInterfacePtr<IAsset> asset;
  CInterfacePtr<IAssetAccess> access;
  const uint32_t flags = hasPermission(permission::kTransferAssets) ? resolve_flag::kMayTransfer : 0;
  const bool needsAsset = (manager.queryProcessorMode() & IAssetProcessor::kNeedsAsset) != 0;
  if (needsAsset && (FAILED(tag_->createAsset(environment->assetStoreMgr, asset.out())) ||
                     FAILED(asset->GetAssetAccess(flags, access.out())))) {
    return false;
  }
  CXString path;
  return manager.processAsset(environment, tag_, access, nullptr) && manager.processCollectedAssets() &&
         (!target || target->getFilePath(&path)) && manager.storeResults(results, path.isEmpty() ? nullptr : &path);
}
