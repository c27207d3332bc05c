// The environments of a session, and the choice of an asset handling set for a catalog.
#include "base/com/registry.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/option_keys.h"
#include "model/session/app_env.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"
#include "services/options/options_wrapper.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"
#include "services/preferences/setting_list.h"

namespace {

CInterfacePtr<IOptions> managerOptions(const CAppEnv& env, const CLSID& manager) {
  CInterfacePtr<IOptions> options;
  COptionsWrapper::createOptionsWrapper(env.options, manager.toString(), OptionsModuleType::kPlugIn, options.out());
  return options;
}

bool startStores(const CAppEnv& env, IUserInfo* user) {
  const auto options = managerOptions(env, CLSID_AssetStoreMgr);
  const auto stores = env.assetStoreMgr.as<IAssetStoreMgr5>();
  return options && stores &&
         SUCCEEDED(stores->Initialize3(env.filterMgr, options, CPictara::g_pIConnectionManager, user));
}

bool startFilters(const CAppEnv& env) {
  const auto options = managerOptions(env, CLSID_FilterMgr);
  const auto filters = env.filterMgr.as<IFilterMgr2>();
  return options && filters && SUCCEEDED(filters->Initialize2(env.assetStoreMgr, options));
}

void preferServerOf(IUserInfo* user, const CAppEnv& env) {
  const auto stores = env.assetStoreMgr.as<IAssetStoreMgr4>();
  CXString address;
  if (user && stores && SUCCEEDED(user->getServerName(&address)) && !address.isEmpty()) {
    stores->AddRemoteServer(address, address);
  }
}

/// The managers hold each other, and are held by their modules, until then.
void shutDownManagers(CAppEnv& env) {
  if (env.filterMgr) env.filterMgr->Shutdown();
  if (env.assetStoreMgr) env.assetStoreMgr->Shutdown();
  env.filterMgr.release();
  env.assetStoreMgr.release();
}

/// Empty for no catalog.
bool getCatalogName(ICatalog* catalog, CXString* name) { return !catalog || SUCCEEDED(catalog->getCatalogName(name)); }

bool isPermitted(CPictaraSession* session, ICatalog* catalog, const CXString& setName) {
  return CPermissionHelper::isAllowedSet(set_kind::kAssetHandling, session, catalog, setName);
}

}  // namespace

bool CPictaraSession::getAppEnv(const CXString& setName, CAppEnv** env, bool optionsOnly) {
  std::unique_lock guard(lock_);
  if (!open_) return false;
  applyPreferenceUpdates_locked();
  const bool known = environments_.contains(setName);
  if (known && (optionsOnly || environments_[setName]->filterMgr)) {
    *env = environments_[setName].get();
    return true;
  }
  CAppEnv made;
  if (known) made.options = environments_[setName]->options;
  const uint32_t changeCount = changeCount_;

  // A manager reads options under its own lock, so the session's lock must not come before that.
  guard.unlock();
  const ScopeGuard discard([&] { shutDownManagers(made); });
  if (!completeAppEnv(setName, optionsOnly, &made)) return false;

  const std::scoped_lock publishing(lock_);
  if (!open_) return false;
  if (!environments_.contains(setName))
    environments_.put(setName, std::make_unique<CAppEnv>(CAppEnv{made.options, {}, {}}));
  *env = environments_[setName].get();
  if (optionsOnly || (*env)->filterMgr) return true;
  (*env)->assetStoreMgr = std::move(made.assetStoreMgr);
  (*env)->filterMgr = std::move(made.filterMgr);
  if (changeCount != changeCount_) reloadModules(**env);
  return true;
}

bool CPictaraSession::completeAppEnv(const CXString& setName, bool optionsOnly, CAppEnv* env) {
  CRefPtr<CPreferences> preferences;
  if (!env->options &&
      !(getPreferences(preferences.out(), true) &&
        COptionsWrapper::createOptionsWrapper(preferences, kApplicationModuleID, OptionsModuleType::kApplication,
                                              setName, env->options.out()))) {
    return false;
  }
  if (optionsOnly) return true;

  env->assetStoreMgr = createInstance<IAssetStoreMgr>(CLSID_AssetStoreMgr);
  env->filterMgr = createInstance<IFilterMgr>(CLSID_FilterMgr);
  const auto user = userInfo_.get();
  if (!env->filterMgr || !startStores(*env, user) || !startFilters(*env)) return false;
  preferServerOf(user, *env);
  return true;
}

bool CPictaraSession::withHandlingSet(IPack* set, const std::function<bool(CAppEnv& env)>& work) {
  CRefPtr<CPreferences> preferences;
  CAppEnv env;
  if (!getPreferences(preferences.out(), true) ||
      !COptionsWrapper::createOptionsWrapperForSet(preferences, set, env.options.out())) {
    return false;
  }
  const ScopeGuard end([&] { shutDownManagers(env); });
  return completeAppEnv({}, false, &env) && work(env);
}

/// The modules change `moduleOptions` itself. The session's lock is free while they show a dialog, so that others can
/// go on reading the user's options.
bool CPictaraSession::withThrowawaySet(IPack* moduleOptions, const CLSID& module,
                                       const std::function<bool(const CXString& setName, CAppEnv& env)>& work) {
  const CXString setName = GUID::generate().toString();
  CRefPtr<CPreferences> preferences;
  CRefPtr<CModuleOptionsList> options;
  CAppEnv env;
  if (!moduleOptions || !getPreferences(preferences.out(), true) ||
      !CModuleOptionsList::createModuleOptionsList(this, true, moduleOptions, options.out()) ||
      !COptionsWrapper::createSetupOptionsWrapper(preferences, module.toString(), options, setName,
                                                  env.options.out())) {
    return false;
  }
  const ScopeGuard end([&] { shutDownManagers(env); });
  return completeAppEnv(setName, false, &env) && work(setName, env);
}

void CPictaraSession::reloadModules(const CAppEnv& env) {
  if (const auto stores = env.assetStoreMgr.as<IModulesReload>()) stores->ReloadModules();
  if (const auto filters = env.filterMgr.as<IModulesReload>()) filters->ReloadModules();
}

void CPictaraSession::clearAllAppEnvs() {
  decltype(environments_) environments;
  {
    const std::scoped_lock guard(lock_);
    std::swap(environments, environments_);
  }
  for (const auto& [name, env] : environments) shutDownManagers(*env);
}

bool CPictaraSession::findDefaultSet(const CXString* catalogName, int32_t defaultKind, CXString* setName) {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CApplicationPreferences> application;
  if (!getPreferences(preferences.out()) || !preferences->getApplicationPreferences(application.out())) return false;
  const auto kind = static_cast<DefaultSetKind>(defaultKind);
  *setName = catalogName && application->getAssetHandlingSetState()
                 ? application->getDefaultAssetHandlingSetNameAdvanced(kind, *catalogName)
                 : application->getDefaultAssetHandlingSetNameSimple(kind);
  return true;
}

bool CPictaraSession::getAppEnv(const CXString& setName, const CXString& catalogName, CXString* resolvedName,
                                CAppEnv** env, bool optionsOnly, int32_t defaultKind) {
  CXString name = setName;
  if (!open_) return false;
  if (name.isEmpty() && !findDefaultSet(catalogName.isEmpty() ? nullptr : &catalogName, defaultKind, &name)) {
    return false;
  }
  if (resolvedName) *resolvedName = name;
  return !env || getAppEnv(name, env, optionsOnly);
}

bool CPictaraSession::getAppEnv(const CXString& setName, ICatalog* catalog, CXString* resolvedName, CAppEnv** env,
                                bool optionsOnly, int32_t defaultKind) {
  CXString catalogName;
  CXString name;
  if (!getCatalogName(catalog, &catalogName) ||
      !getAppEnv(setName, catalogName, &name, nullptr, optionsOnly, defaultKind)) {
    return false;
  }
  if (catalog && !isPermitted(this, catalog, name)) return fail(ClassesError::kSetNotPermitted, name);
  if (resolvedName) *resolvedName = name;
  return !env || getAppEnv(name, env, optionsOnly);
}

bool CPictaraSession::getDefaultAppEnvByCatalogName(const CXString& catalogName, CAppEnv** env, bool optionsOnly,
                                                    int32_t defaultKind) {
  return getAppEnv({}, catalogName, nullptr, env, optionsOnly, defaultKind);
}

bool CPictaraSession::getDefaultAppEnvByICatalog(ICatalog* catalog, CAppEnv** env, bool optionsOnly,
                                                 int32_t defaultKind) {
  return getAppEnv({}, catalog, nullptr, env, optionsOnly, defaultKind);
}

bool CPictaraSession::getDefaultAssetHandlingSetForCatalogName(const CXString& catalogName, CXString* setName,
                                                               int32_t defaultKind) {
  return findDefaultSet(&catalogName, defaultKind, setName);
}

bool CPictaraSession::getDefaultAssetHandlingSetForCatalog(ICatalog* catalog, CXString* setName, int32_t defaultKind) {
  CXString catalogName;
  if (!getCatalogName(catalog, &catalogName) || !findDefaultSet(&catalogName, defaultKind, setName)) return false;
  if (isPermitted(this, catalog, *setName)) return true;
  CListOf<CXString> permitted;
  if (!CPermissionHelper::getAllowedSets(set_kind::kAssetHandling, this, catalog, &permitted)) return false;
  return permitted.getAt(0, setName) || reportError(ClassesError::kNoPermittedSet, *setName);
}

bool CPictaraSession::checkAssetHandlingSetForCatalog(const CXString& setName, ICatalog* catalog,
                                                      CXString* resolvedName, int32_t defaultKind) {
  CXString name = setName;
  if (!open_ || (name.isEmpty() && !getDefaultAssetHandlingSetForCatalog(catalog, &name, defaultKind))) return false;
  if (!isPermitted(this, catalog, name)) return fail(ClassesError::kNoPermittedSet, name);
  if (resolvedName) *resolvedName = name;
  return true;
}

bool CPictaraSession::getRemoteAssetStoreList(Handle* list) {
  *list = nullptr;
  CAppEnv* env = nullptr;
  if (!getDefaultAppEnvByCatalogName({}, &env)) return false;
  const auto stores = env->assetStoreMgr.as<IAssetStoreMgr5>();
  CInterfacePtr<IPack> servers;
  return !stores || (SUCCEEDED(stores->GetRemoteServerList(servers.out())) &&
                     OwnedHandle::copyOf(packs::bytes(servers)).handOut(list));
}
