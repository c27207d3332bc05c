/*
 * Copies assets into a folder and can then list the copies and hand them to a cataloger. A run
 * turns the parameters into a reference, resolves that to a folder, groups the assets that must
 * share a name, reserves a new file for each, and fills them. The copies become permanent only
 * after the last one has succeeded; until then any failure drops them all. References and choosers
 * come from the Windows file store, so the action fails while that store is switched off, though
 * questions about flags, setup and the about box still reach its module.
 */
#include "plugins/stores/native_file/native_file_store.h"

#include <unistd.h>

#include <map>

#include "base/error/error.h"
#include "base/file/companions.h"
#include "base/file/path.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "plugins/sdk/processor/result_asset.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/native_file/dialogs.h"
#include "services/values/asset_collections.h"

using namespace native_file;

namespace {

constexpr int32_t kChooseFolderString = 200;

/// Desktops name the folder in the user's language, and note the name in a line such as XDG_DESKTOP_DIR="$HOME/Bureau".
std::string configuredDesktop() {
  constexpr std::string_view kStart = "\nXDG_DESKTOP_DIR=\"";
  constexpr std::string_view kHome = "$HOME";
  // The newline put in front lets the first line of the file match too, while the one in `kStart`
  // keeps out lines where the name comes later, such as comments. Of several entries the last one
  // counts. With the home folder /home/ann, the value $HOME/Bureau becomes /home/ann/Bureau.
  const std::string lines = '\n' + platform::readFile(platform::configHome() + "/user-dirs.dirs").value_or("");
  const size_t line = lines.rfind(kStart);
  if (line == lines.npos) return platform::homeFolder() + "/Desktop";
  const size_t start = line + kStart.size();
  const std::string folder = lines.substr(start, lines.find('"', start) - start);
  return folder.starts_with(kHome) ? platform::homeFolder() + folder.substr(kHome.size()) : folder;
}

CXString desktopFolder() {
  const std::string desktop = configuredDesktop();
  // A desktop that is missing or can't be written to is replaced by the home folder.
  return access(desktop.c_str(), W_OK) == 0 ? desktop : platform::homeFolder();
}

/// Under a name of our own where the asset's is taken.
ResultAsset newCopy(IAssetStoreMgr* stores, IAssetAccess* folder, IAssetAccess* asset, const CXString& name) {
  // Where the wanted name is the one the asset would get anyway, the folder makes the copy itself.
  // Containers go this way too, whatever name is wanted, since the other way creates a single
  // file.
  if (asset->IsContainer() || name == CopyName(asset).variant(0)) {
    CInterfacePtr<IAssetAccess> copy;
    return ResultAsset(SUCCEEDED(folder->CopyInto(kFileAssetType, 0, asset, copy.out())) ? copy : nullptr);
  }
  // The answers below aren't checked: an asset that can't name an extension or a Mac type still
  // gets its file.
  const ErrorSilencer quiet;
  TargetFile target{.name = name, .extension = {}};
  asset->GetExtension(&target.extension);
  asset->GetMacTypeCreator(&target.macType, &target.macCreator);
  return ResultAsset(stores, folder, target);
}

/// New files for the copies of a family, under names that keep it together. Empty after a failure.
std::vector<ResultAsset> placesFor(IAssetStoreMgr* stores, IAssetAccess* folder, const AssetFamily& family,
                                   NewNames& newNames) {
  constexpr int kMostAttempts = 20;
  std::vector<CXString> wanted;
  for (const auto& asset : family) wanted.push_back(CopyName(asset).variant(0));
  // Each round asks for fresh names and creates the files. If a companion ends up with another
  // name than the first file calls for, `places` goes out of scope, which removes its files, and
  // the next round tries again. With a.xmp reserved elsewhere, a.nef and a.xmp give way to a1.nef
  // and a1.xmp.
  for (int attempt = 1;; ++attempt) {
    const std::vector<CXString> names = newNames.add(wanted);
    std::vector<ResultAsset> places;
    CXString first = names.front();
    bool isTogether = true;
    for (size_t index = 0; index < family.size(); ++index) {
      // The disk may have refused the first name, such as one that differs from another in case only.
      const CXString name = companionName(names[index], names.front(), first);
      const ResultAsset& place = places.emplace_back(newCopy(stores, folder, family[index], index ? name : first));
      if (!place) return {};
      CXString given;
      place->GetName(&given);
      // The companions follow the name that the first file really received, so this has to be
      // known before the second one is created.
      if (index == 0) first = given;
      // The name may be that of a missing file, for which a record waits.
      if (index > 0 && given != name) isTogether = false;
    }
    // After 20 rounds the files are taken as they are, so a folder that keeps changing names can't
    // hold the action up forever.
    if (isTogether || attempt == kMostAttempts) return places;
  }
}

/// The families, and in one with them those of the same name, such as a raw picture and its JPEG, and what other
/// programs have noted about these. Each asset has its position in the whole list.
std::vector<std::vector<size_t>> namedTogether(const std::vector<AssetFamily>& families) {
  // For the families (a.nef, a.xmp), (b.jpg) and (a.jpg) the positions are 0 and 1, 2, and 3. If
  // the first and the last have the same family name, the groups are {0, 1, 3} and {2}.
  std::vector<std::vector<size_t>> groups;
  std::map<CXString, size_t> byName;
  size_t position = 0;
  for (const AssetFamily& family : families) {
    const auto file = family.front().as<IWinFileAssetAccess>();
    CXString path;
    const CXString name = file && SUCCEEDED(file->GetPath(&path)) ? familyName(path) : CXString();
    // A family without a path gets a group of its own. A name seen before yields its earlier
    // group, because `try_emplace` leaves an existing entry alone; a new name gets the next free
    // number.
    const size_t group = name.isEmpty() ? groups.size() : byName.try_emplace(name, groups.size()).first->second;
    groups.resize(std::max(groups.size(), group + 1));
    for (size_t count = family.size(); count > 0; --count) groups[group].push_back(position++);
  }
  return groups;
}

/// All of the assets, or none.
bool CopyAssetsIntoFolder(IAssetStoreMgr* stores, IAssetAccessCollection* assets, IAssetAccess* folder,
                          IAssetAccessCollection2* results) {
  const auto families = familiesOf(assets);
  const auto place = queryInterface<IWinFileAssetAccess>(folder);
  CXString path;
  if (!families) return false;
  // The names already in the folder can be listed only if it has a path. Otherwise `newNames`
  // starts out empty, and clashes show up when the files are created.
  const bool isLocal = place && SUCCEEDED(place->GetPath(&path));
  NewNames newNames(isLocal ? platform::listFolder(nativePath(path)).value_or(std::vector<std::string>())
                            : std::vector<std::string>());
  // Flattened in the same order in which `namedTogether` counts, since its positions are used as
  // indexes into this list.
  AssetFamily all;
  for (const AssetFamily& family : *families) all.insert(all.end(), family.begin(), family.end());
  // The groups are worked through out of order, so each copy is put at the position of its source.
  // That way the results follow the order of the families. Every position belongs to exactly one
  // group, so no element is empty once the loop is done.
  std::vector<std::optional<ResultAsset>> copies(all.size());
  for (const std::vector<size_t>& group : namedTogether(*families)) {
    AssetFamily sources;
    for (const size_t index : group) sources.push_back(all[index]);
    std::vector<ResultAsset> places = placesFor(stores, folder, sources, newNames);
    // Returning early destroys `copies`, and with it the files made so far, as none of them has
    // been kept yet.
    if (places.empty()) return false;
    for (size_t index = 0; index < group.size(); ++index) {
      if (FAILED(copies[group[index]].emplace(std::move(places[index]))->CopyFrom(sources[index]))) return false;
    }
  }
  // Only now, with every copy complete, are the files kept and reported. Moving this into the loop
  // above would leave some of them behind after a later failure.
  for (auto& copy : copies) results->Append(copy->keep());
  return true;
}

bool isSet(IPack* parameters, FourCC key) { return packs::find<bool>(parameters, key).value_or(false); }

}  // namespace

CXString native_file::locationOf(IAssetRef* reference) {
  CXString kind;
  CXString location;
  const auto file = queryInterface<IWinFileAssetRef>(reference);
  // The display name serves for references that aren't files or can't tell their path. A null
  // reference gives an empty text.
  if (reference && (!file || FAILED(file->GetPath(&location)))) reference->GetDisplayName(&kind, &location);
  return location;
}

CInterfacePtr<IPlugInModule> CNativeFileStore::fileModule() const {
  CInterfacePtr<IPlugInModule> module;
  const auto manager = stores();
  return manager && SUCCEEDED(manager->GetModule(CLSID_WindowsFileStore, module.out())) ? module : nullptr;
}

CInterfacePtr<IAssetStore> CNativeFileStore::fileStore() const {
  bool active = false;
  // A newer manager is asked about the role as a store in particular, an older one only about the
  // module as a whole. With neither, `active` stays false and the store counts as switched off.
  if (const auto roles = host<IAssetStoreMgr7>()) {
    roles->GetModuleRole(CLSID_WindowsFileStore, ModuleRole::kStore, &active);
  } else if (const auto manager = stores()) {
    manager->IsModuleActive(CLSID_WindowsFileStore, &active);
  }
  return active ? fileModule().as<IAssetStore>() : nullptr;
}

HRESULT CNativeFileStore::GetFlags(uint32_t* flags) {
  const auto module = fileModule();
  return module ? module->GetFlags(flags) : E_FAIL;
}

HRESULT CNativeFileStore::ShowAbout() {
  const auto module = fileModule();
  return module ? module->ShowAbout() : E_NOTIMPL;
}

HRESULT CNativeFileStore::HasSetup() {
  const auto module = fileModule();
  return module ? module->HasSetup() : E_NOTIMPL;
}

HRESULT CNativeFileStore::Setup(bool* optionsChanged) {
  const auto module = fileModule();
  return module ? module->Setup(optionsChanged) : E_NOTIMPL;
}

CInterfacePtr<IAssetRef> CNativeFileStore::RefFromParameters(IPack* parameters) const {
  const auto store = fileStore();
  if (!store) return nullptr;
  const auto destination = packs::findPack(parameters, kDestinationKey);
  CInterfacePtr<IAssetRef> reference;
  // A saved reference takes precedence over a path. If it can't be loaded the result is null, and
  // the path or the desktop isn't tried instead, so copies don't land in a place the user didn't
  // choose.
  if (const auto saved = packs::find<std::vector<uint8_t>>(destination, kReferenceKey)) {
    return SUCCEEDED(store->NewAssetRef(newMemoryStream(*saved), reference.out())) ? reference : nullptr;
  }
  const CXString path = packs::find<CXString>(destination, kPathKey).value_or(desktopFolder());
  CInterfacePtr<IAssetAccess> folder;
  // `stores()` needs no check here, because `fileStore()` got its module through it.
  if (FAILED(stores()->CreateFileAssetAccess(path, folder.out()))) return nullptr;
  return SUCCEEDED(store->CreateAssetRef(folder, reference.out())) ? reference : nullptr;
}

bool CNativeFileStore::chooseDestination(IPack* parameters) const {
  const auto store = fileStore();
  const auto stream = newMemoryStream();
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetRef> reference;
  // The steps build on each other and stop at the first failure. The parameters are written only
  // at the very end, so a cancelled choice leaves the earlier destination in place.
  if (!store || store->CanChooseAsset(access_flag::kFolder) != S_OK ||
      FAILED(store->ChooseAsset(access_flag::kFolder, plug_in::string(kChooseFolderString), folder.out())) ||
      FAILED(store->CreateAssetRef(folder, reference.out())) || FAILED(reference->SaveToPack(stream))) {
    return false;
  }
  const auto saved = streams::readAll(stream);
  // The display text is stored beside the reference so that a place can be shown without resolving
  // it. The new record replaces the old one entirely, including a path it may have held.
  const auto destination = saved ? packs::record(kReferenceKey, *saved, kDisplayKey, locationOf(reference)) : nullptr;
  return destination && packs::put(parameters, kDestinationKey, destination.get());
}

// Sets 1 if the file store can let the user choose a folder, and 0 if it can't or is switched off.
// The comparison with S_OK matters, because S_FALSE would also pass as a success.
HRESULT CNativeFileStore::GetDialogFlags(uint32_t* flags) {
  const auto store = fileStore();
  *flags = store && store->CanChooseAsset(access_flag::kFolder) == S_OK;
  return S_OK;
}

HRESULT CNativeFileStore::EditParameters(IPackSDK* source, IPackSDK* result) {
  return EditParametersWithCataloger(source, nullptr, result);
}

// Asks for the folder directly, without the parameters dialog. Of `source` only the choice to show
// the list is carried over.
HRESULT CNativeFileStore::ChooseParameters(IPackSDK* source, IPackSDK* result) {
  const auto chosen = queryInterface<IPack>(result);
  return toResult(chosen && chooseDestination(chosen) &&
                  packs::put(chosen, kShowListKey, isSet(queryInterface<IPack>(source), kShowListKey)));
}

HRESULT CNativeFileStore::EditParametersWithCataloger(IPackSDK* source, IParametersDialog* cataloger,
                                                      IPackSDK* result) {
  return fileStore() ? showParameters(*this, cataloger, source, result) : E_FAIL;
}

HRESULT CNativeFileStore::RunAction(IAssetAccessCollection2* assets, IPackSDK* parameters, bool interactive,
                                    IAssetAccessCollection2* results) {
  return RunActionWithCataloger(assets, nullptr, parameters, interactive, results);
}

HRESULT CNativeFileStore::RunActionWithCataloger(IAssetAccessCollection2* assets, IAssetAction* cataloger,
                                                 IPackSDK* parameters, bool, IAssetAccessCollection2* results) {
  const auto settings = queryInterface<IPack>(parameters);
  const auto destination = RefFromParameters(settings);
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetAccessCollection2> copies = results;
  // The list and the cataloger need the copies even where the caller doesn't want them, so a
  // collection is made for a null `results`.
  if (!copies) CAssetCollection2::CreateInstance(copies.out());
  int32_t count = 0;
  if (!destination || FAILED(destination->Resolve(resolve_flag::kMayAskUser, nullptr, folder.out())) ||
      !CopyAssetsIntoFolder(stores(), assets, folder, copies) || FAILED(copies->GetCount(&count))) {
    return E_FAIL;
  }
  // With nothing copied, an empty list is not shown and the cataloger is not called.
  if (count == 0) return S_OK;
  if (isSet(settings, kShowListKey)) showFileList(copies);
  if (!cataloger || !isSet(settings, kCatalogKey)) return S_OK;
  // The cataloger's result becomes that of the action. The copies have been kept by now, so they
  // stay in the folder even if cataloging fails.
  return cataloger->RunAction(copies, packs::findPack(settings, kCatalogSettingsKey).as<IPackSDK>(), false, nullptr);
}
