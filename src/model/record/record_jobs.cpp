// The operations of CRecord that a worker process does for a served catalog, and asset actions.
#include "base/file/awaited_files.h"
#include "base/product/product_info.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/assets/asset.h"
#include "cataloging/workers/cataloger_job.h"
#include "cataloging/workers/cataloger_manager.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/catalog/asset_tag.h"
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
#include "operations/selection/own_asset.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/xmp_files.h"
#include "services/permissions/permission_helper.h"

namespace {

/// For a worker process. Nothing unless a server has the catalog.
std::optional<CatalogerJob> newJob(CPictaraSession* session, ICatalog* catalog, int32_t recordID,
                                   const CXString& handlingSet) {
  const auto catalogID = serverDatabaseID(catalog);
  if (!catalogID) reportError(RecordsError::kNotOnServer);
  CatalogerJob job{.handlingSet = handlingSet, .showUI = updGetProductHasUI(), .recordID = recordID};
  OwnedHandle stores;
  if (!catalogID || !job.logOnTo(catalog, *catalogID) || !session->getRemoteAssetStoreList(stores.out())) {
    return std::nullopt;
  }
  job.storeSettings.assign(stores.bytes().begin(), stores.bytes().end());
  return job;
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
  const auto access = folder->access();
  return access && duAssetAccessToXMLAssetRef(environment, access, destination, true);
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
  auto job = newJob(session_, catalog_, recordID_, set);
  if (!job) return false;
  job->checkInUser = user;
  job->comment = comment;
  job->keepCheckedOut = keepCheckedOut;
  return CPictara::g_catalogerManager.checkIn(*std::move(job));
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
    auto job = newJob(session_, catalog_, recordID_, set);
    if (job) job->force = always;
    return job && CPictara::g_catalogerManager.update(*std::move(job));
  }
  CAppEnv* environment = nullptr;
  if (!set.isEmpty() && !session_->getAppEnv(set, &environment)) return false;
  return runOnSelection(environment, nullptr, [&](CSelectionHelper& helper) {
    return helper.UpdateSelectedAssetTags(environment, always, false);
  });
}

bool CRecord::convertOnServer(CAppEnv* environment, const CXString& handlingSet, CAsset* folder,
                              const CXString& options, const CLSID& converter, CAsset** converted) {
  auto job = newJob(session_, catalog_, recordID_, handlingSet);
  if (!job || !destinationOf(environment, folder, &job->path)) return false;
  job->parameters = options;
  job->converter = converter;
  CXString reference;
  return CPictara::g_catalogerManager.convertAsset(*std::move(job), &reference) &&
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
  // Without windows, an action can still catalog into the record's own catalog.
  CRefPtr<CMultiCatalogCollection> own;
  if (!collection && !isServed(catalog_)) {
    if (!session_->newMultiCatalogCollection(own.out()) || !own->addCatalog(catalog_, nullptr)) return false;
    collection = own.get();
  }
  CInterfacePtr<IAssetTagSuperCollection> records;
  if (collection) collection->getAssetTagSuperCollection(records.out());
  CActionManager manager;
  CXString set;
  if (!manager.prepareAction(session_, records, &action, &set)) return false;
  CAppEnv* environment = set.isEmpty() ? getAppEnv() : nullptr;
  if (!environment && (set.isEmpty() || !session_->getAppEnv(set, catalog_.get(), nullptr, &environment))) return false;

  // A record whose file has gone waits for it, and must not show a result in its place.
  const CatalogPlace place{environment, catalog_, categories_, records};
  const AwaitedFiles awaited([&](const std::string& path) {
    const ErrorSilencer quiet;
    CInterfacePtr<IAssetAccess> file;
    return SUCCEEDED(environment->assetStoreMgr->CreateFileAssetAccess(path, file.out())) && place.awaits(file);
  });
  CInterfacePtr<IAssetAccess> access;
  const bool needsAsset = (manager.queryProcessorMode() & IAssetProcessor::kNeedsAsset) != 0;
  if (needsAsset) {
    const SelectedRecord record{.session = session_,
                                .env = environment,
                                .catalog = catalog_,
                                .categories = categories_,
                                .tag = tag_,
                                .values = queryInterface<IAssetInformation>(tag_.get())};
    access = openOwnAsset(record, run_flag::kTransfer, /*mayAsk=*/false);
  }
  if (needsAsset && !access) return false;
  CXString path;
  return manager.processAsset(environment, tag_, access, nullptr) && manager.processCollectedAssets() &&
         (!target || target->getFilePath(&path)) && manager.storeResults(results, path.isEmpty() ? nullptr : &path);
}
