/*
 * Loads an action into three lists of steps, one for each level, and runs them over assets that
 * pass from level to level in `collected_`. The processors work on one asset at a time, each step
 * taking the result of the step before. The packaging step then replaces all that has been
 * collected with a single package, and the saving step hands over whatever is there by then.
 * Temporary folders travel with the asset that lies in them, so dropping an entry of `collected_`
 * also removes its files. A cancel in any dialog sets `cancelled_`, which stops the later levels.
 */
#include "cataloging/actions/action_manager.h"

#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <span>

#include "base/com/registry.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "cataloging/actions/action_cataloger.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/environments.h"
#include "cataloging/modules/native_module.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/values/progress.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/dialogs/module_list_dialog.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/asset_files.h"
#include "platform/system/folders.h"
#include "services/sets/asset_actions.h"
#include "services/values/asset_collections.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

// Stands in a step for a module that is still to be chosen. `moduleOf` overwrites it with the
// user's choice, so the question comes once for each step and not once for each asset.
constexpr CLSID kAskForModule = "8B47A5F4-7C30-4A8F-AE8F-E4DEAF633DDB"_guid;
constexpr CLSID kZipPackager = "E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid;
constexpr FourCC kParameterTextKey = "Parm"_fcc;
constexpr FourCC kPlatformParametersKey = "WPrm"_fcc;
constexpr FourCC kPathKey = "Path"_fcc;

// `factsOf` uses the level's value as an index here, so the rows must stay in the order of the
// `ActionLevel` values. `levels_` is indexed in the same way.
constexpr struct {
  ActionLevel level;
  ModuleKind kind;
  ModuleRole role;
  uint32_t titleString;
} kLevels[] = {
    {ActionLevel::kProcessing, ModuleKind::kAssetProcessor, ModuleRole::kProcessor, 51005},
    {ActionLevel::kPackaging, ModuleKind::kAssetPackaging, ModuleRole::kProcessor, 51006},
    {ActionLevel::kSaving, ModuleKind::kAssetAction, ModuleRole::kStore, 51007},
};

const auto& factsOf(ActionLevel level) { return kLevels[static_cast<size_t>(level)]; }

/// An archive that the user has not named is made in the step's own folder, under a placeholder name.
bool applyZipFileParameter(const CLSID& module, IPackSDK* parameters) {
  // Other modules and steps without parameters pass untouched, so callers need not check which
  // module they have.
  if (module != kZipPackager || !parameters) return true;
  const CXString placeholder = u"ZipFile=\"$ZipTmp$\"";
  const auto pack = queryInterface<IPack>(parameters);
  CXString text;
  if (!pack || !packs::readIfPresent(pack, kParameterTextKey, &text)) return false;
  // The placeholder goes in front and the rest is kept: `Level=3` becomes `ZipFile="$ZipTmp$"
  // Level=3`.
  if (!text.contains(u"ZipFile=")) return packs::put(pack, kParameterTextKey, placeholder + u' ' + text);
  // Only an empty name is replaced. With `ZipFile="a.zip"` nothing matches, the count is 0 and the
  // pack is not written again.
  return text.replaceAllSubstrings(u"ZipFile=\"\"", placeholder) == 0 || packs::put(pack, kParameterTextKey, text);
}

/// Tells whether two of the assets are one file, or one member of an archive.
std::optional<CXString> placeOf(CAppEnv* env, IAssetAccess* asset) {
  // The path of a local file serves as the key; anything else is known by its XML reference.
  // Without either the asset has no key, can't be matched with others, and no error is reported.
  if (const auto path = localFilePath(asset)) return path;
  const ErrorSilencer quiet;
  CXString reference;
  return duAssetAccessToXMLAssetRef(env, asset, &reference, true) ? std::optional(reference) : std::nullopt;
}

/// What is handed to a module: assets, each followed by the files that belong to it. An XMP file may belong to several
/// assets, which then follow each other, and be one of those at hand.
class HandedAssets {
 public:
  template <class Items>
  HandedAssets(CAppEnv* env, const Items& items) : env_(env) {
    // This pass only collects keys. Listing has to wait until `atHand_` and `users_` are complete,
    // as an asset may belong to one that comes later.
    for (const auto& item : items) {
      const size_t index = entries_.size();
      Entry& entry = entries_.emplace_back(Entry{item.asset, item.assetTag});
      // An item without an asset still keeps its entry, so that the indexes in both maps stay
      // right.
      if (!item.asset) continue;
      entry.related = relatedFilesOf(env, item.asset);
      // Of two items with the same key, `emplace` keeps the first.
      if (const auto path = placeOf(env, item.asset)) atHand_.emplace(*path, index);
      for (const auto& file : entry.related) {
        if (const auto path = placeOf(env, file)) users_[*path].push_back(index);
      }
    }
    // What belongs to another asset waits for it.
    for (const bool onlyFirst : {true, false}) {
      // The first round passes over assets that are themselves a related file of some entry, so
      // that they can come in behind it. The second takes what is left, such as two assets that
      // each belong to the other, and would otherwise never be listed.
      for (size_t index = 0; index < entries_.size(); ++index) {
        const auto path = onlyFirst && entries_[index].asset ? placeOf(env, entries_[index].asset) : std::nullopt;
        if (!entries_[index].isListed && !(path && users_.contains(*path))) listFamily(index);
      }
    }
  }

  CAssetCollection2* assets() const { return assets_; }
  /// The record of each asset; null for the files that have come with one.
  const CActionCataloger::Records& records() const { return records_; }

 private:
  struct Entry {
    CInterfacePtr<IAssetAccess> asset;
    CInterfacePtr<IAssetTag> record;
    std::vector<AssetPtr> related{};
    bool isListed = false;
  };

  // Lists an entry, its related files and all entries tied to it by a shared file. With a.tif and
  // a.jpg at hand, both using a.xmp, the order is a.tif, a.xmp, a.jpg, and the last two go in as
  // companions.
  void listFamily(size_t first) {
    std::vector<size_t> family;
    const auto join = [&](size_t index) {
      // Marking before queueing lets each entry in once, even where entries refer to each other in
      // a circle.
      if (!std::exchange(entries_[index].isListed, true)) family.push_back(index);
    };
    join(first);
    // `family` grows while it is walked, so the loop goes by index and reads the size anew each
    // time.
    for (size_t next = 0; next < family.size(); ++next) {
      const Entry& entry = entries_[family[next]];
      list(entry.asset, entry.record, next > 0);
      for (const auto& file : entry.related) {
        const auto path = placeOf(env_, file);
        const auto known = path ? atHand_.find(*path) : atHand_.end();
        if (known != atHand_.end()) {
          // A related file that is an entry itself is queued and not listed here, so that it keeps
          // its own record and brings its own related files.
          join(known->second);
        } else if (!path || relatedPaths_.insert(*path).second) {
          list(file, nullptr, true);
        }
        // The other users of this file join the family too, which keeps assets that share an XMP
        // file together.
        if (path) std::ranges::for_each(users_[*path], join);
      }
    }
  }

  // Each call adds one element to `records_` along with the asset, so that a position means the
  // same in both.
  void list(IAssetAccess* asset, IAssetTag* record, bool belongs) {
    belongs ? assets_->appendCompanion(asset) : void(assets_->Append(asset));
    assets_->setRecord(queryInterface<IAssetInformation>(record));
    records_.emplace_back(record);
  }

  CAppEnv* const env_;
  const CInterfacePtr<CAssetCollection2> assets_ = makeObject<CAssetCollection2>();
  CActionCataloger::Records records_;
  std::vector<Entry> entries_;
  // By path.
  std::map<CXString, size_t> atHand_;
  // From the key of a related file to the indexes of the entries that it belongs to.
  std::map<CXString, std::vector<size_t>> users_;
  // Related files listed so far that are no entries themselves; a file shared by several entries
  // is listed once.
  std::set<CXString> relatedPaths_;
};

// A cancel is kept apart from a failure because `runProcessorStep` has to end the whole run for
// the one and only gives up the asset for the other.
enum class Answer { kGiven, kFailed, kCancelled };

/// Lets the user edit the parameters of a processor or a packaging module, at most once.
template <class Entry>
Answer settleParameters(Entry& entry, IPlugInModule* module) {
  const auto dialog = queryInterface<IParametersDialog>(module);
  // The flag is cleared even if no dialog follows. Later assets then run with the parameters
  // settled for the first one.
  const bool first = std::exchange(entry.askParameters, false);
  if (!entry.showUI || !first || !dialog) {
    if (!entry.parameters) entry.parameters = newRecordPackSDK();
    return Answer::kGiven;
  }
  uint32_t flags = 0;
  if (FAILED(dialog->GetDialogFlags(&flags))) return Answer::kFailed;
  // Flags of 0 mean that the editor is not opened; the parameters stay as they are.
  if (flags == 0) return Answer::kGiven;
  // The module writes into a new pack, so a cancelled dialog leaves the former parameters as they
  // were. Any failure of the editor counts as a cancel.
  const auto edited = newRecordPackSDK();
  if (FAILED(dialog->EditParameters(entry.parameters, edited))) return Answer::kCancelled;
  entry.parameters = edited;
  return Answer::kGiven;
}

// One module that can't be loaded makes the whole list fail. That is not the same as an empty
// list, which means that no module is of this kind.
std::optional<CListOf<tModuleSelectorEntry>> collectModulesOfKind(CPictaraSession* session, IAssetStoreMgr* stores,
                                                                  ModuleKind kind) {
  CListOf<tModuleSelectorEntry> found;
  int32_t count = 0;
  if (FAILED(stores->GetModuleCount(&count))) return std::nullopt;
  for (int32_t index = 0; index < count; ++index) {
    tModuleSelectorEntry entry;
    const auto module = makeObject<CNativeModule>();
    if (FAILED(stores->GetModuleClassID(index, &entry.id)) || FAILED(stores->GetModule(entry.id, entry.module.out())) ||
        !module->initialize(session, entry.module, entry.id)) {
      return std::nullopt;
    }
    if (module->supportsType(kind)) found.append(entry);
  }
  return found;
}

// Null when the dialog can't be made or set up; the packaging step then runs without progress. A
// module that gives no name leaves the title empty.
CInterfacePtr<IProgress> newProgressFor(IPlugInModule* module) {
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  CXString title;
  module->GetName(0, &title);
  return progress && SUCCEEDED(progress->init(&title, true, true)) ? progress : nullptr;
}

}  // namespace

CActionManager::CActionManager() : productHasUI_(updGetProductHasUI()) {}

CActionManager::~CActionManager() = default;

bool CActionManager::prepareAction(CPictaraSession* session, IAssetTagSuperCollection* records, const CXString* name,
                                   CXString* handlingSet) {
  session_ = session;
  records_ = records;
  // Cleared before anything can fail, so the caller never reads a stale name.
  if (handlingSet) handlingSet->clear();
  if (!session->getAppEnv({}, &env_)) return false;
  if (!name) {
    // Without a name each level gets exactly one step, whose module is asked for when the step
    // first runs.
    for (auto& entries : levels_) entries.push_back({.moduleID = kAskForModule, .showUI = productHasUI_});
    return true;
  }

  CRefPtr<CAssetActions> actions;
  CRefPtr<CAssetAction> action;
  if (!CAssetActions::createAssetActions(session, false, actions.out()) || !actions->getSet(*name, action.out())) {
    return false;
  }
  if (CXString setName; action->getAssetHandlingSet(&setName)) {
    // The action's own set replaces the default environment here, and in `processAsset` it also
    // goes before the one that the caller passes.
    if (!session->getAppEnv(setName, &actionEnv_)) return false;
    env_ = actionEnv_;
    if (handlingSet) *handlingSet = setName;
  }
  for (const auto& facts : kLevels) {
    if (!loadLevel(*action.get(), facts.level)) return false;
  }
  if (!level(ActionLevel::kSaving).empty()) return true;
  // An action must have a destination. With a user interface this is told in a message box,
  // otherwise it is reported as an error; the action is refused either way.
  if (!productHasUI_) return fail(AssetError::kNoDestination);
  dlgMessageBox2(nullptr, moduleString(AssetError::kNoDestination));
  return false;
}

bool CActionManager::loadLevel(const CAssetAction& action, ActionLevel which) {
  // The switch counts for processing and packaging only; saving steps are loaded whatever it says.
  if (which != ActionLevel::kSaving && !action.getLevelActive(which)) return true;
  for (int32_t position = 0; position < action.countSteps(which); ++position) {
    tLevelActionData entry{.showUI = productHasUI_ && action.getShowUserInterface(which, position)};
    if (!action.getModuleClassID(which, position, &entry.moduleID)) return false;
    if (entry.moduleID != kAskForModule) {
      // Looking up packaging and saving modules now makes an action with a missing one fail before
      // any asset is processed. Processors are looked up at their step, as their environment may
      // come from the caller of `processAsset`.
      if (which != ActionLevel::kProcessing && !moduleOf(entry, which, env_)) return false;
      // A step without a stored configuration is no error. Its parameters stay null until the step
      // runs.
      const ErrorSilencer quiet;
      CInterfacePtr<IPack> configuration;
      if (action.getConfiguration(which, position, configuration.out()) && configuration) {
        // The step works on a copy, since `applyZipFileParameter` may write into the pack.
        entry.parameters = packs::clone(configuration).as<IPackSDK>();
      }
    }
    level(which).push_back(std::move(entry));
  }
  return true;
}

// The chosen ID is written into the entry and only after a choice, so later calls go straight to
// the lookup. The role comes from the level: a store for saving, a processor for the other two.
CInterfacePtr<IPlugInModule> CActionManager::moduleOf(tLevelActionData& entry, ActionLevel which, CAppEnv* env) {
  if (entry.moduleID == kAskForModule && !chooseModule(which, &entry.moduleID)) return nullptr;
  return cataloging::getEnabledModule(env, entry.moduleID, factsOf(which).role);
}

bool CActionManager::chooseModule(ActionLevel which, CLSID* id) {
  const auto candidates = collectModulesOfKind(session_, env_->assetStoreMgr, factsOf(which).kind);
  if (!candidates) return false;
  const CXString title = moduleString(factsOf(which).titleString);
  tModuleSelectorEntry chosen;
  // With nobody to ask, nothing is chosen.
  if (!showModuleListDialog(*candidates, &chosen, &title) || !chosen.module) {
    // Choosing nothing ends the whole action and not just this step, so the user is not asked
    // again for the next asset.
    cancel();
    return fail(Error::kUserCancel);
  }
  *id = chosen.id;
  return true;
}

// Whenever the flags can't be had, because there is no processor or its module can't be loaded,
// the answer is `kNeedsAsset`. The caller then resolves the assets rather than leaving them out.
uint32_t CActionManager::queryProcessorMode() {
  const auto& processors = level(ActionLevel::kProcessing);
  const ErrorSilencer quiet;
  CInterfacePtr<IPlugInModule> module;
  if (!processors.empty()) env_->assetStoreMgr->GetModule(processors.front().moduleID, module.out());
  const auto processor = module.as<IAssetProcessor>();
  uint32_t flags = 0;
  return processor && SUCCEEDED(processor->GetProcessorFlags(&flags)) ? flags : IAssetProcessor::kNeedsAsset;
}

// `mkdir` both tests and takes a name, so two processes can't get the same folder. If numbers 0
// and 1 are taken, the loop ends with 2. The counter is not reset, so one object doesn't try a
// number twice.
std::optional<CActionManager::StepFolder> CActionManager::createTemporaryFolder(CAppEnv* env) {
  const std::string stem = platform::temporaryFolder() + "/PictaraAction_";
  while (true) {
    const std::string path = stem + std::to_string(nextFolderNumber_++);
    if (mkdir(path.c_str(), S_IRWXU) == 0) {
      // From here on the folder has an owner, which removes it if no access to it can be had.
      StepFolder folder(path);
      folder.access = cataloging::accessFromString(env, path);
      return folder.access ? std::optional(std::move(folder)) : std::nullopt;
    }
    // Only a name in use is worth another try; with any other error, such as a full disk, the loop
    // would not end.
    if (errno != EEXIST) {
      reportError(AssetError::kNoTemporaryFolder, {}, SystemError{errno});
      return std::nullopt;
    }
  }
}

bool CActionManager::processAsset(CAppEnv* env, IAssetTag* record, IAssetAccess* asset, bool* cancel) {
  // The action's own environment goes first, then the caller's, then the default of the session.
  CAppEnv* const inUse = actionEnv_ ? actionEnv_ : env ? env : env_;
  tSingleAssetData current{.asset = asset, .assetTag = record};
  // Stops at the first step that fails. Without processors the result is true and the asset is
  // collected unchanged.
  const bool processed = std::ranges::all_of(level(ActionLevel::kProcessing), [&](tLevelActionData& entry) {
    return runProcessorStep(entry, inUse, &current);
  });
  if (processed) collected_.push_back(std::move(current));
  failed_ |= !processed;
  // Set but never cleared here, so a caller can pass the same flag for all records.
  if (cancel && cancelled_) *cancel = true;
  return processed;
}

// Runs one processor and puts its result in the place of the asset in `current`. On false the
// asset is given up, and the step's folder goes with `folder` on every path that does not move it
// away.
bool CActionManager::runProcessorStep(tLevelActionData& entry, CAppEnv* env, tSingleAssetData* current) {
  const auto module = moduleOf(entry, ActionLevel::kProcessing, env);
  const auto processor = module.as<IAssetProcessor>();
  const auto record = current->assetTag.as<IAssetInformation>();
  if (!processor || !record) return false;
  const Answer answer = settleParameters(entry, module);
  if (answer == Answer::kCancelled) cancel();
  auto folder = answer == Answer::kGiven ? createTemporaryFolder(env) : std::nullopt;
  if (!folder) return false;

  CInterfacePtr<IAssetAccess> result;
  bool created = false;
  // A packaging module among the processors packs just this asset, together with its related
  // files.
  if (const auto packager = module.as<IAssetPackaging>()) {
    const HandedAssets inputs(env, std::span(current, 1));
    created = applyZipFileParameter(entry.moduleID, entry.parameters) &&
              SUCCEEDED(packager->PackAssets(inputs.assets(), entry.parameters, folder->access, entry.showUI, nullptr,
                                             nullptr, result.out()));
    if (!created) return false;
  } else if (FAILED(processor->Process(current->asset, record, entry.parameters, folder->access, entry.showUI, &created,
                                       result.out()))) {
    return false;
  }
  // No result is fine if the module says that it created nothing: the asset goes on as it is.
  // After packing, `created` is true, so a missing package is a failure.
  if (!result) return !created;
  if (isSameObject(result, current->asset)) return true;

  current->asset = result;
  // A result that is no new file may lead to, or into, the one before it.
  if (created) current->folders.clear();
  // A folder with nothing in it is dropped at once. If its contents can't be read, `is_empty`
  // gives false and the folder is kept. After two processors that each created a file, only the
  // second one's folder is left.
  if (std::error_code ignored; created || !std::filesystem::is_empty(folder->path(), ignored)) {
    current->folders.push_back(std::move(*folder));
  }
  return true;
}

bool CActionManager::processCollectedAssets() {
  // What some assets have lacked keeps no other one back.
  if ((failed_ && collected_.empty()) || cancelled_) return false;
  // Only the first packaging step runs. Without one, the assets stay in `collected_` singly.
  auto& packagers = level(ActionLevel::kPackaging);
  return packagers.empty() || runPackagingStep(packagers.front());
}

bool CActionManager::runPackagingStep(tLevelActionData& entry) {
  const auto module = moduleOf(entry, ActionLevel::kPackaging, env_);
  const auto packager = module.as<IAssetPackaging>();
  if (!packager || settleParameters(entry, module) != Answer::kGiven ||
      !applyZipFileParameter(entry.moduleID, entry.parameters)) {
    return false;
  }
  const HandedAssets inputs(env_, collected_);
  auto folder = createTemporaryFolder(env_);
  if (!folder) return false;

  const auto progress = productHasUI_ ? newProgressFor(module) : nullptr;
  // The package keeps a null `assetTag`, as it belongs to no single record; the saving step hands
  // that null on.
  tSingleAssetData package;
  bool cancelled = false;
  const HRESULT result = packager->PackAssets(inputs.assets(), entry.parameters, folder->access, entry.showUI, progress,
                                              &cancelled, package.asset.out());
  if (cancelled) cancel();
  if (FAILED(result)) return false;
  package.folders.push_back(std::move(*folder));
  // The single files may go only now, as the module has read them to make the package.
  deleteTemporaryResults();
  collected_.push_back(std::move(package));
  return true;
}

bool CActionManager::storeResults(IAssetAccessCollection2* results, const CXString* folder) {
  // Emptied first, because the count further down decides whether the destination has named any
  // results.
  if (cancelled_ || (results && FAILED(results->RemoveAll()))) return false;
  auto& destinations = level(ActionLevel::kSaving);
  const bool stored = folder ? storeInFolder(*folder, results)
                             : destinations.empty() || runActionStep(destinations.front(), true, results);
  if (!stored) return false;
  if (int32_t count = 0; results) {
    if (FAILED(results->GetCount(&count)) || (count == 0 && !storeWithNativeStore(results))) return false;
  }
  // Reached only after success. After a failure the collected assets and their folders stay until
  // the object goes.
  deleteTemporaryResults();
  return true;
}

bool CActionManager::storeInFolder(const CXString& folder, IAssetAccessCollection2* results) {
  // The store takes the path one level down: a pack under `kPlatformParametersKey` that holds
  // `kPathKey`. `showUI` stays false, so no dialog comes up.
  const auto place = packs::record(kPathKey, folder);
  tLevelActionData entry{.moduleID = CLSID_NativeFileStore,
                         .parameters = packs::record(kPlatformParametersKey, place.get()).as<IPackSDK>()};
  return runActionStep(entry, true, results);
}

/// A caller who wants results from a destination that names none gets lasting copies, in the store's default folder.
bool CActionManager::storeWithNativeStore(IAssetAccessCollection2* results) {
  tLevelActionData entry{.moduleID = CLSID_NativeFileStore};
  // This run gets no cataloger, as the action's destination has already had its chance to catalog
  // the assets.
  return runActionStep(entry, false, results);
}

bool CActionManager::askActionParameters(tLevelActionData& entry, IPlugInModule* module) {
  const auto dialog = queryInterface<IParametersDialog>(module);
  const auto edited = newRecordPackSDK();
  uint32_t flags = 0;
  HRESULT result = dialog ? dialog->GetDialogFlags(&flags) : S_OK;
  if (SUCCEEDED(result) && flags != 0) {
    const auto cataloger = CActionCataloger::createActionCataloger(session_, records_);
    // The richest interface that the dialog offers is used: with a cataloger, then
    // `ChooseParameters`, then the plain editor.
    if (const auto withCataloger = dialog.as<IParametersDialogCataloger>(); withCataloger && cataloger) {
      result = withCataloger->EditParametersWithCataloger(entry.parameters, cataloger, edited);
    } else if (const auto without = dialog.as<IParametersDialog2>()) {
      result = without->ChooseParameters(entry.parameters, edited);
    } else {
      result = dialog->EditParameters(entry.parameters, edited);
    }
  }
  // A failure of any of these calls, that of the flags included, ends the action like a cancel.
  if (FAILED(result)) cancel();
  entry.parameters = edited;
  return SUCCEEDED(result);
}

bool CActionManager::runActionStep(tLevelActionData& entry, bool mayCatalog, IAssetAccessCollection2* results) {
  const auto module = moduleOf(entry, ActionLevel::kSaving, env_);
  const auto action = module.as<IAssetAction>();
  if (!action) return false;
  if (std::exchange(entry.askParameters, false) && entry.showUI && !askActionParameters(entry, module)) return false;
  if (!entry.parameters) entry.parameters = newRecordPackSDK();

  // Must outlive the module's run. The cataloger is given the records in the same order as the
  // assets.
  const HandedAssets handed(env_, collected_);
  const auto withCataloger = mayCatalog ? module.as<IAssetActionCataloger>() : nullptr;
  const auto cataloger = CActionCataloger::createActionCataloger(session_, records_, handed.records());
  // Modules that know nothing of cataloging, and runs that may not catalog, take the plain call.
  if (!withCataloger || !cataloger)
    return SUCCEEDED(action->RunAction(handed.assets(), entry.parameters, entry.showUI, results));
  const bool succeeded = SUCCEEDED(
      withCataloger->RunActionWithCataloger(handed.assets(), cataloger, entry.parameters, entry.showUI, results));
  // Taken over even if the module has failed, since some records may have been made before the
  // failure.
  newRecords_.insert(newRecords_.end(), cataloger->newRecords().begin(), cataloger->newRecords().end());
  return succeeded;
}
