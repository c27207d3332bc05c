/*
 * Turns a handling set name into its environment and asks that environment's store manager for
 * modules and file accesses. Callers get the `CAppEnv` from `environmentOf` and must rule out null
 * themselves, since the functions that take one do not check it. Failures come back as an empty
 * pointer or false.
 */
#include "cataloging/assets/environments.h"

#include "cataloging/assets/asset_error.h"
#include "interfaces/assets/asset_access.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/references/xml_asset_ref.h"

namespace cataloging {

CAppEnv* environmentOf(CPictaraSession* session, const CXString& handlingSet) {
  if (!session) return nullptr;
  CAppEnv* env = nullptr;
  const bool found =
      handlingSet.isEmpty() ? session->getDefaultAppEnvByCatalogName({}, &env) : session->getAppEnv(handlingSet, &env);
  return found ? env : nullptr;
}

CInterfacePtr<IPlugInModule> getEnabledModule(CAppEnv* env, const CLSID& id, ModuleRole role) {
  bool active = false;
  const auto roles = env->assetStoreMgr.as<IAssetStoreMgr7>();
  // A manager without `IAssetStoreMgr7` is asked only whether the module is active, so `role` has
  // no say there.
  if (FAILED(roles ? roles->GetModuleRole(id, role, &active) : env->assetStoreMgr->IsModuleActive(id, &active))) {
    return nullptr;
  }
  CInterfacePtr<IPlugInModule> module;
  if (active) return SUCCEEDED(env->assetStoreMgr->GetModule(id, module.out())) ? module : nullptr;

  CXString name;
  {
    // The block ends the silence before the inactive module is reported; a failed lookup just
    // leaves the name empty.
    const ErrorSilencer quiet;
    if (SUCCEEDED(env->assetStoreMgr->GetModule(id, module.out())) && module) module->GetName(0, &name);
  }
  reportError(AssetError::kModuleNotActive, name);
  return nullptr;
}

CInterfacePtr<IAssetAccess> accessFromString(CAppEnv* env, const CXString& text) {
  CInterfacePtr<IAssetAccess> access;
  // Text with even a space before `<?xml` is taken as a path.
  const bool made = isXMLReference(text) ? duXMLAssetRefToAssetAccess(env, text, false, access.out())
                                         : SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(text, access.out()));
  return made ? access : nullptr;
}

bool getStoredName(IAssetAccess* asset, CXString* name) {
  const auto named = queryInterface<IAssetAccess2>(asset);
  // `GetName` steps in both when the newer interface is absent and when its call fails.
  return (named && SUCCEEDED(named->GetCopyName(name))) || SUCCEEDED(asset->GetName(name));
}

}  // namespace cataloging
