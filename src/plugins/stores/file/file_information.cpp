/*
 * Fills a catalog record with what the disk tells about a file. For a path it writes the location
 * first, then sizes, dates and identifiers, then Mac data, and at last files the record under
 * categories that mirror the folders. The location is written even if the file's state cannot be
 * read, so such a record still says where the file should be. An asset served from elsewhere
 * brings its own state, and just size, modification date and the identifier made from it are taken
 * over.
 */
#include "plugins/stores/file/file_information.h"

#include <algorithm>

#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/category_information.h"
#include "interfaces/catalog/category_list.h"
#include "interfaces/fields/common_fields.h"
#include "platform/gui/composed_text.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/mac/mac_data.h"
#include "plugins/sdk/mac/volume_table.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/stores/file/store_context.h"

using namespace record_field_uid;
using namespace store_field;

namespace {

// The same values again, for catalogs whose layout has a field for each platform.
constexpr GUID kPlatformServerName = "AF4B2E1E-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr GUID kPlatformVolumeName = "AF4B2E1F-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr GUID kPlatformFolderName = "AF4B2E20-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr GUID kPlatformFileName = "AF4B2E21-5F6A-11D2-8F20-0000C0E166DC"_guid;

constexpr GUID kFileType = "AF4B2E17-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr GUID kFileCreator = "AF4B2E18-5F6A-11D2-8F20-0000C0E166DC"_guid;
constexpr GUID kComments = "4CD8D7E1-C93B-11D5-B5C7-0050BAEBA6C7"_guid;

constexpr auto kNone = ValueInterpretation::kNone;
constexpr auto kBytes = ValueInterpretation::kDataSize;

// The rows declare what the functions below may write. Identifier, data size, dates and
// modification identifier are written without asking, whereas names, Mac data, the Unix identifier
// and categories are looked up or written only if the catalog has a field for them.
constexpr tFieldInfoRec kFields[] = {
    {kAssetID, BaseType::kInteger, 10008, {}, kIdentifying, kNone},
    {kUnixFileIdentifier, BaseType::kInteger, 10020, {}, kIdentifying, kNone},
    {kDataSize, BaseType::kInteger, 10000, {}, kIdentifying, kBytes},
    {kResourceForkSize, BaseType::kInteger, 10001, {}, kPlain, kBytes},
    {kAssetCreated, BaseType::kDate, 10006, {}, kPlain, kNone},
    {kAssetModified, BaseType::kDate, 10007, {}, kPlain, kNone},
    {kAssetModificationID, BaseType::kString, 10009, {}, kIdentifying, kNone},
    {kServerName, BaseType::kString, 10016, {}, kLocating, kNone},
    {kVolumeName, BaseType::kString, 10017, {}, kLocating, kNone},
    {kFolderName, BaseType::kString, 10018, {}, kLocating | field_flag::kUserEditable, kNone},
    {kAssetName, BaseType::kString, 10014, {}, kLocating, kNone},
    {kPlatformServerName, BaseType::kString, 10002, {}, kPlain, kNone},
    {kPlatformVolumeName, BaseType::kString, 10003, {}, kPlain, kNone},
    {kPlatformFolderName, BaseType::kString, 10004, {}, kPlain, kNone},
    {kPlatformFileName, BaseType::kString, 10005, {}, kPlain, kNone},
    {kCategories, BaseType::kString, 10010, {}, kFiling, kNone},
    {kFileType, BaseType::kString, 10011, {}, kPlain, kNone},
    {kFileCreator, BaseType::kString, 10012, {}, kPlain, kNone},
    {kComments, BaseType::kString, 10019, {}, kPlain, kNone},
};

constexpr tFieldInfoRec kCategoryFields[] = {{category_field_uid::kFolderReference, BaseType::kData, 10013}};

// A failed query counts as not wanted, so a catalog that cannot answer is spared the optional
// work.
bool isWanted(IAssetInformation* record, const GUID& field) {
  bool wanted = false;
  return SUCCEEDED(record->isFieldAvailable(field, &wanted)) && wanted;
}

void setNameIfWanted(IAssetInformation* record, std::initializer_list<GUID> fields, const CXString& name) {
  // Each field is asked for by itself, since a catalog may have the general field, the one for the
  // platform, or both. The name is composed first, so that accented letters are stored in one form
  // whatever the disk uses.
  for (const GUID& field : fields) {
    if (isWanted(record, field)) record->setString(field, gui::composedText(name));
  }
}

// Record fields hold signed 32-bit numbers. A file of 3,000,000,000 bytes is stored as
// 2,147,483,647 rather than turning negative.
int32_t toSize(uint64_t size) { return static_cast<int32_t>(std::min<uint64_t>(size, INT32_MAX)); }

/// The same wherever the volume or a part of it is mounted, and whichever links lead to the file. The label would not
/// help: of several volumes with the same one, the system tells it of only one.
int32_t identifierOnVolume(const std::string& path) {
  // Links are resolved before the path is related to its volume; if that fails, the path is used
  // as given.
  return fileIdentifier(VolumeTable::current()->pathOnVolume(platform::realPath(path).value_or(path)));
}

void describeLocation(const std::string& path, IAssetInformation* record) {
  const auto volumes = VolumeTable::current();
  const Volume& volume = volumes->volumeOf(path);
  const auto networkName = volumes->LocalPathToUNCPath(path);
  // A network name is split if the path has one. Otherwise the part below the volume's root is
  // used, or the whole path if it does not lie below that root.
  const PathParts parts =
      cruSplitPath_Unicode(networkName.value_or(platform::pathBelow(path, volume.root).value_or(path)));
  if (networkName) setNameIfWanted(record, {kPlatformServerName, kServerName}, parts.server);
  // On a network the share takes the place of the volume, and locally the label does. The server
  // fields are written only for a network path.
  setNameIfWanted(record, {kPlatformVolumeName, kVolumeName}, networkName ? parts.share : volume.label);
  setNameIfWanted(record, {kPlatformFolderName, kFolderName}, parts.folders);
  // Taken from the path itself, not from the parts, so it is the name that the disk knows.
  setNameIfWanted(record, {kPlatformFileName, kAssetName}, platform::fileName(path));
}

/// A date that the record has from an earlier state of the file would be a wrong one.
void setDate(IAssetInformation* record, const GUID& field, std::optional<uint32_t> date) {
  // A missing date deletes the field instead of leaving it as it was.
  date ? record->setDate(field, *date) : record->deleteValue(field);
}

// Shared by local and served files, so that both get the same modification identifier for the same
// time.
void describeContents(uint64_t size, const platform::Timestamp& modified, IAssetInformation* record) {
  setDate(record, kAssetModified, toDate(modified));
  record->setLong(kDataSize, toSize(size));
  record->setString(kAssetModificationID, modificationID(modified));
}

/// Most programs save by making a new file, and on another disk it is new, too. What it holds is as old as before.
std::optional<uint32_t> creationDate(const platform::FileStatus& status, IAssetInformation* record) {
  const auto present = toDate(status.created);
  bool isKnown = false;
  uint32_t known = 0;
  // Without a readable earlier date the one on the disk is taken, which may be missing as well.
  if (FAILED(record->hasValue(kAssetCreated, &isKnown)) || !isKnown || FAILED(record->getDate(kAssetCreated, &known))) {
    return present;
  }
  // The earlier of the two wins: known 1000 and present 5000 give 1000. If the disk has no date,
  // the known one stays.
  return std::min(known, present.value_or(known));
}

void describeStatus(const std::string& path, const platform::FileStatus& status, IAssetInformation* record) {
  record->setLong(kAssetID, fileIdentifier(path));
  if (isWanted(record, kUnixFileIdentifier)) record->setLong(kUnixFileIdentifier, identifierOnVolume(path));
  // The old date is read from the record before this call replaces it, so the two must not be
  // separated by anything that clears the field.
  setDate(record, kAssetCreated, creationDate(status, record));
  describeContents(status.size, status.modified, record);
}

void describeMacData(const std::string& path, IAssetInformation* record) {
  const bool wantsFinderInfo = isWanted(record, kFileType) || isWanted(record, kFileCreator);
  // Fork size and Finder information are asked for together in one call, and each only if the
  // catalog has a field for it.
  const auto details = mac_data::readDetails(path, isWanted(record, kResourceForkSize), wantsFinderInfo);
  if (details.forkSize) record->setLong(kResourceForkSize, toSize(*details.forkSize));
  if (wantsFinderInfo) {
    // Type and creator are overwritten with default values if the file has none, so that a record
    // does not keep those of an earlier state. A fork size or comment that cannot be had leaves
    // its field alone.
    const auto info = details.finderInfo.value_or(FinderInfo());
    record->setString(kFileType, info.type);
    record->setString(kFileCreator, info.creator);
  }
  const auto comment = isWanted(record, kComments) ? mac_data::readComment(path) : std::nullopt;
  if (comment) record->setString(kComments, *comment);
}

// Finds the category of a folder, making it and its missing ancestors if needed. It lives for one
// call of describeFile and does not own the manager, which may be null.
class FolderCategories {
 public:
  FolderCategories(IAssetInformation* record, IAssetStoreMgr* manager)
      : categories_(queryInterface<ICategoryList>(record)),
        manager_(manager),
        byName_(file_option::isOn(queryInterface<IOptions>(record), option_id::kUniqueCategoryNames)) {}

  // Climbs until a known folder or the root is reached, then creates downwards. If "/Photos" has
  // category 7 and "/Photos/May" has none, "May" is made below 7. A failure at one level ends the
  // whole chain, since a category needs its parent.
  std::optional<int32_t> findOrMake(const std::string& folder) {
    if (!categories_) return std::nullopt;
    // The root has no file name to show, so it gets a label of its own, and its parent is the
    // catalog's default root. This is also what ends the recursion.
    const bool isRoot = folder == "/";
    const CXString name = isRoot ? CXString(kRootVolumeLabel) : CXString(platform::fileName(folder));
    int32_t id = 0;
    if (find(folder, name, &id)) return id;

    const auto parent = isRoot ? ICategoryList::kDefaultRoot : findOrMake(platform::parentPath(folder));
    if (!parent || categories_->CreateCategory(folder, name, *parent, &id) != S_OK) return std::nullopt;
    // Only categories made here get a reference; those found are left as they are.
    attachReference(id, folder);
    return id;
  }

 private:
  bool find(const std::string& folder, const CXString& name, int32_t* id) {
    const ErrorSilencer quiet;
    // The path decides first. With unique names switched on, a category with the same name is
    // accepted as well, even if it was made for another folder. Not finding one is normal here and
    // is kept quiet.
    return categories_->FindCategoryByPath(folder, id) == S_OK ||
           (byName_ && categories_->FindCategory(categoryPath({&name, 1}), id) == S_OK);
  }

  /// A category does without one.
  void attachReference(int32_t id, const std::string& folder) {
    const ErrorSilencer quiet;
    const GUID& field = category_field_uid::kFolderReference;
    const auto values = categories_.as<ICategoryInformation>();
    bool wanted = false;
    // Checked before any work, because making an asset of the folder is of no use if the catalog
    // cannot store it.
    if (!manager_ || !values || FAILED(values->isFieldAvailable(id, field, &wanted)) || !wanted) return;

    CInterfacePtr<IAssetAccess> access;
    CInterfacePtr<IAsset> asset;
    const auto saved = newMemoryStream();
    // The steps depend on each other: access to the folder, a new asset, the link between them,
    // and the saved bytes. The first failure gives up, and the category stays without a reference.
    if (!saved || FAILED(manager_->CreateFileAssetAccess(folder, access.out())) ||
        FAILED(manager_->NewAsset(asset.out())) || FAILED(asset->SetFromAssetAccess(access)) ||
        FAILED(asset->SaveToStream(saved))) {
      return;
    }
    if (const auto bytes = streams::readAll(saved)) values->setBinary(id, field, bytes->data(), bytes->size());
  }

  const CInterfacePtr<ICategoryList> categories_;
  IAssetStoreMgr* const manager_;
  const bool byName_;
};

}  // namespace

FieldTable fileFields() { return kFields; }
FieldTable folderCategoryFields() { return kCategoryFields; }

// False if the file's state cannot be read or its category can be neither found nor made; what has
// been written by then stays in the record. The manager is used only for the references of new
// categories.
bool describeFile(const std::string& path, IAssetInformation* record, IAssetStoreMgr* manager) {
  describeLocation(path, record);
  const auto status = platform::fileStatus(path);
  if (!status) return failOnPath(FileStoreError::kUnreadable, path);
  describeStatus(path, *status, record);
  describeMacData(path, record);
  // Categories are the last step, so a catalog without them is finished here and no folder is
  // looked up.
  if (!isWanted(record, kCategories)) return true;

  const auto category = FolderCategories(record, manager).findOrMake(platform::parentPath(path));
  return category && SUCCEEDED(record->setLong(kCategories, *category));
}

bool describeServedFile(IAssetAccess* asset, IAssetInformation* record) {
  const auto file = queryInterface<IServedFile>(asset);
  ServedFileState state;
  // An asset that is not served has nothing to add, which is a success and leaves the record
  // unchanged. Only a served file that cannot give its state is a failure.
  if (!file) return true;
  if (FAILED(file->GetState(&state))) return false;
  describeContents(state.size, state.modified, record);
  return true;
}
