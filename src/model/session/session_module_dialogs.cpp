// The dialogs of plug-ins, shown for a throwaway asset handling set.
#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"
#include "services/utilities/option_path.h"

namespace {

constexpr FourCC kModuleTypeKey = "MTyp"_fcc;
constexpr FourCC kModuleOptionsKey = "SOpt"_fcc;

CXString selectorStep(FourCC key, const CXString& value) {
  return CXString(u"/[") + optionsPathStep(key).substring(1) + u"]:[" + escapeOptionsPathPart(value) + u']';
}

CXString moduleOptionsPath(const CXString& setName, const CLSID& module) {
  return optionsPathStep(option_key::kSharedSets) + optionsPathStep(set_kind::kAssetHandling) +
         selectorStep(option_key::kSetName, setName) + optionsPathStep(set_kind::kModulePreferences) +
         selectorStep(option_key::kModuleID, module.toString()) + optionsPathStep(option_key::kGeneralGroup) +
         optionsPathStep(kModuleOptionsKey);
}

CInterfacePtr<IPack> listOf(IPack* item) {
  const auto list = newListPack();
  return item && list && SUCCEEDED(list->listAppendPack(item)) ? list : nullptr;
}

/// Options that hold nothing but one shared set, and in it nothing but the module.
CInterfacePtr<IPack> newSetupPack(const CXString& setName, const CLSID& module, IPack* moduleOptions) {
  if (!moduleOptions) return nullptr;
  if (!packs::has(moduleOptions, kModuleOptionsKey) && !packs::put(moduleOptions, kModuleOptionsKey, newRecordPack())) {
    return nullptr;
  }
  const auto modules = listOf(packs::record(option_key::kModuleID, CXString(module.toString()), kModuleTypeKey,
                                            OptionsModuleType::kPlugIn, option_key::kGeneralGroup, moduleOptions));
  const auto sets =
      modules ? listOf(packs::record(option_key::kSetName, setName, set_kind::kModulePreferences, modules)) : nullptr;
  const auto shared = sets ? packs::record(set_kind::kAssetHandling, sets) : nullptr;
  return shared ? rpkClonePack(packs::record(option_key::kSharedSets, shared)) : nullptr;
}

template <class Manager>
CInterfacePtr<IPlugInModule> findModule(const Manager& manager, const CLSID& id) {
  const ErrorSilencer silence;
  CInterfacePtr<IPlugInModule> module;
  manager->GetModule(id, module.out());
  return module;
}

CInterfacePtr<IPlugInModule> findModule(const CAppEnv& env, const CLSID& id) {
  const auto filter = findModule(env.filterMgr, id);
  return filter ? filter : findModule(env.assetStoreMgr, id);
}

bool collectOptions(CPictaraSession& session, const CXString& setName, const CLSID& module, IPack** result) {
  CInterfacePtr<IPack> options;
  return session.getOptionsPack(moduleOptionsPath(setName, module), options.out()) &&
         giveRef(packs::record(kModuleOptionsKey, options), result);
}

}  // namespace

bool CPictaraSession::withThrowawaySet(IPack* moduleOptions, const CLSID& module,
                                       const std::function<bool(const CXString& setName, CAppEnv& env)>& work) {
  const std::scoped_lock guard(lock_);
  const CXString setName = GUID::generate().toString();
  if (!open_ || !setTempOptionsPack(newSetupPack(setName, module, moduleOptions))) return false;
  const ScopeGuard restore([this] { resetOptionsPack(); });
  CAppEnv* env = nullptr;
  return getAppEnv(setName, &env) && work(setName, *env);
}

bool CPictaraSession::showModuleSetupDlg(IPack* moduleOptions, const CLSID& module, IPack** changedOptions) {
  *changedOptions = nullptr;
  return withThrowawaySet(moduleOptions, module, [&](const CXString& setName, CAppEnv& env) {
    const auto plugIn = findModule(env, module);
    if (!plugIn) return false;
    bool changed = false;
    if (plugIn->HasSetup() != S_OK || FAILED(plugIn->Setup(&changed)) || !changed) return true;
    return collectOptions(*this, setName, module, changedOptions);
  });
}

bool CPictaraSession::hasFileFormatSetupDlg(IPack* moduleOptions, const CLSID& module, int32_t format,
                                            bool* hasDialog) {
  return withThrowawaySet(moduleOptions, module, [&](const CXString&, CAppEnv& env) {
    const auto plugIn = findModule(env.filterMgr, module);
    const auto filter = plugIn.as<IFilter>();
    *hasDialog = filter && (filter->HasFormatSetup(format) == S_OK || plugIn->HasSetup() == S_OK);
    return filter != nullptr;
  });
}

bool CPictaraSession::showFileFormatSetupDlg(IPack* moduleOptions, const CLSID& module, int32_t format,
                                             IPack** changedOptions) {
  *changedOptions = nullptr;
  return withThrowawaySet(moduleOptions, module, [&](const CXString& setName, CAppEnv& env) {
    const auto plugIn = findModule(env.filterMgr, module);
    const auto filter = plugIn.as<IFilter>();
    if (!filter) return false;
    bool changed = false;
    if (filter->HasFormatSetup(format) == S_OK) {
      if (FAILED(filter->FormatSetup(format, &changed))) return true;
    } else if (plugIn->HasSetup() == S_OK && FAILED(plugIn->Setup(&changed))) {
      return false;
    }
    return !changed || collectOptions(*this, setName, module, changedOptions);
  });
}

bool CPictaraSession::showModuleAboutDlg(const CLSID& module) {
  const std::scoped_lock guard(lock_);
  CAppEnv* env = nullptr;
  if (!getAppEnv(GUID::generate().toString(), &env)) return false;
  const auto plugIn = findModule(*env, module);
  return plugIn && SUCCEEDED(plugIn->ShowAbout());
}
