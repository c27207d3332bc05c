/*
 * Gathers the files that go with an asset by asking plug-in modules, makes and fills copies in
 * containers, and turns the references saved in catalog records into paths. The module look-ups
 * treat a missing module, a missing interface and a failed call alike, as nothing found. Copying
 * takes two steps, an empty counterpart and then its data, and a file whose second step fails is
 * deleted again. Paths of records start from the references at level 0, the outermost, to which
 * deeper levels add the names of members.
 */
#include "operations/selection/asset_files.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/file/path.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/central_location.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/medium_reference.h"
#include "interfaces/assets/opi_processor.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/network/user_info.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/users/permission_names.h"
#include "model/session/app_env.h"
#include "operations/saving/metadata_modules.h"
#include "services/permissions/permission_helper.h"
#include "services/values/asset_collections.h"

namespace {

// With `kAll` the module is fetched without asking whether it is enabled in this role. A disabled
// one leaves the pointer null, so callers test the interface they query from it.
CInterfacePtr<IPlugInModule> moduleFor(CAppEnv* env, const CLSID& id, ModuleRole role, Modules modules) {
  CInterfacePtr<IPlugInModule> module;
  if (modules == Modules::kAll || isModuleEnabled(env->assetStoreMgr, id, role)) {
    env->assetStoreMgr->GetModule(id, module.out());
  }
  return module;
}

std::vector<CLSID> bridgeCandidates(IAssetStoreMgr* stores) {
  std::vector<CLSID> ids;
  int32_t count = 0;
  stores->GetModuleCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    if (CLSID id; SUCCEEDED(stores->GetModuleClassID(index, &id))) ids.push_back(id);
  }
  // The sort key is the position in `kSideFileBridges`, and modules not listed there share its
  // end. Being stable, the sort keeps those in the store's order: X, XMP bridge, Y, tag bridge
  // become tag bridge, XMP bridge, X, Y.
  std::ranges::stable_sort(ids, {}, [](const CLSID& id) { return std::ranges::find(kSideFileBridges, id); });
  return ids;
}

// Prefers the newer interface, which can name several files, and falls back to the one that names
// a single file. Modules that are no bridges answer neither and add nothing.
std::vector<AssetPtr> sideFilesOf(CAppEnv* env, const CLSID& bridge, IAssetAccess* asset, Modules modules) {
  const auto external = moduleFor(env, bridge, ModuleRole::kBridge, modules).as<IExternalMetadata>();
  if (const auto several = external.as<IExternalMetadata2>()) {
    const auto found = makeObject<CAssetCollection2>();
    int32_t count = 0;
    several->GetMetadataAssets(asset, found);
    found->GetCount(&count);
    std::vector<AssetPtr> files(count);
    for (int32_t index = 0; index < count; ++index) found->GetItem(index, files[index].out());
    return files;
  }
  AssetPtr file;
  return external && SUCCEEDED(external->GetMetadataAsset(asset, file.out())) ? std::vector{file}
                                                                              : std::vector<AssetPtr>();
}

// Needs a catalog. One that succeeds but has no user object still gets its copy, with an empty
// user name; a failed query makes none.
AssetPtr createOnServer(IRemoteAssetContainer* container, IAssetAccess* source, ICatalog* catalog) {
  CInterfacePtr<IUserInfo> user;
  CXString name;
  if (FAILED(catalog->getUserInfo(user.out())) || (user && FAILED(user->getUserName(&name)))) return nullptr;
  AssetPtr created;
  return SUCCEEDED(container->CopyIntoAsUser(kFileAssetType, 0, source, name, created.out())) ? created : nullptr;
}

/// Of a reference that was made on another system: "D:\Photos\a.jpg" or "Disk:Photos:a.jpg".
CXString withSlashes(const CXString& path) {
  if (path.startsWith("/")) return path;
  std::u16string present(path.view());
  // A backslash anywhere marks a Windows path, whose colon after the drive must stay:
  // "D:\Photos\a.jpg" becomes "D:/Photos/a.jpg". Without one, the colons are the separators:
  // "Disk:Photos:a.jpg" becomes "Disk/Photos/a.jpg".
  std::ranges::replace(present, path.contains(u"\\") ? u'\\' : u':', u'/');
  return present;
}

}  // namespace

AssetPtr convertAssetWithModule(CAppEnv* env, const CLSID& module, IAssetAccess* asset, const CXString& conversion,
                                Modules modules) {
  const ErrorSilencer quiet;
  const auto converter = moduleFor(env, module, ModuleRole::kProcessor, modules).as<IAssetConvert>();
  AssetPtr result;
  return converter && SUCCEEDED(converter->Convert(asset, 0, conversion, result.out())) ? result : nullptr;
}

AssetPtr getOPIFileOffline(CAppEnv* env, IAsset* asset, const CXString& conversion) {
  const ErrorSilencer quiet;
  const auto opi =
      moduleFor(env, CLSID_OPIConverter, ModuleRole::kProcessor, Modules::kActive).as<IOPIAssetProcessor>();
  AssetPtr result;
  return opi && SUCCEEDED(opi->GetOPIFileOffline(asset, conversion, 0, result.out())) ? result : nullptr;
}

// Plates that cannot be had are left out, so the index does not tell the colour: without magenta,
// yellow is at 1.
std::vector<AssetPtr> colorPlatesOf(CAppEnv* env, IAssetAccess* asset, Modules modules) {
  std::vector<AssetPtr> plates;
  for (const char16_t* conversion : conversion_name::kGetPlates) {
    if (auto plate = convertAssetWithModule(env, CLSID_DCSConverter, asset, conversion, modules))
      plates.push_back(plate);
  }
  return plates;
}

// Compares the assets and not the pointers, as two modules may hand out different objects for one
// file. A comparison that fails counts as different, so a file is rather listed twice than lost.
bool isAmong(IAssetAccess* file, std::span<const AssetPtr> files) {
  return std::ranges::any_of(files, [file](const AssetPtr& other) {
    bool same = false;
    return SUCCEEDED(other->IsSameAsset(file, &same)) && same;
  });
}

std::vector<AssetPtr> sideFilesOf(CAppEnv* env, IAssetAccess* asset, Modules modules) {
  const ErrorSilencer quiet;
  std::vector<AssetPtr> files;
  for (const CLSID& bridge : bridgeCandidates(env->assetStoreMgr)) {
    for (const AssetPtr& file : sideFilesOf(env, bridge, asset, modules)) {
      // A file that several bridges name keeps the place of the first, which is why the order of
      // the candidates matters.
      if (!isAmong(file, files)) files.push_back(file);
    }
  }
  return files;
}

std::vector<AssetPtr> relatedFilesOf(CAppEnv* env, IAssetAccess* asset, Modules modules) {
  const ErrorSilencer quiet;
  auto files = colorPlatesOf(env, asset, modules);
  for (const AssetPtr& file : sideFilesOf(env, asset, modules)) {
    if (!isAmong(file, files)) files.push_back(file);
  }
  return files;
}

AssetPtr createContainedAsset(IAssetAccess* container, IAssetAccess* source, ICatalog* catalog,
                              bool withSourceContainer) {
  // On this branch `withSourceContainer` has no effect. Without a catalog there is no user to
  // name, and a remote container is treated like any other.
  if (const auto remote = queryInterface<IRemoteAssetContainer>(container); remote && catalog) {
    return createOnServer(remote, source, catalog);
  }
  AssetPtr folder = container;
  if (withSourceContainer) {
    const ErrorSilencer quiet;
    AssetPtr sourceFolder;
    AssetPtr replica;
    // Success codes other than `S_OK` do not count as having a folder. If there is none or its
    // replica fails, the asset goes directly into the container, and no error is reported for
    // that.
    if (source->GetContainer(sourceFolder.out()) == S_OK &&
        SUCCEEDED(container->CopyInto(kFileAssetType, 0, sourceFolder, replica.out()))) {
      folder = replica;
    }
  }
  AssetPtr created;
  return SUCCEEDED(folder->CopyInto(kFileAssetType, 0, source, created.out())) ? created : nullptr;
}

AssetPtr copyAssetInto(IAssetAccess* container, IAssetAccess* source, ICatalog* catalog, bool withSourceContainer) {
  const AssetPtr copy = createContainedAsset(container, source, catalog, withSourceContainer);
  // Returns a null copy as well as a filled one; what goes on from here exists but lacks its data.
  if (!copy || SUCCEEDED(copy->CopyFrom(source))) return copy;
  // A folder may have been there before, with other files in it.
  if (!copy->IsContainer()) discardAsset(copy);
  return nullptr;
}

void discardAsset(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  if (asset) asset->Delete();
}

bool checkTransferPermission(CPictaraSession* session, IAssetTag* record, IAssetAccess* asset) {
  // Assets without versions pass before session and record are looked at.
  return !queryInterface<IAssetAccessVersions>(asset) ||
         CPermissionHelper::checkPermission(session, record, permission::kTransferAssets);
}

std::optional<osFileSpec> localFilePath(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  osFileSpec path;
  if (!file || FAILED(file->GetPath(&path))) return std::nullopt;
  return path;
}

std::optional<ReferencedFile> referencedFile(CAppEnv* env, IAssetTag* record) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  int32_t levels = 0;
  // A file inside another one has two levels or more, and its outermost path would name the holder
  // instead.
  const bool isFile = SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) &&
                      SUCCEEDED(asset->GetLevelCount(&levels)) && levels == 1;
  return isFile ? outermostFile(asset) : std::nullopt;
}

std::string recordedPath(CAppEnv* env, IAssetTag* record, const CXString& assetName) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  int32_t levels = 0;
  const auto file =
      SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) && SUCCEEDED(asset->GetLevelCount(&levels))
          ? outermostFile(asset)
          : std::nullopt;
  if (!file) return {};
  // For "b.jpg" in "/Photos/a.zip" on the medium "Card" this gives "Card:/Photos/a.zip", and the
  // loop makes it "Card:/Photos/a.zip/b.jpg". The colon is there even when the medium is empty.
  std::string path = file->medium + ':' + file->path;
  for (int32_t level = 1; level < levels; ++level) {
    CInterfacePtr<IAssetRef> reference;
    CXString kind;
    CXString member;
    if (FAILED(asset->GetRef(level, 0, reference.out())) || FAILED(reference->GetDisplayName(&kind, &member))) {
      // A path cut short here would name the holder, so one unreadable level voids it all.
      return {};
    }
    path += '/' + member.toUtf8();
  }
  return path.ends_with('/' + assetName.toUtf8()) ? path : std::string();
}

// Takes the first file reference that knows its medium. Failing that, the first file reference of
// all serves, with an empty medium; unreadable ones and other kinds are passed over.
std::optional<ReferencedFile> outermostFile(IAsset* asset) {
  int32_t count = 0;
  std::optional<ReferencedFile> file;
  if (FAILED(asset->GetRefCount(0, &count))) return std::nullopt;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetRef> reference;
    CXString kind;
    CXString path;
    if (FAILED(asset->GetRef(0, index, reference.out())) || !reference.as<IWinFileAssetRef>() ||
        FAILED(reference->GetDisplayName(&kind, &path))) {
      continue;
    }
    // Others may come first, which tell where the file lies for another system.
    const auto onMedium = reference.as<IMediumReference>();
    CXString medium;
    if (onMedium) onMedium->GetMedium(&medium);
    if (onMedium || !file) file = ReferencedFile{nativePath(withSlashes(path)), medium.toUtf8()};
    if (onMedium) break;
  }
  return file;
}

std::optional<ReferencedFile> outermostFile(CAppEnv* env, IAssetTag* record) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) ? outermostFile(asset) : std::nullopt;
}
