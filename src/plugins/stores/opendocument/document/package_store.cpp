/*
 * Asks the store manager for the ZIP store's module and returns its package interface; a null
 * manager or failed lookup gives null.
 */
#include "plugins/stores/opendocument/document/package_store.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/plugins/plug_in_module.h"

CInterfacePtr<IODFAssetStore> odfPackageStore(IAssetStoreMgr* stores) {
  const ErrorSilencer silence;
  CInterfacePtr<IPlugInModule> module;
  if (!stores || FAILED(stores->GetModule(CLSID_ZipArchiveStore, module.out()))) return nullptr;
  return module.as<IODFAssetStore>();
}
