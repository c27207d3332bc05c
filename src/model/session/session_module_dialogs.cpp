// The dialogs of plug-ins. Each is shown by modules of its own, which work on a copy of the options.
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/pack_lookup.h"

namespace {

constexpr FourCC kModuleOptionsKey = "SOpt"_fcc;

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

/// A copy of what the pack has, for the dialog to change. Where there is nothing yet, the pack gets an empty record,
/// which is no list.
CInterfacePtr<IPack> copyOptions(IPack* moduleOptions) {
  if (!moduleOptions || (!packs::has(moduleOptions, kModuleOptionsKey) &&
                         !packs::put(moduleOptions, kModuleOptionsKey, newRecordPack()))) {
    return nullptr;
  }
  const auto stored = prefs::child(rpkClonePack(moduleOptions), kModuleOptionsKey);
  return packs::kind(stored) == pack_type::kList ? stored : rpkNewList();
}

bool handOutOptions(IPack* options, IPack** result) {
  return giveRef(packs::record(kModuleOptionsKey, options), result);
}

}  // namespace

bool CPictaraSession::showModuleSetupDlg(IPack* moduleOptions, const CLSID& module, IPack** changedOptions) {
  *changedOptions = nullptr;
  const auto options = copyOptions(moduleOptions);
  return withThrowawaySet(options, module, [&](const CXString&, CAppEnv& env) {
    const auto plugIn = findModule(env, module);
    if (!plugIn) return false;
    bool changed = false;
    if (plugIn->HasSetup() != S_OK || FAILED(plugIn->Setup(&changed)) || !changed) return true;
    return handOutOptions(options, changedOptions);
  });
}

bool CPictaraSession::hasFileFormatSetupDlg(IPack* moduleOptions, const CLSID& module, int32_t format,
                                            bool* hasDialog) {
  return withThrowawaySet(copyOptions(moduleOptions), module, [&](const CXString&, CAppEnv& env) {
    const auto plugIn = findModule(env.filterMgr, module);
    const auto filter = plugIn.as<IFilter>();
    *hasDialog = filter && (filter->HasFormatSetup(format) == S_OK || plugIn->HasSetup() == S_OK);
    return filter != nullptr;
  });
}

bool CPictaraSession::showFileFormatSetupDlg(IPack* moduleOptions, const CLSID& module, int32_t format,
                                             IPack** changedOptions) {
  *changedOptions = nullptr;
  const auto options = copyOptions(moduleOptions);
  return withThrowawaySet(options, module, [&](const CXString&, CAppEnv& env) {
    const auto plugIn = findModule(env.filterMgr, module);
    const auto filter = plugIn.as<IFilter>();
    if (!filter) return false;
    bool changed = false;
    if (filter->HasFormatSetup(format) == S_OK) {
      if (FAILED(filter->FormatSetup(format, &changed))) return true;
    } else if (plugIn->HasSetup() == S_OK && FAILED(plugIn->Setup(&changed))) {
      return false;
    }
    return !changed || handOutOptions(options, changedOptions);
  });
}

bool CPictaraSession::showModuleAboutDlg(const CLSID& module) {
  return withThrowawaySet(rpkNewList(), module, [&](const CXString&, CAppEnv& env) {
    const auto plugIn = findModule(env, module);
    return plugIn && SUCCEEDED(plugIn->ShowAbout());
  });
}
