/*
 * Builds the menus for programs and asset actions and carries out what is picked from them. A menu
 * item is known by its command alone, so its place in the list is the command less the first one
 * of its range, and run turns that back into a program or an action. Programs are read from the
 * preferences each time, and a successful run stores the one used. Action names are kept from the
 * moment the menu is built, because others can change them meanwhile. Opening and printing share
 * their code and differ only in their ProgramList.
 */
#include "apps/folionix/records/asset_menus.h"

#include <algorithm>

#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/shell/commands.h"
#include "base/error/error.h"
#include "framework/files/file_request.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/plugins/plug_in_module.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/saving/metadata_modules.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"
#include "services/preferences/preferences.h"

namespace asset_menus {
namespace {

// The commands for opening end where those for printing begin, and a longer list would run into
// them. The same limit is used for both.
constexpr int32_t kMostPrograms = kCmd_PrintWithFirst - kCmd_OpenWithFirst;
constexpr char16_t kProgramFolder[] = u"/usr/bin";

// What sets opening apart from printing: the preference with the programs, the commands, and the
// helper's method that does the work.
struct ProgramList {
  const char16_t* key;
  int32_t menuCommand;
  int32_t firstCommand;
  int32_t otherCommand;
  bool (CSelectionHelper::*handOver)(const osFileSpec* program);

  bool has(int32_t command) const {
    return command == menuCommand || command == otherCommand ||
           (command >= firstCommand && command < firstCommand + kMostPrograms);
  }
};

constexpr ProgramList kOpeners{u"OpenWithApplications", kCmd_OpenWithMenu, kCmd_OpenWithFirst, kCmd_OpenAssetsWith,
                               &CSelectionHelper::OpenSelectedAssetsWithApp};
constexpr ProgramList kPrinters{u"PrintWithApplications", kCmd_PrintWithMenu, kCmd_PrintWithFirst, kCmd_PrintAssetsWith,
                                &CSelectionHelper::PrintSelectedAssetsWithApp};

gui::MenuItem itemOf(const CXString& text, int32_t command) {
  gui::MenuItem item;
  item.text = text.view();
  item.command = command;
  return item;
}

void appendNames(std::vector<gui::MenuItem>& items, std::vector<CXString> names, int32_t command) {
  for (CXString& name : names) {
    // In a menu text a single & marks the shortcut letter, so a real one is doubled. The names are
    // a copy, and the caller's stay as they were.
    name.replaceAllSubstrings("&", "&&");
    items.push_back(itemOf(name, command++));
  }
}

/// The one used last comes first.
std::vector<CXString> programsOf(const ProgramList& list, const CCollectionData& data) {
  std::vector<CXString> programs = data.GetPrefStringList(list.key);
  // The preference has the newest program at its end. Turning the list round before it is cut
  // makes the oldest ones drop out.
  std::ranges::reverse(programs);
  programs.resize(std::min<size_t>(programs.size(), kMostPrograms));
  return programs;
}

std::vector<gui::MenuItem> itemsOf(const ProgramList& list, const CCollectionData& data) {
  std::vector<CXString> names = programsOf(list, data);
  // Only the file name is shown. The command still leads to the full path, so two programs of the
  // same name in different folders stay apart.
  for (CXString& name : names) name = CXString(platform::fileName(name.toUtf8()));
  std::vector<gui::MenuItem> items;
  appendNames(items, std::move(names), list.firstCommand);
  items.push_back(itemOf(moduleString(RecordText::kOtherProgram), list.otherCommand));
  return items;
}

std::optional<CXString> askForProgram() {
  const FileAnswer answer = askForFiles(
      {.kind = FileRequestKind::kOpen, .title = moduleString(RecordText::kChooseProgram), .folder = kProgramFolder});
  return answer.paths.empty() ? std::nullopt : std::optional(answer.paths.front());
}

// An index outside the list gives nothing, which also covers a list that has become shorter.
std::optional<CXString> nameAt(const std::vector<CXString>& names, int32_t index) {
  return index >= 0 && index < std::ssize(names) ? std::optional(names[index]) : std::nullopt;
}

std::vector<CXString> actionNames(const CCollectionData& data) {
  // A failure here just means an empty list, without a message.
  const ErrorSilencer silence;
  CRefPtr<CPreferences> preferences;
  CListOf<CXString> listed;
  if (data.GetSession()->getPreferences(preferences.out())) {
    preferences->getSetNames(set_kind::kAssetAction, SetScope::kAll, &listed);
  }
  std::vector<CXString> names(listed.begin(), listed.end());
  // The last command belongs to the range, hence the 1.
  names.resize(std::min<size_t>(names.size(), kCmd_AssetActionLast - kCmd_AssetActionFirst + 1));
  return names;
}

/// Those of the latest menu, which numbers them. Others may add and delete some while it is open.
std::vector<CXString>& offeredActions() {
  // Never destroyed, so its end can't depend on the order in which the process tears down its
  // statics.
  static auto& names = *new std::vector<CXString>;
  return names;
}

bool hasConverter(const CCollectionData& data) {
  const ErrorSilencer silence;
  CAppEnv* env = nullptr;
  int32_t count = 0;
  if (!data.GetSession()->getDefaultAppEnvByCatalogName({}, &env)) return false;
  IAssetStoreMgr* stores = env->assetStoreMgr;
  stores->GetModuleCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    CLSID id{};
    CInterfacePtr<IPlugInModule> module;
    // The cheap questions come first: a module is fetched only if it is enabled as a processor,
    // and only then asked whether it can convert. The first that can ends the search.
    if (SUCCEEDED(stores->GetModuleClassID(index, &id)) && isModuleEnabled(stores, id, ModuleRole::kProcessor) &&
        SUCCEEDED(stores->GetModule(id, module.out())) && module.as<IAssetConvert2>()) {
      return true;
    }
  }
  return false;
}

bool isActionCommand(int32_t command) {
  return command == kCmd_AssetActionMenu || (command >= kCmd_AssetActionFirst && command <= kCmd_AssetActionLast);
}

}  // namespace

std::vector<gui::MenuItem> openWithItems(const CCollectionData& data) { return itemsOf(kOpeners, data); }

std::vector<gui::MenuItem> printWithItems(const CCollectionData& data) {
  std::vector<gui::MenuItem> items = itemsOf(kPrinters, data);
  // Goes in front of the programs and doesn't shift them, as each already has its command.
  items.insert(items.begin(), itemOf(moduleString(RecordText::kDefaultPrinter), kCmd_PrintAssets));
  return items;
}

std::vector<gui::MenuItem> actionItems(const CCollectionData& data) {
  std::vector<gui::MenuItem> items;
  // Stored before the & signs are doubled, since run needs the names as the preferences know them.
  offeredActions() = actionNames(data);
  appendNames(items, offeredActions(), kCmd_AssetActionFirst);
  return items;
}

bool isCommand(int32_t command) {
  return command == kCmd_ConvertAssets || startsPrograms(command) || isActionCommand(command);
}

bool startsPrograms(int32_t command) { return kOpeners.has(command) || kPrinters.has(command); }

bool hasChoices(int32_t command, const CCollectionData& data) {
  if (command == kCmd_ConvertAssets) return hasConverter(data);
  // Reads the actions afresh and leaves the offered ones alone, so asking this while a menu is
  // open doesn't renumber it. Program menus always have a choice, as they end with the entry for
  // another program.
  return !isActionCommand(command) || !actionNames(data).empty();
}

void run(int32_t command, const CCollectionData& data, CSelectionHelper& helper) {
  if (command == kCmd_ConvertAssets) {
    helper.ConvertSelectedAssets(nullptr, nullptr, nullptr);
    return;
  }
  if (isActionCommand(command)) {
    if (const auto name = nameAt(offeredActions(), command - kCmd_AssetActionFirst)) {
      helper.AssetActionForSelectedAssets(*name);
    }
    return;
  }
  // Whatever isn't for opening is taken as printing, so the caller has to check with isCommand
  // first.
  const ProgramList& list = kOpeners.has(command) ? kOpeners : kPrinters;
  // Its own, as the view may go while a dialog is open.
  CCommonCollectionData settings(data.GetSession());
  const auto program =
      command == list.otherCommand ? askForProgram() : nameAt(programsOf(list, data), command - list.firstCommand);
  // The user chose no program, or the command has no place in the list.
  if (!program) return;
  const osFileSpec file(*program);
  // A program is remembered only if it was started and no record failed, so one that doesn't work
  // isn't offered again because of this attempt.
  if ((helper.*list.handOver)(&file) && helper.countFailedRecords() == 0) {
    settings.AddToPrefStringList(list.key, *program, kMostPrograms);
  }
}

}  // namespace asset_menus
