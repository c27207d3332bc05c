/*
 * Wraps an asset of a store, such as a file, a folder or something behind a URL, for use within a
 * session. Most methods fetch the store's object through `access()`, which reports an error once
 * there is none, and turn its result codes into true or false. Containers, children and
 * enumerations are handed out as new objects that carry on the permission to delete. Renaming does
 * the most work: it takes side files along and backs out of names under which files would be mixed
 * up. An object must be initialized first, and `reset` ends its use.
 */
#include "cataloging/assets/asset.h"

#include "base/file/companions.h"
#include "base/file/path.h"
#include "cataloging/assets/asset_enumeration.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/environments.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/assets/network_stores.h"
#include "interfaces/users/permission_names.h"
#include "model/record/new_object.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/xmp_files.h"
#include "platform/system/file_system.h"
#include "services/classes_error.h"
#include "services/streams/data_stream.h"

namespace {

// Case matters, and only these two schemes count; any other text is read as an asset reference.
bool isURL(std::u16string_view text) { return text.starts_with(u"ftp://") || text.starts_with(u"http://"); }

CInterfacePtr<IAssetAccess> accessFromURL(CAppEnv* env, const CXString& url) {
  const auto store = cataloging::getEnabledModule(env, CLSID_URLAssetStore, ModuleRole::kStore).as<IAssetStore>();
  CInterfacePtr<IAssetAccess> access;
  // The access is made empty and gets its address afterwards. If the store does not take the
  // address, the half-made access is dropped.
  if (!store || FAILED(store->CreateAssetAccess(IURLAssetAccess::kIID, 0, access.out()))) return nullptr;
  const auto address = access.as<IURLAssetAccess2>();
  return address && SUCCEEDED(address->SetURL(url)) ? access : nullptr;
}

/// A side file is the asset's own when its name is the asset's with one further extension. An XMP file may describe
/// other assets too, which keep it.
void renameSideFile(CAppEnv* env, IAssetAccess* folder, IAssetAccess* file, const CXString& formerName,
                    const CXString& newName) {
  const auto renamable = queryInterface<IAssetAccess4>(file);
  const bool isXmp = isXmpFile(file);
  CXString name;
  // For "a.tif" the file "a.tif.txt" follows, while "a.txt" does not. XMP files are let through
  // whatever their name, and `companionName` decides about them.
  if (!renamable || FAILED(file->GetName(&name)) || !(isXmp || name.startsWith(formerName + u'.'))) return;
  const CXString companion = companionName(name, formerName, newName);
  if (companion == name) return;
  const bool isThere = findSameXmpFile(folder, companion, file) != nullptr;
  // The asset bears its new name by now, so an XMP file that still describes something is needed
  // by others. They keep it, and the asset gets a copy.
  if (isXmp && XmpFileUse().describesAny(file)) {
    if (!isThere) copyUnderName(env, folder, companion, file);
  } else if (isThere) {
    // A counterpart already lies under the new name, so the one under the former name is left
    // over.
    file->Delete();
  } else {
    renamable->Rename(companion, false);
  }
}

/// Whether the asset's XMP file, which is to follow it to its new name, would describe another picture there too.
bool wouldDescribeStranger(IAssetAccess* xmpFile, const CXString& formerName, const CXString& newName) {
  const ErrorSilencer quiet;
  // Only a local XMP file can be checked by its path; for anything else the answer is false.
  const auto path = isXmpFile(xmpFile) ? localFilePath(xmpFile) : std::nullopt;
  CXString name;
  if (!path || FAILED(xmpFile->GetName(&name))) return false;
  const std::string from = nativePath(*path);
  const std::string folder = platform::parentPath(from);
  const std::string to = platform::joinPath(folder, nativePath(osFileSpec(companionName(name, formerName, newName))));
  // One that is there already has been looked at.
  if (platform::exists(to)) return false;
  // Asks for the assets that an XMP file at the new path would describe. The renamed asset itself,
  // folders, and pictures that the file's text leaves out are no strangers. A file that can't be
  // read counts as empty text.
  const auto assets = XmpFileUse().assetsOf(to);
  return assets && std::ranges::any_of(*assets, [&](const std::string& other) {
           return osFileSpec(other) != newName && !platform::isFolder(platform::joinPath(folder, other)) &&
                  !leavesOut(platform::readFile(from).value_or(std::string()), other);
         });
}

// That `CreateChild` succeeds is taken as proof that the child is there; a failure is expected and
// kept quiet. Without a folder nothing is found.
bool hasChild(IAssetAccess* folder, const CXString& name) {
  const ErrorSilencer quiet;
  AssetPtr child;
  return folder && SUCCEEDED(folder->CreateChild(kFileAssetType, name, 0, child.out()));
}

/// "b.tif", then "b (1).tif" and so on.
CXString variantOf(const CXString& name, int32_t number) {
  // Without a dot `rfind` gives the largest number, which `min` cuts to the length, so "b" becomes
  // "b (1)". Only the last dot counts: "a.b.tif" becomes "a.b (1).tif".
  const size_t dot = std::min(name.view().rfind(u'.'), name.view().size());
  return CXString(name.view().substr(0, dot)) + u" (" + CXString(number) + u')' + CXString(name.view().substr(dot));
}

}  // namespace

CAsset::CAsset() : CObjectHeap("Asset") {}

CAsset::~CAsset() = default;

bool CAsset::initialize(IRef* parent, CPictaraSession* session, IAssetAccess* access, bool mayDelete) {
  session_.set(session);
  access_.set(access);
  parent_.set(parent);
  mayDelete_ = mayDelete;
  handlingSet_.clear();
  return true;
}

bool CAsset::initialize(IRef* parent, CPictaraSession* session, const CXString& reference, const CXString& handlingSet,
                        bool mayDelete) {
  // This call clears `handlingSet_`, so the set must be assigned after it, and both must be done
  // before `environment()` is asked.
  initialize(parent, session, nullptr, mayDelete);
  handlingSet_ = handlingSet;
  CAppEnv* env = environment();
  if (!env) return false;
  access_.set(isURL(reference) ? accessFromURL(env, reference) : cataloging::accessFromString(env, reference));
  return access_.peek() || fail(Error::kBadArgument);
}

// Lets go of everything held; from then on the methods that need the asset fail with
// `kFileNotFound`.
void CAsset::reset() {
  access_.take();
  parent_.take();
  session_.take();
}

CInterfacePtr<IAssetAccess> CAsset::access() const {
  auto asset = access_.get();
  if (!asset) reportError(Error::kFileNotFound);
  return asset;
}

CAppEnv* CAsset::environment() const { return cataloging::environmentOf(session_.get(), handlingSet_); }

// The new object has this one as its parent and shares its session.
bool CAsset::wrap(IAssetAccess* access, bool mayDelete, CAsset** asset) {
  return newInitialized(asset, this, session_.get(), access, mayDelete);
}

bool CAsset::getPictaraSession(CPictaraSession** session) const {
  // Asking for the access first makes this fail on an object that has been reset.
  return access() && shareRef(session_.get(), session);
}

bool CAsset::getParent(IRef** parent) const { return shareRef(parent_.get(), parent); }

// Follows the address of the access object and not the file, so two objects for one file may
// differ here though `isSameAsset` finds them equal. Without an access the value is 13.
uint32_t CAsset::hashCode() const {
  return 17 * static_cast<uint32_t>(reinterpret_cast<uintptr_t>(access_.peek())) + 13;
}

bool CAsset::getNameInContainer(CXString* name) const {
  const auto asset = access();
  return asset && SUCCEEDED(asset->GetName(name));
}

bool CAsset::getOriginalName(CXString* name) const {
  const auto asset = access();
  return asset && cataloging::getStoredName(asset, name);
}

bool CAsset::getFileNameExtension(CXString* extension) const {
  const auto asset = access();
  return asset && SUCCEEDED(asset->GetExtension(extension));
}

bool CAsset::getMacFileInfo(CXString* type, CXString* creator) const {
  const auto asset = access();
  return asset && SUCCEEDED(asset->GetMacTypeCreator(type, creator));
}

bool CAsset::getAssetDates(uint32_t* created, uint32_t* modified) const {
  const auto asset = access();
  return asset && SUCCEEDED(asset->GetDates(created, modified));
}

bool CAsset::hasDataStream(bool* has) const {
  const auto asset = access();
  if (!asset) return false;
  *has = !asset->IsContainer();
  return true;
}

bool CAsset::isSameAsset(const CAsset* other, bool* same) const {
  const auto asset = access();
  const auto second = other->access();
  return asset && second && SUCCEEDED(asset->IsSameAsset(second, same));
}

bool CAsset::getFilePath(CXString* path) const {
  // Cleared first, so the path is empty when there is no asset or it is no file.
  path->clear();
  const auto asset = access();
  if (!asset) return false;
  if (const auto file = asset.as<IWinFileAssetAccess>()) return SUCCEEDED(file->GetPath(path));
  CXString name;
  asset->GetName(&name);
  return fail(AssetError::kNotAFile, name);
}

bool CAsset::openStream(bool data, StreamMode mode, CDataStream** stream) const {
  const auto asset = access();
  CInterfacePtr<IDataStream> opened;
  if (!asset || FAILED(data ? asset->OpenDataStream(mode, opened.out()) : asset->OpenForkStream(mode, opened.out()))) {
    // Whatever the reason, a stream that can't be opened is reported as a missing file.
    return fail(Error::kFileNotFound);
  }
  auto wrapper = makeObject<CDataStream>();
  wrapper->initialize(session_.get(), opened);
  return giveRef(std::move(wrapper), stream);
}

bool CAsset::deleteAsset() {
  const auto asset = access();
  if (!asset) return false;
  // The permission is checked before the store is touched. Its lack and a failed deletion give
  // different errors.
  if (!mayDelete_) return fail(ClassesError::kPermissionDenied, permission::kDeleteAssets);
  return SUCCEEDED(asset->Delete()) || fail(ClassesError::kDoesNotApply);
}

bool CAsset::copyFrom(const CAsset* source) {
  const auto asset = access();
  const auto original = source->access();
  return asset && original && SUCCEEDED(asset->CopyFrom(original));
}

// Renames first and looks for clashes afterwards, as the side files under a name can be seen only
// once the asset bears it. A clash leads to a numbered variant with `makeUnique`, otherwise back
// to the former name.
bool CAsset::rename(const CXString& name, bool makeUnique) {
  const auto renamable = access().as<IAssetAccess4>();
  CXString formerName;
  if (!renamable || name.isEmpty() || !getNameInContainer(&formerName)) return fail(ClassesError::kDoesNotApply, name);
  CXString storedName;
  if (!getOriginalName(&storedName)) return false;
  if (storedName == name) return true;

  CAppEnv* const env = environment();
  // Gathered before the rename, because afterwards the search would go by the new name and miss
  // them.
  const auto sideFiles = env ? sideFilesOf(env, access(), Modules::kAll) : std::vector<AssetPtr>();
  if (FAILED(renamable->Rename(name, makeUnique))) return false;
  // A side file that waits under the new name describes something else.
  const auto meetsForeignFile = [&] {
    CXString newName;
    // There are two ways to clash: a side file that was not the asset's before is found under the
    // new name, or the asset's own XMP file would describe another picture there.
    return env &&
           (std::ranges::any_of(sideFilesOf(env, access(), Modules::kAll),
                                [&](IAssetAccess* file) { return isForeignSideFile(file, access(), sideFiles); }) ||
            (getNameInContainer(&newName) && std::ranges::any_of(sideFiles, [&](IAssetAccess* file) {
               return wouldDescribeStranger(file, formerName, newName);
             })));
  };
  AssetPtr folder;
  access()->GetContainer(folder.out());
  // The test runs again after each rename. If "b.tif" clashes, "b (1).tif" is tried, then "b
  // (2).tif"; the variants are built from the wanted name, not from the last attempt.
  for (int32_t number = 1; meetsForeignFile() || (makeUnique && bearsNameOfOtherPhoto(access())); ++number) {
    const CXString variant = variantOf(name, number);
    // The asset has not moved, so the condition still holds and the next number follows.
    if (makeUnique && hasChild(folder, variant)) continue;
    if (makeUnique && SUCCEEDED(renamable->Rename(variant, false))) continue;
    {
      const ErrorSilencer quiet;
      // Puts the former name back, quietly, so that the error of the clash is the one that counts.
      renamable->Rename(formerName, false);
    }
    return makeUnique ? false : fail(Error::kFileExists, name);
  }
  // The asset itself is renamed by now. Trouble with a side file is neither reported nor does it
  // change the result.
  const ErrorSilencer quiet;
  CXString newName;
  // Read back, since the name may be a variant and not the one asked for.
  if (!getNameInContainer(&newName)) return true;
  for (const auto& file : sideFiles) renameSideFile(env, folder, file, formerName, newName);
  return true;
}

bool CAsset::copyIntoNewChild(IAssetAccess* source, CAsset** created) {
  const auto container = access();
  CInterfacePtr<IAssetAccess> child;
  if (!container || !source || FAILED(container->CopyInto(kFileAssetType, 0, source, child.out()))) return false;
  // Whoever has created the child may delete it, whatever this object's own permission is.
  if (SUCCEEDED(child->CopyFrom(source))) return wrap(child, true, created);
  // A child that could not be filled is taken away again.
  child->Delete();
  return false;
}

bool CAsset::createSubAsset(const CAsset* source, CAsset** created) {
  // A source without an access gives null, which `copyIntoNewChild` refuses.
  return copyIntoNewChild(source->access(), created);
}

bool CAsset::createSubAsset(const StreamAssetDescription& description, CAsset** created) {
  CAppEnv* env = access() ? environment() : nullptr;
  CInterfacePtr<IAssetAccess> source;
  return env && SUCCEEDED(env->assetStoreMgr->CreateStreamAssetAccess(description, source.out())) &&
         copyIntoNewChild(source, created);
}

bool CAsset::getContainer(CAsset** container) {
  *container = nullptr;
  const auto asset = access();
  CInterfacePtr<IAssetAccess> found;
  // An asset that lies in no container is no failure: the result is true and `container` stays
  // null.
  return asset && SUCCEEDED(asset->GetContainer(found.out())) && (!found || wrap(found, mayDelete_, container));
}

bool CAsset::getSubAssets(CAssetEnumeration** assets) {
  const auto asset = access();
  if (!asset) return false;
  CAppEnv* env = environment();
  const auto stores = env ? env->assetStoreMgr.as<IAssetStoreMgr2>() : nullptr;
  CInterfacePtr<IAssetParser> parser;
  // The store manager's parser is preferred; the asset's own is used if there is no environment or
  // the manager lacks the newer interface.
  if (FAILED(stores ? stores->GetAssetParser(asset, parser.out()) : asset->GetAssetParser(parser.out()))) {
    return fail(ClassesError::kDoesNotApply);
  }
  return newInitialized(assets, session_.get(), parser, mayDelete_);
}

bool CAsset::getSubAssetByName(const CXString& name, CAsset** asset) {
  const auto container = access();
  CInterfacePtr<IAssetAccess> child;
  // Unlike a newly created child, one found by name gets only the permission that this object has.
  return container && SUCCEEDED(container->CreateChild(kFileAssetType, name, 0, child.out())) &&
         wrap(child, mayDelete_, asset);
}
