// Brings assets into a collection's catalog: in this process for a local catalog, else through a worker.
#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "cataloging/assets/asset.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/workers/cataloger_server.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/references/xml_asset_ref.h"
#include "services/permissions/permission_helper.h"

namespace {

// Catalogs assets into the collection's catalog and finds the records of an asset already there.
// `catalogAssets` checks the session and the permission and resolves the handling set, then
// chooses: a remote catalog gets a job for a worker, a local one is served by a `CCataloger` in
// this process. On the local path a `Listener` carries the caller's callback through
// `catalogAssetsCallback`, and `endCollecting` turns the collected errors into one pending error.
// On the worker path the callback is handed over directly.
struct Listener {
  CatalogingCallback callback;
  void* userData;
};

// Each line break character becomes one space, so a carriage return followed by a line feed leaves
// two spaces.
CXString pendingErrorText() {
  CXString text = describePendingError();
  text.replaceAllSubstrings(u"\n", u" ");
  text.replaceAllSubstrings(u"\r", u" ");
  return text;
}

void catalogAssetsCallback(IAssetTagCollection*, assetProcessingMethod method, IAssetAccess* asset, int32_t recordID,
                           int32_t, int32_t, void* data) {
  // `data` is the `Listener` that `catalogAssets` passes along with this function. Mere counting
  // is not reported, and a null callback is allowed.
  const auto& listener = *static_cast<const Listener*>(data);
  if (method == kAssetCounted || !listener.callback) return;
  const CXString message = method == kAssetFailed ? pendingErrorText() : CXString();
  listener.callback(method, cataloging::getAssetName(asset).value_or(CXString()), recordID, message, listener.userData);
}

/// Without showing what has been collected, of which the callback has heard. A failed run leaves its last error.
void endCollecting(bool succeeded) {
  CInterfacePtr<IOrvidErrorList> errors;
  CInterfacePtr<IOrvidErrorInfo> last;
  int32_t count = 0;
  if (!succeeded && uerGetCollectedErrors(errors.out()) && SUCCEEDED(errors->getCount(&count)) && count > 0) {
    // The last error sits at `count - 1`, so index 2 of 3. It is fetched before collecting ends.
    // If the call fails, `last` stays empty and no error is set below.
    errors->getError(count - 1, nullptr, last.out());
  }
  const ErrorKeeper unseen;
  uerEndCollectingErrors();
  if (last) setPendingErrorInfo(last);
}

// The job must carry all that the worker needs: the logon to the catalog, the assets as text, and
// the list of remote servers. Any step that fails ends the call before the job is handed over.
bool catalogThroughWorker(CAppEnv* env, ICatalog* catalog, IAssetAccessCollection* assets, const CXString& setName,
                          const CXString& templateName, uint32_t flags, const Listener& listener) {
  CatalogerJob job{.handlingSet = setName,
                   .showUI = updGetProductHasUI(),
                   .permissionTemplate = templateName,
                   .flags = static_cast<int32_t>(flags)};
  int32_t catalogID = 0;
  if (!duGetDatabaseID(catalog, &catalogID) || !job.logOnTo(catalog, catalogID)) return false;
  // The server list is available only through this newer interface; an asset store manager without
  // it fails the call.
  const auto stores = env->assetStoreMgr.as<IAssetStoreMgr5>();
  if (!stores) return fail(Error::kNotInitialized);
  CInterfacePtr<IPack> servers;
  if (FAILED(stores->GetRemoteServerList(servers.out())) ||
      !CCatalogerManager::assetAccessCollectionToString(env, assets, &job.path)) {
    return false;
  }
  job.storeSettings = packs::bytes(servers);
  return CPictara::g_catalogerManager.catalogAsset(std::move(job), listener.callback, nullptr, listener.userData);
}

}  // namespace

bool CCatalogCollection::catalogAsset(CAsset* asset, const CXString& setName, const CXString& templateName,
                                      uint32_t flags, CatalogingCallback callback, void* userData,
                                      std::shared_ptr<CCataloger>* series) {
  // A single asset is wrapped in a collection of its own, so that `catalogAssets` does all the
  // checking.
  if (!asset) return fail(Error::kBadArgument);
  const auto access = asset->access();
  CInterfacePtr<IAssetAccessCollection> assets;
  return access && duGetIAssetAccessCollection(access, assets.out()) &&
         catalogAssets(assets, setName, templateName, flags, callback, userData, series);
}

bool CCatalogCollection::catalogAssets(IAssetAccessCollection* assets, const CXString& setName,
                                       const CXString& templateName, uint32_t flags, CatalogingCallback callback,
                                       void* userData, std::shared_ptr<CCataloger>* series) {
  const auto session = openSession();
  ICatalog* const catalog = catalogObject_;
  CXString resolvedName;
  CAppEnv* env = nullptr;
  bool remote = false;
  // The permission is checked before the handling set is looked up, and nothing is cataloged until
  // all of these have succeeded.
  if (!session || !CPermissionHelper::checkPermission(session, catalog, permission::kCreateRecords) ||
      !session->getAppEnv(setName, catalog, &resolvedName, &env, false, kCatalogingSetKind) ||
      FAILED(catalog->getIsRemote(&remote))) {
    return false;
  }
  // The local run receives the address of this local variable, so it must be done with it when
  // `CatalogAssets` returns.
  Listener listener{callback, userData};
  if (remote) return catalogThroughWorker(env, catalog, assets, resolvedName, templateName, flags, listener);

  std::shared_ptr<CCataloger> own;
  // Being a reference, this stores a new cataloger in the caller's `series`: for 50 assets the
  // first call creates it and 49 reuse it. A reused one keeps the environment, catalog and
  // categories of its first call, so one series must stay with one set and one collection. Without
  // a series it goes when this call returns.
  std::shared_ptr<CCataloger>& cataloger = series ? *series : own;
  if (!cataloger) cataloger = std::make_shared<CCataloger>(env, catalog, categories_);
  // Repeated for each run, a reused cataloger included, because `endCollecting` ends the
  // collecting here and still needs the errors.
  cataloger->SuppresEndCollectingErrors();
  const bool succeeded = cataloger->CatalogAssets(records_, assets, templateName, flags, catalogAssetsCallback,
                                                  &listener, CCataloger::kNoCategory, false, nullptr);
  endCollecting(succeeded);
  return succeeded;
}

bool CCatalogCollection::findAsset(CAsset* asset) {
  CAppEnv* const env = defaultEnvironment(false);
  const auto access = asset ? asset->access() : nullptr;
  // Whoever hears of no records may catalog the asset again, or delete it.
  const auto ids = env && access ? CCataloger::recordsOfAsset(env, catalogObject_, categories_, access) : std::nullopt;
  // No value means that the lookup failed, and the collection is left as it was. An empty list
  // means that the asset has no records: the collection is emptied and the call succeeds. If
  // adding fails, the former records are already gone from the collection.
  return ids && removeAllRecords() &&
         (ids->empty() ||
          SUCCEEDED(records_->addRecordsWithoutProgress(ids->data(), static_cast<int32_t>(ids->size()), nullptr)));
}
