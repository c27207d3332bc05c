#include "base/product/product_info.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/workers/cataloger_job.h"
#include "cataloging/workers/cataloger_manager.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/record/new_object.h"
#include "model/session/app_env.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/references/xml_asset_ref.h"

namespace {

/// How a worker process finds the asset: by its path, or else by an XML reference.
bool describe(CAppEnv* env, IAssetAccess* asset, CXString* text) {
  if (!asset) return false;
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  return file ? SUCCEEDED(file->GetPath(text)) : duAssetAccessToXMLAssetRef(env, asset, text, true);
}

int32_t versionInUse(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto versions = queryInterface<IAssetAccessVersions>(asset);
  int32_t version = 0;
  return versions && SUCCEEDED(versions->GetSelectedVersion(&version)) ? version : 0;
}

}  // namespace

bool CAsset::convert(const CAsset* destination, const CXString& parameters, const CLSID& converter,
                     CAsset** converted) {
  *converted = nullptr;
  const auto asset = access();
  const auto session = session_.get();
  CAppEnv* env = asset ? environment() : nullptr;
  CatalogerJob job{
      .handlingSet = handlingSet_, .showUI = updGetProductHasUI(), .parameters = parameters, .converter = converter};
  OwnedHandle stores;
  if (!env || !describe(env, asset, &job.path) || !describe(env, destination->access(), &job.destination) ||
      !session->getRemoteAssetStoreList(stores.out())) {
    return false;
  }
  job.assetVersion = versionInUse(asset);
  job.storeSettings.assign(stores.bytes().begin(), stores.bytes().end());
  CXString result;
  return CPictara::g_catalogerManager.convertAsset(std::move(job), &result) &&
         newInitialized(converted, this, session, result, handlingSet_, true);
}

bool CAsset::redirect(const CXString& conversion, const CLSID& converter, CAsset** redirected) {
  const auto asset = access();
  CAppEnv* env = asset ? environment() : nullptr;
  if (!env) return false;
  CInterfacePtr<IPlugInModule> module;
  env->assetStoreMgr->GetModule(converter, module.out());
  const auto redirector = module.as<IAssetConvert>();
  if (!redirector || module.as<IAssetConvert2>()) return fail(AssetError::kNoConverter);
  CInterfacePtr<IAssetAccess> result;
  return SUCCEEDED(redirector->Convert(asset, 0, conversion, result.out())) && wrap(result, mayDelete_, redirected);
}
