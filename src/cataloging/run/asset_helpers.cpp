#include "cataloging/run/asset_helpers.h"

#include <cerrno>
#include <mutex>
#include <sstream>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/file/volumes.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/asset_ref.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/medium_reference.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "model/fields/module_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/asset_files.h"
#include "platform/gui/composed_text.h"
#include "platform/system/file.h"
#include "platform/system/file_on_disk.h"

namespace cataloging {
namespace {

/// Nothing for what is no file of the file system.
std::optional<CXString> pathOf(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  return file && SUCCEEDED(file->GetPath(&path)) ? std::optional(path) : std::nullopt;
}

/// Such a catalog is carried from one computer to the next, or opened by several.
bool liesOnSharedDrive(ICatalog* catalog) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDatabase> database;
  CXString path;
  if (FAILED(catalog->getDatabase(database.out())) || FAILED(database->getFilePath(&path)) || path.isEmpty()) {
    return false;
  }
  // This is asked for each record, and takes as long as reading a small file.
  static std::mutex lock;
  static std::pair<CXString, DriveType> last;
  const std::scoped_lock guard(lock);
  if (last.first != path) last = {path, GetDriveType_Unicode(path)};
  return last.second == DriveType::kRemovable || last.second == DriveType::kRemote;
}

bool isShared(ICatalog* catalog) {
  bool served = false;
  return catalog && SUCCEEDED(catalog->getIsRemote(&served)) && (served || liesOnSharedDrive(catalog));
}

/// Whether `test` holds for a reference to the outermost file. It is asked up to the first one.
template <class Test>
bool anyOnMedium(IAsset* asset, const Test& test) {
  int32_t count = 0;
  if (FAILED(asset->GetRefCount(0, &count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetRef> reference;
    if (FAILED(asset->GetRef(0, index, reference.out()))) return false;
    if (const auto onMedium = reference.as<IMediumReference>(); onMedium && test(onMedium.get())) return true;
  }
  return false;
}

/// The first that a reference to the outermost file tells.
std::string textOnMedium(IAsset* asset, HRESULT (IMediumReference::*get)(std::string*)) {
  const ErrorSilencer quiet;
  std::string text;
  anyOnMedium(asset, [&](IMediumReference* reference) { return SUCCEEDED((reference->*get)(&text)) && !text.empty(); });
  return text;
}

std::string textOnMedium(CAppEnv* env, IAssetTag* record, HRESULT (IMediumReference::*get)(std::string*)) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) ? textOnMedium(asset, get) : std::string();
}

/// Whether the record's file still lies in its own place, to which the other path is a hard link. People replace equal
/// files by such links, to save room. Another spelling on a disk that takes any is none.
bool isLinkToOwnFile(CAppEnv* env, IAssetTag* record, const CXString& path) {
  const auto known = referencedFile(env, record);
  const auto own = known ? platform::realPath(known->path) : std::nullopt;
  const auto other = platform::realPath(nativePath(path));
  if (!own || !other || CXString(*own).equals(*other, kCompareIgnoreCase)) return false;
  const auto ownFile = platform::fileStatus(*own);
  const auto otherFile = platform::fileStatus(*other);
  return ownFile && otherFile && ownFile->isSameFile(*otherFile);
}

}  // namespace

std::optional<CXString> getAssetName(IAssetAccess* asset) {
  CXString name;
  const auto displayed = queryInterface<IAssetAccess2>(asset);
  if (!asset || FAILED(displayed ? displayed->GetCopyName(&name) : asset->GetName(&name))) return std::nullopt;
  return gui::composedText(name);
}

CInterfacePtr<IAsset> assetOf(CAppEnv* env, IAssetAccess* access) {
  CInterfacePtr<IAsset> asset;
  if (FAILED(env->assetStoreMgr->NewAsset(asset.out())) || FAILED(asset->SetFromAssetAccess(access))) return nullptr;
  return asset;
}

CInterfacePtr<IAssetAccess> accessOf(IAsset* asset, uint32_t flags) {
  CInterfacePtr<IAssetAccess> access;
  return asset && SUCCEEDED(asset->GetAssetAccess(flags, access.out())) ? access : nullptr;
}

CInterfacePtr<IAssetRef> innermostReference(CAppEnv* env, IAssetTag* record, CInterfacePtr<IAsset>* asset) {
  CInterfacePtr<IAssetRef> reference;
  int32_t levels = 0;
  if (SUCCEEDED(record->createAsset(env->assetStoreMgr, asset->out())) && SUCCEEDED((*asset)->GetLevelCount(&levels))) {
    (*asset)->GetRef(levels - 1, 0, reference.out());
  }
  return reference;
}

CInterfacePtr<IAssetAccess> accessOf(CAppEnv* env, IAssetTag* record, uint32_t flags) {
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) ? accessOf(asset, flags) : nullptr;
}

bool isSameAsset(IAssetAccess* a, IAssetAccess* b) {
  bool same = false;
  return a && b && SUCCEEDED(a->IsSameAsset(b, &same)) && same;
}

bool isPlainFile(IAssetAccess* asset) { return queryInterface<IWinFileAssetAccess>(asset) != nullptr; }

bool checkMayRead(IAssetAccess* asset) {
  const auto path = pathOf(asset);
  if (!path || asset->IsContainer() || platform::File::open(nativePath(*path), platform::FileAccess::kRead)) {
    return true;
  }
  return failToRead(asset, errno);
}

bool failToRead(IAssetAccess* asset, int reason) {
  if (isPendingError(Error::kUserCancel)) return false;
  const bool denied = reason == EACCES || reason == EPERM;
  const auto path = pathOf(asset);
  // What the readers have reported only follows from this.
  uerIgnoreError();
  return fail(denied ? CatalogingError::kFileUnreadable : CatalogingError::kReadingFailed,
              path ? *path : getAssetName(asset).value_or(CXString()), SystemError{reason});
}

std::optional<platform::FileStatus> fileStatusOf(IAssetAccess* asset) {
  const auto path = pathOf(asset);
  return path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
}

CInterfacePtr<IAssetParser> parserOf(CAppEnv* env, IAssetAccess* asset) {
  const auto stores = env->assetStoreMgr.as<IAssetStoreMgr2>();
  CInterfacePtr<IAssetParser> parser;
  if (SUCCEEDED(stores ? stores->GetAssetParser(asset, parser.out()) : asset->GetAssetParser(parser.out()))) {
    return parser;
  }
  return nullptr;
}

std::optional<std::vector<uint8_t>> saveAsset(IAsset* asset) {
  const auto stream = newMemoryStream();
  if (!asset || !stream || FAILED(asset->SaveToStream(stream))) return std::nullopt;
  return streams::readAll(stream);
}

CInterfacePtr<IAsset> loadAsset(CAppEnv* env, std::span<const uint8_t> reference) {
  const auto stream = newMemoryStream(reference);
  CInterfacePtr<IAsset> asset;
  if (!stream || FAILED(env->assetStoreMgr->NewAsset(asset.out())) || FAILED(asset->LoadFromStream(stream))) {
    return nullptr;
  }
  return asset;
}

void nameDiskIn(ICatalog* catalog, IAsset* asset) {
  const ErrorSilencer quiet;
  if (!asset || !catalog) return;
  anyOnMedium(
      asset, [shared = isShared(catalog)](IMediumReference* reference) { return FAILED(reference->NameDisk(shared)); });
}

CInterfacePtr<IAsset> nextAssetOf(CAppEnv* env, IAssetTag* record, IAssetAccess* access) {
  auto asset = assetOf(env, access);
  const ErrorSilencer mayHaveNone;
  CInterfacePtr<IAsset> former;
  if (!asset || FAILED(record->createAsset(env->assetStoreMgr, former.out()))) return asset;
  anyOnMedium(former, [&, catalog = catalogOf(record)](IMediumReference* known) {
    return anyOnMedium(asset, [&](IMediumReference* reference) {
      if (catalog) reference->NameDisk(isShared(catalog), known);
      return reference->KeepOwnersPlace(known) == S_OK;
    });
  });
  return asset;
}

bool setReference(IAssetTag* record, IAsset* asset, IAssetTag* container) {
  if (!asset) return false;
  nameDiskIn(catalogOf(record), asset);
  const auto nested = container ? queryInterface<IAssetTag2>(record) : nullptr;
  return SUCCEEDED(nested ? nested->setAssetWithRecord(asset, container) : record->setAsset(asset));
}

void takeOverReference(CAppEnv* env, IAssetTag* record) {
  const ErrorSilencer mayHaveNone;
  CInterfacePtr<IAsset> asset;
  if (FAILED(record->createAsset(env->assetStoreMgr, asset.out()))) return;
  bool hasChanged = false;
  anyOnMedium(asset, [&, shared = isShared(catalogOf(record))](IMediumReference* reference) {
    hasChanged |= reference->TakeOver(shared) == S_OK;
    return false;
  });
  if (hasChanged) record->setAsset(asset);
}

bool followMedium(CAppEnv* env, IAssetTag* record, IAssetAccess* file, bool learnsContents) {
  const ErrorSilencer quiet;
  const auto access = queryInterface<IWinFileAssetAccess>(file);
  CXString path;
  CInterfacePtr<IAsset> asset;
  if (!access || FAILED(access->GetPath(&path)) || FAILED(record->createAsset(env->assetStoreMgr, asset.out()))) {
    return false;
  }
  const bool shared = isShared(catalogOf(record));
  const bool isElsewhere = anyOnMedium(asset, [&](IMediumReference* reference) {
    bool same = true;
    return (SUCCEEDED(reference->DescribesMediumOf(path, shared, &same)) && !same) ||
           (learnsContents && reference->KnowsContentsOf(path) == S_FALSE);
  });
  return isElsewhere && !isLinkToOwnFile(env, record, path) &&
         setReference(record, nextAssetOf(env, record, file), nullptr);
}

bool isOfOtherMoment(CAppEnv* env, IAssetTag* record, const std::string& path, media::Clocks clocks) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) &&
         anyOnMedium(asset, [path = CXString(path), clocks](IMediumReference* reference) {
           bool isOther = false;
           return SUCCEEDED(reference->IsOfOtherMoment(path, clocks, &isOther)) && isOther;
         });
}

bool isSameOrEdited(CAppEnv* env, IAssetTag* record, IAssetAccess* file) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  if (!path) return false;
  const std::string moment = momentOf(env, record);
  const bool isNamed =
      textOf(queryInterface<IAssetInformation>(record), record_field_uid::kAssetName) == getAssetName(file);
  if (isNamed && !moment.empty() && media::areOfOneMoment(moment, media::photoMomentOf(nativePath(*path)))) return true;
  return holdsContentsOf(env, record, nativePath(*path)).value_or(false);
}

std::string momentOf(CAppEnv* env, IAssetTag* record) {
  return textOnMedium(env, record, &IMediumReference::GetMoment);
}

std::string originOf(CAppEnv* env, IAssetTag* record) {
  return textOnMedium(env, record, &IMediumReference::GetOrigin);
}

std::string originOf(IAsset* document) { return textOnMedium(document, &IMediumReference::GetOrigin); }

std::string placeOnMedium(CAppEnv* env, IAssetTag* record) {
  return textOnMedium(env, record, &IMediumReference::GetPlace);
}

std::string identityOf(CAppEnv* env, IAssetTag* record) {
  return textOnMedium(env, record, &IMediumReference::GetIdentity);
}

std::string identityOf(IAsset* fileOrFolder) { return textOnMedium(fileOrFolder, &IMediumReference::GetIdentity); }

bool hasGone(CAppEnv* env, IAssetTag* record) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAsset> asset;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, asset.out())) &&
         anyOnMedium(asset, std::mem_fn(&IMediumReference::HasGone));
}

std::string contentsOf(CAppEnv* env, IAssetTag* record, bool areFormer) {
  const auto get = areFormer ? &IMediumReference::GetFormerContents : &IMediumReference::GetContents;
  std::istringstream known(textOnMedium(env, record, get));
  platform::FileStatus file;
  std::string mark;
  known >> file.modified.seconds >> file.modified.nanoseconds >> file.size >> mark;
  const bool isRead =
      known && KnownState(env, catalogOf(record), queryInterface<IAssetInformation>(record)).isCurrent(file);
  return isRead ? std::to_string(file.size) + ' ' + mark : std::string();
}

std::optional<bool> holdsContentsOf(CAppEnv* env, IAssetTag* record, const std::string& path) {
  const std::string known = contentsOf(env, record);
  const std::string former = known.empty() ? contentsOf(env, record, /*areFormer=*/true) : std::string();
  if (known.empty() && former.empty()) return std::nullopt;
  const std::string present = known.empty() ? platform::formerContentsOnDisk(path) : platform::contentsOnDisk(path);
  return present.empty() ? std::nullopt : std::optional(present == known + former);
}

bool hasOtherNumber(CAppEnv* env, IAssetTag* record, const std::string& path) {
  const std::string known = identityOf(env, record);
  const std::string present = known.empty() ? std::string() : platform::lastingIdentityOnDisk(path);
  return !present.empty() && present != known;
}

bool isSameFile(IAsset* asset, IAsset* other) {
  const ErrorSilencer quiet;
  const auto identity = [](IAsset* of) {
    int32_t levels = 0;
    const bool isFile = SUCCEEDED(of->GetLevelCount(&levels)) && levels == 1;
    return isFile ? textOnMedium(of, &IMediumReference::GetIdentity) : std::string();
  };
  return saveAsset(asset) == saveAsset(other) || (!identity(asset).empty() && identity(asset) == identity(other));
}

std::optional<int32_t> integerOption(CAppEnv* env, const GUID& option) {
  int32_t value = 0;
  if (FAILED(env->options->getOptionIntegerValue(option, &value))) return std::nullopt;
  return value;
}

bool hasField(ITableLayout* layout, const GUID& field) {
  bool exists = false;
  return SUCCEEDED(layout->hasField(field, &exists)) && exists;
}

bool isIndexed(ITableLayout* layout, const GUID& field) {
  int32_t kind = 0;
  return hasField(layout, field) && SUCCEEDED(layout->getIndexKind(field, &kind)) && (kind & index_bits::kWholeValue);
}

bool wants(IAssetInformation* record, const GUID& field) {
  bool available = false;
  return SUCCEEDED(record->isFieldAvailable(field, &available)) && available;
}

bool hasValue(IAssetInformation* record, const GUID& field) {
  bool present = false;
  return wants(record, field) && SUCCEEDED(record->hasValue(field, &present)) && present;
}

std::vector<int32_t> categoriesOf(IAssetTagCategories* record) {
  int32_t count = 0;
  if (!record || FAILED(record->countCategories(&count))) return {};
  std::vector<int32_t> categories;
  for (int32_t index = 0; index < count; ++index) {
    if (int32_t id = 0; SUCCEEDED(record->getCategoryID(index, &id))) categories.push_back(id);
  }
  return categories;
}

bool isInCategory(IAssetTagCategories* record, int32_t category) {
  return std::ranges::count(categoriesOf(record), category) > 0;
}

std::optional<CXString> textOf(IAssetInformation* record, const GUID& field) {
  CXString text;
  if (!hasValue(record, field) || FAILED(record->getString(field, &text))) return std::nullopt;
  return text;
}

int32_t idOf(IAssetTag* record) {
  int32_t id = IAssetTag::kNewRecord;
  record->getRecordID(&id);
  return id;
}

bool wasDeletedMeanwhile() {
  if (!meansNoSuchRecord(pendingErrorCode())) return false;
  uerIgnoreError();
  return true;
}

HostModuleScope::HostModuleScope(IAssetInformationSrc2* tag) : tag_(tag) {
  tag->getSource(&module_, fields_.out());
  CInterfacePtr<IFieldSupport> own;
  duGetFieldSupport(LayoutKind::kRecords, own.out());
  tag->setSource(kCatalogerModule, own);
}

}  // namespace cataloging
