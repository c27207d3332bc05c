#include "operations/selection/relocated_files.h"

#include <algorithm>

#include "base/categories/keyword_list.h"
#include "base/error/error.h"
#include "base/file/path.h"
#include "base/file/volumes.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/folder_categories.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/contained_assets.h"
#include "platform/gui/composed_text.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "services/permissions/permission_helper.h"
#include "services/utilities/utils.h"

namespace {

AssetPtr accessTo(CAppEnv* env, const std::string& path) {
  AssetPtr access;
  env->assetStoreMgr->CreateFileAssetAccess(path, access.out());
  return access;
}

using cataloging::KnownState;
using Likeness = KnownState::Likeness;

Likeness likenessOf(const SelectedRecord& record, IAssetAccess* file) {
  CXString state;
  return CCataloger(record.env, record.catalog, record.categories).GetAssetModID(file, &state)
             ? KnownState(record.env, record.catalog, queryInterface<IAssetInformation>(record.tag.get()))
                   .likenessOf(file, state)
             : Likeness::kNone;
}

bool isSameOrEdited(const SelectedRecord& record, IAssetAccess* file) {
  return cataloging::isSameOrEdited(record.env, record.tag, file);
}

bool isOfOtherMoment(const SelectedRecord& record, IAssetAccess* file) {
  const auto path = localFilePath(file);
  return path && cataloging::isOfOtherMoment(record.env, record.tag, nativePath(*path));
}

/// Whether nothing but texts may have been written into the picture that the record has read.
bool hasSamePicture(const SelectedRecord& record, IAssetAccess* file) {
  return CCataloger(record.env, record.catalog, record.categories).hasSamePicture(record.tag, file);
}

/// Whether the file certainly holds something else than the record has read, and not only other texts. Many scans and
/// raw photos have the same size, and what was copied at once has nearly the same time.
bool holdsOther(const SelectedRecord& record, IAssetAccess* file) {
  const auto path = localFilePath(file);
  const auto holdsSame =
      path ? cataloging::holdsContentsOf(record.env, record.tag, nativePath(*path)) : std::optional<bool>();
  const bool hasChanged = holdsSame == false || isOfOtherMoment(record, file);
  return hasChanged && !hasSamePicture(record, file);
}

/// Parts of a folder may have gone to different places, and people may have put other records into its category. From
/// the very folder some files may have been deleted or taken out before, but not most if it has got another name:
/// emptied, it serves the next job.
bool haveMoved(const SelectedRecord& located, int32_t category, const std::string& from, const std::string& to) {
  const bool isSame = isFolderOf(located, category, to);
  if (isSame && platform::fileName(from) == platform::fileName(to)) return true;
  const int32_t locatedID = located.tag ? cataloging::idOf(located.tag) : IAssetTag::kNewRecord;
  int32_t there = 0;
  int32_t elsewhere = 0;
  const auto isThere = [&](IAssetTag* record) {
    if (cataloging::idOf(record) == locatedID) return true;
    const auto file = referencedFile(located.env, record);
    const std::string folder = file ? platform::parentPath(file->path) : std::string();
    return folder == to || (folder == from && platform::exists(platform::joinPath(to, platform::fileName(file->path))));
  };
  return allRecordsInCategory(located.catalog, category,
                              [&](IAssetTag* record) {
                                const bool hasMoved = isThere(record);
                                ++(hasMoved ? there : elsewhere);
                                return hasMoved || isSame;
                              }) &&
         there >= elsewhere;
}

/// A folder may hold several jobs, of which only some have gone to the other place.
bool haveFoldersMoved(const SelectedRecord& located, int32_t category, const std::string& from, const std::string& to) {
  ICategories& categories = *located.categories;
  int32_t count = 0;
  if (FAILED(categories.countKids(category, &count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    int32_t kid = 0;
    CXString folder;
    if (FAILED(categories.getIndKid(category, index, &kid))) return false;
    if (FAILED(categories.getWindowsFolder(kid, &folder))) continue;
    const std::string inner = folder.toUtf8();
    const std::string present = platform::joinPath(to, platform::fileName(inner));
    if (platform::parentPath(inner) != from || platform::isFolder(present)) continue;
    const bool isEmpty = allRecordsInCategory(located.catalog, kid, [](IAssetTag*) { return false; });
    if (!isEmpty || !haveFoldersMoved(located, kid, inner, present)) return false;
  }
  return true;
}

bool keepsNamesUnique(ICatalog* catalog) {
  CInterfacePtr<ICatalogProperties> properties;
  bool unique = false;
  return SUCCEEDED(catalog->getPropertiesObject(properties.out())) &&
         SUCCEEDED(properties->getKeepCategoryNamesUnique(&unique)) && unique;
}

/// A category that people have named otherwise keeps its name.
void renameLikeFolder(const SelectedRecord& record, int32_t category, const std::string& from, const std::string& to) {
  if (!isNamedLike(record.catalog, *record.categories, category, from)) return;
  CXString name = gui::composedText(CXString(platform::fileName(to)));
  if (CUtils::makeUniqueName(record.catalog, record.categories, &name)) {
    record.categories->renameCategory(category, name);
  }
}

/// What finds the folder on its disk, wherever that is mounted.
std::optional<std::vector<uint8_t>> referenceTo(const SelectedRecord& record, const std::string& folder) {
  const auto present = cataloging::assetOf(record.env, accessTo(record.env, folder));
  cataloging::nameDiskIn(record.catalog, present);
  return cataloging::saveAsset(present);
}

void setReference(const SelectedRecord& record, int32_t category, const std::vector<uint8_t>& reference) {
  record.categories->setBinaryValue(category, category_field_uid::kFolderReference, reference.data(),
                                    static_cast<uint32_t>(reference.size()));
}

/// Null if the category has none.
CInterfacePtr<IAsset> folderReferenceOf(const SelectedRecord& record, int32_t category) {
  ICategories& categories = *record.categories;
  const GUID& field = category_field_uid::kFolderReference;
  uint32_t size = 0;
  if (FAILED(categories.getBinarySize(category, field, &size))) return nullptr;
  std::vector<uint8_t> reference(size);
  const bool isRead = SUCCEEDED(categories.getBinaryValue(category, field, reference.data(), size, &size));
  return isRead ? cataloging::loadAsset(record.env, reference) : nullptr;
}

/// False when the category may not be changed, or another one stands for the folder already.
bool pointCategoryAt(const SelectedRecord& record, int32_t category, const std::string& from,
                     const std::string& folder) {
  ICategories& categories = *record.categories;
  int32_t other = 0;
  const auto reference = referenceTo(record, folder);
  if (!reference || SUCCEEDED(categories.findWindowsDirectoryCategory(folder, &other)) ||
      !CPermissionHelper::hasPermission(record.session, &categories, category, permission::kModifyCategories) ||
      !haveFoldersMoved(record, category, from, folder) || !haveMoved(record, category, from, folder) ||
      FAILED(categories.setWindowsFolder(category, folder))) {
    return false;
  }
  if (platform::fileName(from) != platform::fileName(folder)) renameLikeFolder(record, category, from, folder);
  setReference(record, category, *reference);
  return true;
}

/// That of all sources, while none below it has the name of this computer's root.
std::optional<int32_t> parentOfRoot(const SelectedRecord& record) {
  const auto masters = record.categories.as<ICategories2>();
  int32_t sources = 0;
  int32_t known = 0;
  const bool isFree = masters && SUCCEEDED(masters->findMasterCategory(u"$Sources", &sources)) &&
                      sources != ICategories2::kNoMasterCategory &&
                      record.categories->getNamedKid(sources, kRootVolumeLabel, &known) != S_OK;
  return isFree ? std::optional(sources) : std::nullopt;
}

/// Those of the folders around it are made, too, as when a disk gets its first files.
std::optional<int32_t> categoryOf(const SelectedRecord& record, const std::string& folder) {
  int32_t id = 0;
  if (SUCCEEDED(record.categories->findWindowsDirectoryCategory(folder, &id))) return id;
  const auto parent = folder == "/" ? parentOfRoot(record) : categoryOf(record, platform::parentPath(folder));
  const auto shared = record.categories.as<IFolderCategories>();
  CXString name = folder == "/" ? kRootVolumeLabel : gui::composedText(CXString(platform::fileName(folder)));
  if (!parent || !shared || !CUtils::makeUniqueName(record.catalog, record.categories, &name) ||
      FAILED(shared->findOrCreateFolderCategory(*parent, folder, name, &id))) {
    return std::nullopt;
  }
  if (const auto reference = referenceTo(record, folder)) setReference(record, id, *reference);
  return id;
}

/// For the category of a folder that has gone from one to another. Where people have put it elsewhere, it stays.
void moveCategory(const SelectedRecord& record, int32_t category, const std::string& from, const std::string& to) {
  ICategories& categories = *record.categories;
  int32_t parent = 0;
  int32_t former = 0;
  if (FAILED(categories.getParent(category, &parent)) ||
      FAILED(categories.findWindowsDirectoryCategory(from, &former)) || parent != former) {
    return;
  }
  if (const auto present = categoryOf(record, to)) categories.moveCategory(category, *present);
}

/// Where the category's folder lay on another system. Empty for one of this system, or without a reference.
std::string foreignFolderOf(const SelectedRecord& record, int32_t category) {
  const auto reference = folderReferenceOf(record, category);
  const auto place = reference ? outermostFile(reference) : std::nullopt;
  return place && !place->path.starts_with('/') ? place->path : std::string();
}

/// With all below it.
void nameLikeFiles(const SelectedRecord& record, int32_t category) {
  ICategories& categories = *record.categories;
  const std::string folder = foreignFolderOf(record, category);
  int32_t count = 0;
  if (folder.empty() ||
      !CPermissionHelper::hasPermission(record.session, &categories, category, permission::kModifyCategories) ||
      FAILED(categories.setWindowsFolder(category, folder)) || FAILED(categories.countKids(category, &count))) {
    return;
  }
  for (int32_t index = 0, kid = 0; index < count; ++index) {
    if (SUCCEEDED(categories.getIndKid(category, index, &kid))) nameLikeFiles(record, kid);
  }
}

/// The program for another system has named folders by the label of their disk, and the files there by its letter. Only
/// what the categories refer to tells that both mean one place. So they get the names by which the files are known.
void adoptForeignFolders(const SelectedRecord& record, const std::string& folder) {
  ICategories& categories = *record.categories;
  int32_t known = 0;
  if (folder.starts_with('/') || SUCCEEDED(categories.findWindowsDirectoryCategory(folder, &known))) return;
  const auto assigned = cataloging::categoriesOf(queryInterface<IAssetTagCategories>(record.tag.get()));
  const auto own =
      std::ranges::find_if(assigned, [&](int32_t category) { return foreignFolderOf(record, category) == folder; });
  if (own == assigned.end()) return;
  int32_t outermost = *own;
  for (int32_t above = 0;
       SUCCEEDED(categories.getParent(outermost, &above)) && !foreignFolderOf(record, above).empty();) {
    outermost = above;
  }
  nameLikeFiles(record, outermost);
}

/// Whether the category stands for the folder, or is a plain one among plain ones that are named like it and all those
/// around it.
bool isInPlaceOf(const SelectedRecord& record, int32_t category, const std::string& folder) {
  ICategories& categories = *record.categories;
  int32_t known = 0;
  if (SUCCEEDED(categories.findWindowsDirectoryCategory(folder, &known))) return known == category;
  int32_t parent = 0;
  uint32_t flags = 0;
  CXString name;
  if (FAILED(categories.getCategory(false, category, nullptr, &parent, &flags, &name, nullptr)) ||
      (flags & kwTypeBits)) {
    return false;
  }
  int32_t sources = 0;
  const auto masters = record.categories.as<ICategories2>();
  return folder == "/" ? name == kRootVolumeLabel && masters &&
                             SUCCEEDED(masters->findMasterCategory(u"$Sources", &sources)) && parent == sources
                       : isNamedLike(record.catalog, categories, category, folder) &&
                             isInPlaceOf(record, parent, platform::parentPath(folder));
}

/// Whether the category stands for the folder. Where it is a plain one that the record has brought for it, along with
/// those around it, it does from now on. What holds files of other places may be something that people have made.
bool standsFor(const SelectedRecord& record, int32_t category, const std::string& folder) {
  ICategories& categories = *record.categories;
  int32_t known = 0;
  if (SUCCEEDED(categories.findWindowsDirectoryCategory(folder, &known))) return known == category;
  // It may have followed the folder from a former name, under which deleted files are still known.
  const auto isDeleted = [&record](IAssetTag* other) {
    const auto file = referencedFile(record.env, other);
    return file && platform::isMissing(file->path);
  };
  // The names come first: to look at all these files with each new record would take many minutes where people have
  // renamed the category of a folder around them.
  int32_t parent = 0;
  if (!isInPlaceOf(record, category, folder) || !allRecordsInCategory(record.catalog, category, isDeleted) ||
      FAILED(categories.getParent(category, &parent)) ||
      (folder != "/" && !standsFor(record, parent, platform::parentPath(folder))) ||
      FAILED(categories.setWindowsFolder(category, folder))) {
    return false;
  }
  const auto reference = platform::isFolder(folder) ? referenceTo(record, folder) : std::nullopt;
  if (reference) setReference(record, category, *reference);
  return true;
}

}  // namespace

void adoptBroughtFolder(const SelectedRecord& record) {
  const ErrorSilencer quiet;
  const auto file = record.categories ? referencedFile(record.env, record.tag) : std::nullopt;
  if (!file) return;
  const std::string folder = platform::parentPath(file->path);
  for (const int32_t category : cataloging::categoriesOf(queryInterface<IAssetTagCategories>(record.tag.get()))) {
    if (isNamedLike(record.catalog, *record.categories, category, folder) && standsFor(record, category, folder))
      return;
  }
}

bool isNamedLike(ICatalog* catalog, ICategories& categories, int32_t category, const std::string& folder) {
  CXString name;
  if (FAILED(categories.getCategoryName(category, &name))) return false;
  const CXString present = gui::composedText(name);
  const CXString given = gui::composedText(CXString(platform::fileName(folder)));
  if (!present.startsWith(given + u' ')) return present == given;
  const auto number = present.view().substr(given.length() + 1);
  return !number.empty() && number.find_first_not_of(u"0123456789") == std::u16string_view::npos &&
         keepsNamesUnique(catalog);
}

bool isOnlyFolder(ICatalog* catalog, ICategories& categories, int32_t category, const std::string& folder) {
  int32_t parent = 0;
  int32_t above = 0;
  const ErrorSilencer quiet;
  return isNamedLike(catalog, categories, category, folder) && SUCCEEDED(categories.getParent(category, &parent)) &&
         SUCCEEDED(categories.findWindowsDirectoryCategory(platform::parentPath(folder), &above)) && parent == above;
}

bool isFolderOf(const SelectedRecord& record, int32_t category, const std::string& folder) {
  const auto known = folderReferenceOf(record, category);
  const auto present = cataloging::assetOf(record.env, accessTo(record.env, folder));
  cataloging::nameDiskIn(record.catalog, present);
  return known && present && cataloging::isSameFile(known, present);
}

bool isFiledUnder(const std::string& folder, ICategories& categories, IAssetTagCategories* record) {
  const ErrorSilencer quiet;
  int32_t category = 0;
  return SUCCEEDED(categories.findWindowsDirectoryCategory(folder, &category)) &&
         cataloging::isInCategory(record, category);
}

std::string identityOfFolder(const SelectedRecord& record, int32_t category) {
  const auto known = folderReferenceOf(record, category);
  return known ? cataloging::identityOf(known) : std::string();
}

void followFolder(const SelectedRecord& record, const std::string& formerFolder, const std::string& folder) {
  std::string from = formerFolder;
  std::string to = folder;
  std::optional<int32_t> outermost;
  for (bool isSameName = true; isSameName && from != to && platform::isMissing(from);) {
    int32_t category = 0;
    if (SUCCEEDED(record.categories->findWindowsDirectoryCategory(from, &category))) {
      if (!pointCategoryAt(record, category, from, to)) break;
      outermost = category;
    }
    // Only under the same name does a folder tell where the one around it is.
    isSameName = platform::fileName(from) == platform::fileName(to);
    from = platform::parentPath(from);
    to = platform::parentPath(to);
  }
  if (outermost && from != to) moveCategory(record, *outermost, from, to);
}

void completeFolderCategory(const SelectedRecord& folder) {
  const ErrorSilencer quiet;
  const auto path = localFilePath(folder.asset);
  int32_t category = 0;
  bool hasReference = false;
  if (!path || !folder.categories || FAILED(folder.categories->findWindowsDirectoryCategory(*path, &category)) ||
      FAILED(folder.categories->hasFieldValue(category, category_field_uid::kFolderReference, &hasReference))) {
    return;
  }
  const std::string present = nativePath(*path);
  const auto known = hasReference ? folderReferenceOf(folder, category) : nullptr;
  const auto found = known ? cataloging::accessOf(known) : nullptr;
  const bool isOutdated = found && localFilePath(found) == path && !platform::lastingIdentityOnDisk(present).empty() &&
                          !isFolderOf(folder, category, present);
  if (hasReference && !isOutdated) return;
  if (const auto reference = referenceTo(folder, present)) setReference(folder, category, *reference);
}

AssetPtr assetInFile(const SelectedRecord& record, IAssetAccess* file) {
  const ErrorSilencer quiet;
  if (cataloging::referenceDepth(record.tag).value_or(0) == 0) return file;
  const auto ofFile = cataloging::saveAsset(cataloging::assetOf(record.env, file));
  const auto former = readBinaryValue(queryInterface<IAssetInformation>(record.tag.get()), record_field_uid::kAssetRef);
  const auto reference = ofFile && former ? cataloging::referenceInFile(*former, *ofFile) : std::nullopt;
  return reference ? cataloging::accessOf(cataloging::loadAsset(record.env, *reference)) : nullptr;
}

std::optional<ReferencedFile> formerFile(const SelectedRecord& record) {
  auto file = outermostFile(record.env, record.tag);
  if (file) file->path = placeOfWaiting(file->path);
  return file;
}

AssetPtr RelocatedFiles::find(const SelectedRecord& record) const {
  const ErrorSilencer quiet;
  const auto former = files_.empty() ? std::nullopt : formerFile(record);
  if (!former) return nullptr;
  if (const auto known = files_.find(*outermostFile(record.env, record.tag)); known != files_.end()) {
    // Photos of another day may have lain there before.
    const auto& [file, likeness] = known->second;
    const bool isFile = cataloging::referenceDepth(record.tag).value_or(0) == 0;
    AssetPtr asset = assetInFile(record, file);
    const bool isLikeIt = asset && likenessOf(record, asset) >= std::min(likeness, Likeness::kSize);
    if (asset && (!isFile || (isLikeIt && !isOfOtherMoment(record, asset)) || isSameOrEdited(record, asset)))
      return asset;
  }
  for (const Move& move : moves_) {
    if (former->medium != move.medium || !former->path.starts_with(move.from)) continue;
    const std::string path = move.to + former->path.substr(move.from.size());
    if (!platform::exists(path) || platform::isFolder(path)) continue;
    const AssetPtr file = accessTo(record.env, path);
    AssetPtr asset = file ? assetInFile(record, file) : nullptr;
    const Likeness least = move.keptTimes ? Likeness::kSizeAndTime : Likeness::kSize;
    const bool isLikeIt = asset && likenessOf(record, asset) >= least && !holdsOther(record, asset);
    const auto isItsOwn = [&] {
      return isSameOrEdited(record, asset) || (!isOfOtherMoment(record, asset) && hasSamePicture(record, asset));
    };
    if (isLikeIt || (asset && move.keptNames && isItsOwn())) return asset;
  }
  return nullptr;
}

void RelocatedFiles::add(const SelectedRecord& record, IAssetAccess* located) {
  const ErrorSilencer quiet;
  const auto former = formerFile(record);
  AssetPtr outermost = located;
  while (const AssetPtr outside = containerOf(outermost)) outermost = outside;
  const auto file = localFilePath(outermost);
  if (!former || !file) return;
  const Likeness likeness = likenessOf(record, located);
  files_.insert_or_assign(*outermostFile(record.env, record.tag), Located{outermost, likeness});
  std::string from = platform::parentPath(former->path);
  std::string to = platform::parentPath(nativePath(*file));
  if (from == to) return;
  adoptForeignFolders(record, from);
  followFolder(record, from, to);

  // The path of a file from a Macintosh begins with the disk's name.
  const auto isInFolder = [](const std::string& path) { return path != "/" && path.find('/') != path.npos; };
  while (isInFolder(from) && to != "/" && platform::fileName(from) == platform::fileName(to)) {
    from = platform::parentPath(from);
    to = platform::parentPath(to);
  }
  const auto withSlash = [](const std::string& folder) { return folder.ends_with('/') ? folder : folder + '/'; };
  const bool keptNames = platform::fileName(former->path) == platform::fileName(nativePath(*file));
  const Move move{withSlash(from), withSlash(to), former->medium, likeness != Likeness::kSize, keptNames};
  if (std::ranges::find(moves_, move) == moves_.end()) moves_.insert(moves_.begin(), move);
}
