/*
 * Leads from the preferences through two list dialogs to a setup dialog and back to the
 * preferences. `appendPlugIns` collects the plug-ins for which `settingsOf` finds anything,
 * `choose` lets the user pick one and then one of its settings, and `editPlugInSettings` opens the
 * setup for it. Only a pack that the setup hands back is stored, under the set and module that its
 * options were read from.
 */
#include "operations/dialogs/plug_in_settings.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "interfaces/plugins/filter.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/dialogs/module_list_dialog.h"
#include "services/preferences/pack_lookup.h"
#include "services/sets/asset_handling_sets.h"

namespace {

enum class Text { kTitle = 47030 };

using ModuleList = CListOf<tModuleSelectorEntry>;

/// The plug-in's own settings, and those of its formats.
ModuleList settingsOf(const tModuleSelectorEntry& plugIn) {
  ModuleList settings;
  // A plain success test would not do, since `S_FALSE` counts as success too.
  if (plugIn.module->HasSetup() == S_OK) settings.append(plugIn);
  const auto filter = plugIn.module.as<IFilter>();
  // Stays 0 when the plug-in is no filter, so the loop never touches a null `filter`.
  int32_t count = 0;
  if (filter) filter->GetFormatCount(&count);
  for (int32_t format = 0; format < count; ++format) {
    if (filter->HasFormatSetup(format) != S_OK) continue;
    tModuleSelectorEntry entry = plugIn;
    entry.format = format;
    filter->GetFormatName(format, 0, &entry.name);
    // Formats of one name differ only in their extensions.
    if (std::ranges::find(settings, entry.name, &tModuleSelectorEntry::name) == settings.end()) settings.append(entry);
  }
  return settings;
}

template <class Manager>
void appendPlugIns(const Manager& manager, ModuleList& plugIns) {
  int32_t count = 0;
  manager->GetModuleCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    tModuleSelectorEntry entry;
    const bool found = SUCCEEDED(manager->GetModuleClassID(index, &entry.id)) &&
                       SUCCEEDED(manager->GetModule(entry.id, entry.module.out()));
    // A plug-in without settings would lead to an empty second dialog.
    if (found && !settingsOf(entry).empty()) plugIns.append(entry);
  }
}

std::optional<tModuleSelectorEntry> choose(const CAppEnv& env) {
  const CXString title = moduleString(Text::kTitle);
  const ErrorSilencer silence;
  ModuleList plugIns;
  appendPlugIns(env.filterMgr, plugIns);
  appendPlugIns(env.assetStoreMgr, plugIns);
  tModuleSelectorEntry chosen;
  // `settingsOf` builds its list from the plug-in before the second dialog overwrites `chosen`,
  // which then also tells the format.
  if (!showModuleListDialog(plugIns, &chosen, &title, true) || !chosen.module ||
      !showModuleListDialog(settingsOf(chosen), &chosen, &title)) {
    return std::nullopt;
  }
  return chosen;
}

}  // namespace

void editPlugInSettings(CPictaraSession& session) {
  CXString setName;
  CAppEnv* env = nullptr;
  CRefPtr<CPreferences> preferences;
  CRefPtr<CAssetHandlingSets> sets;
  if (!session.getAppEnv({}, CXString(), &setName, &env) || !session.getPreferences(preferences.out()) ||
      !preferences->getAssetHandlingSets(sets.out())) {
    return;
  }
  const auto chosen = choose(*env);
  if (!chosen) return;

  const CXString module = chosen->id.toString();
  const auto options = sets->getModuleOptions(setName, module);
  CInterfacePtr<IPack> changed;
  // Both dialogs work on the options of the whole module; the format decides only which dialog is
  // shown.
  const bool shown = chosen->format == kNoFormat
                         ? session.showModuleSetupDlg(options, chosen->id, changed.out())
                         : session.showFileFormatSetupDlg(options, chosen->id, chosen->format, changed.out());
  if (shown && changed) sets->setModuleOptions(setName, module, changed);
}
