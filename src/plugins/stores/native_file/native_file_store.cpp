#include "plugins/stores/native_file/native_file_store.h"

#include <unistd.h>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/file.h"
#include "platform/system/folders.h"
#include "plugins/stores/native_file/dialogs.h"
#include "services/values/asset_collections.h"

using namespace native_file;

namespace {

constexpr uint32_t kNameString = 100;
constexpr uint32_t kChooseFolderString = 200;

/// Desktops name the folder in the user's language, and note the name in a line such as XDG_DESKTOP_DIR="$HOME/Bureau".
std::string configuredDesktop() {
  constexpr std::string_view kStart = "\nXDG_DESKTOP_DIR=\"";
  constexpr std::string_view kHome = "$HOME";
  const std::string lines = '\n' + platform::readFile(platform::configHome() + "/user-dirs.dirs").value_or("");
  const size_t line = lines.rfind(kStart);
  if (line == lines.npos) return platform::homeFolder() + "/Desktop";
  const size_t start = line + kStart.size();
  const std::string folder = lines.substr(start, lines.find('"', start) - start);
  return folder.starts_with(kHome) ? platform::homeFolder() + folder.substr(kHome.size()) : folder;
}

CXString desktopFolder() {
  const std::string desktop = configuredDesktop();
  return access(desktop.c_str(), W_OK) == 0 ? desktop : platform::homeFolder();
}

/// All of the assets, or none.
bool CopyAssetsIntoFolder(IAssetAccessCollection* assets, IAssetAccess* folder, IAssetAccessCollection2* results) {
  std::vector<CInterfacePtr<IAssetAccess>> copies;
  int32_t count = 0;
  bool copied = SUCCEEDED(assets->GetCount(&count));
  for (int32_t index = 0; copied && index < count; ++index) {
    CInterfacePtr<IAssetAccess> asset;
    copied = SUCCEEDED(assets->GetItem(index, asset.out())) &&
             SUCCEEDED(folder->CopyInto(kFileAssetType, 0, asset, copies.emplace_back().out())) &&
             SUCCEEDED(copies.back()->CopyFrom(asset));
  }
  for (const auto& copy : copies) {
    if (copied) {
      results->Append(copy);
    } else if (copy && !copy->IsContainer()) {  // A folder may have been there before.
      copy->Delete();
    }
  }
  return copied;
}

bool isSet(IPack* parameters, FourCC key) { return packs::find<bool>(parameters, key).value_or(false); }

}  // namespace

CXString native_file::locationOf(IAssetRef* reference) {
  CXString kind;
  CXString location;
  const auto file = queryInterface<IWinFileAssetRef>(reference);
  if (reference && (!file || FAILED(file->GetPath(&location)))) reference->GetDisplayName(&kind, &location);
  return location;
}

HRESULT CNativeFileStore::Initialize(IUnknown* host, IOptions*) {
  stores_ = queryInterface<IAssetStoreMgr>(host);
  return stores_ ? S_OK : E_NOINTERFACE;
}

HRESULT CNativeFileStore::GetName(uint8_t language, CXString* name) {
  name->loadRsrc(GetModuleRsrcFile(), kNameString, language);
  if (name->isEmpty()) *name = moduleString(kNameString);
  return S_OK;
}

CInterfacePtr<IPlugInModule> CNativeFileStore::fileModule() const {
  CInterfacePtr<IPlugInModule> module;
  return stores_ && SUCCEEDED(stores_->GetModule(CLSID_WindowsFileStore, module.out())) ? module : nullptr;
}

CInterfacePtr<IAssetStore> CNativeFileStore::fileStore() const {
  bool active = false;
  if (const auto roles = stores_.as<IAssetStoreMgr7>()) {
    roles->GetModuleRole(CLSID_WindowsFileStore, ModuleRole::kStore, &active);
  } else if (stores_) {
    stores_->IsModuleActive(CLSID_WindowsFileStore, &active);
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
  if (const auto saved = packs::find<std::vector<uint8_t>>(destination, kReferenceKey)) {
    return SUCCEEDED(store->NewAssetRef(newMemoryStream(*saved), reference.out())) ? reference : nullptr;
  }
  const CXString path = packs::find<CXString>(destination, kPathKey).value_or(desktopFolder());
  CInterfacePtr<IAssetAccess> folder;
  if (FAILED(stores_->CreateFileAssetAccess(path, folder.out()))) return nullptr;
  return SUCCEEDED(store->CreateAssetRef(folder, reference.out())) ? reference : nullptr;
}

bool CNativeFileStore::chooseDestination(IPack* parameters) const {
  const auto store = fileStore();
  const auto stream = newMemoryStream();
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetRef> reference;
  if (!store || store->CanChooseAsset(access_flag::kFolder) != S_OK ||
      FAILED(store->ChooseAsset(access_flag::kFolder, moduleString(kChooseFolderString), folder.out())) ||
      FAILED(store->CreateAssetRef(folder, reference.out())) || FAILED(reference->SaveToPack(stream))) {
    return false;
  }
  const auto saved = streams::readAll(stream);
  const auto destination = saved ? packs::record(kReferenceKey, *saved, kDisplayKey, locationOf(reference)) : nullptr;
  return destination && packs::put(parameters, kDestinationKey, destination.get());
}

HRESULT CNativeFileStore::GetDialogFlags(uint32_t* flags) {
  const auto store = fileStore();
  *flags = store && store->CanChooseAsset(access_flag::kFolder) == S_OK;
  return S_OK;
}

HRESULT CNativeFileStore::EditParameters(IPackSDK* source, IPackSDK* result) {
  return EditParametersWithCataloger(source, nullptr, result);
}

HRESULT CNativeFileStore::ChooseParameters(IPackSDK* source, IPackSDK* result) {
  const auto chosen = queryInterface<IPack>(result);
  return toResult(chosen && chooseDestination(chosen) &&
                  packs::put(chosen, kShowListKey, isSet(queryInterface<IPack>(source), kShowListKey)));
}

HRESULT CNativeFileStore::EditParametersWithCataloger(IPackSDK* source, IParametersDialog* cataloger,
                                                      IPackSDK* result) {
  const auto working = source ? packs::clone(queryInterface<IPack>(source)) : newRecordPack();
  if (!fileStore() || !result || !working) return E_FAIL;
  if (!editParameters(*this, cataloger, working)) return fail(Error::kUserCancel);
  const auto bytes = packs::bytes(working);
  return toResult(SUCCEEDED(result->setData(bytes.data(), static_cast<int32_t>(bytes.size()))));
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
  if (!copies) CAssetCollection2::CreateInstance(copies.out());
  int32_t count = 0;
  if (!destination || FAILED(destination->Resolve(resolve_flag::kMayAskUser, nullptr, folder.out())) ||
      !CopyAssetsIntoFolder(assets, folder, copies) || FAILED(copies->GetCount(&count))) {
    return E_FAIL;
  }
  if (count == 0) return S_OK;
  if (isSet(settings, kShowListKey)) showFileList(copies);
  if (cataloger && isSet(settings, kCatalogKey)) {
    const ErrorSilencer quiet;
    cataloger->RunAction(copies, packs::findPack(settings, kCatalogSettingsKey).as<IPackSDK>(), false, nullptr);
  }
  return S_OK;
}
