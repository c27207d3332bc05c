// Files that another program has numbered anew, so that each lies where the record of the next one expects its own.
#include <algorithm>
#include <climits>
#include <filesystem>
#include <tuple>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "interfaces/assets/asset_ref.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/users/permission_names.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/query/query_values.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"
#include "services/permissions/permission_helper.h"

namespace fs = std::filesystem;
using namespace cataloging;
using namespace record_field_uid;

namespace {

/// Does not save.
void leaveCategoryOf(const std::string& folder, ICategories* categories, IAssetTag* record) {
  const auto assigned = queryInterface<IAssetTagCategories>(record);
  int32_t category = 0;
  if (categories && SUCCEEDED(categories->findWindowsDirectoryCategory(folder, &category)) &&
      isInCategory(assigned, category)) {
    assigned->removeCategory(category);
  }
}

}  // namespace

CInterfacePtr<IAssetAccess> CCataloger::fileAt(const std::string& path) const {
  CInterfacePtr<IAssetAccess> file;
  const bool isThere = platform::exists(path) && !platform::isFolder(path) &&
                       SUCCEEDED(env_->assetStoreMgr->CreateFileAssetAccess(osFileSpec(path), file.out()));
  return isThere ? file : nullptr;
}

/// The records that have read the file in this state, among those that expect theirs in its folder, under its name in
/// any one, or anywhere. Nothing if that can't be told, as where many files have one size and time.
std::optional<std::vector<CCataloger::Renamed>> CCataloger::readersOf(const std::string& path, IAssetAccess* file,
                                                                      const CXString& state, Among among) {
  constexpr int32_t kMostAlike = 20;
  const auto status = fileStatusOf(file);
  const auto query = newRecordQuery(QueryType::kByConditions);
  int32_t stateField = 0;
  int32_t sizeField = 0;
  if (!status || status->size == 0 || !query || state.isEmpty() || !isIndexed(layout_, kAssetModificationID) ||
      !isIndexed(layout_, kDataSize) || FAILED(layout_->getFieldID(kAssetModificationID, &stateField)) ||
      FAILED(layout_->getFieldID(kDataSize, &sizeField)) ||
      !ConditionValue::ofText(state).addTo(query, Combination::kOr, stateField, QueryOperator::kEqual) ||
      !ConditionValue::of(pack_type::kLong, static_cast<int32_t>(std::min<uint64_t>(status->size, INT32_MAX)))
           .addTo(query, Combination::kAnd, sizeField, QueryOperator::kEqual)) {
    return std::nullopt;
  }
  int32_t nameField = 0;
  if (among == Among::kNamesakes &&
      (!isIndexed(layout_, kAssetName) || FAILED(layout_->getFieldID(kAssetName, &nameField)) ||
       !ConditionValue::ofText(getAssetName(file).value_or(CXString()))
            .addTo(query, Combination::kAnd, nameField, QueryOperator::kEqual))) {
    return std::nullopt;
  }
  std::vector<Renamed> readers;
  int32_t count = 0;
  const bool areKnown = allFoundRecords(catalog_, query, [&](IAssetTag* record) {
    const auto expected = referencedFile(env_, record);
    const std::string outside = expected ? platform::parentPath(expected->path) : std::string();
    // A file that another one has replaced may come back.
    const bool isWaiting = expected && expected->path == waitingPlace(outside);
    if (expected && (among != Among::kFolder ||
                     (isWaiting ? platform::parentPath(outside) : outside) == platform::parentPath(path))) {
      readers.push_back({idOf(record), expected->path, path});
    }
    return ++count <= kMostAlike;
  });
  return areKnown ? std::optional(readers) : std::nullopt;
}

/// The only record of the folder that has read the file in this state, if it expects it under another name, where that
/// has gone. Its number is 0 if the file needs it no more.
std::optional<CCataloger::Renamed> CCataloger::findRenamed(const std::string& path) {
  const auto file = fileAt(path);
  CXString state;
  auto readers = file && GetAssetModID(file, &state) ? readersOf(path, file, state) : std::nullopt;
  if (!readers) return std::nullopt;
  // A file that has a new name may have got a record of its own already.
  const bool hasOwn = std::erase_if(*readers, [&](const Renamed& reader) { return reader.from == path; }) > 0;
  // Somebody has renamed the photo before, and it got a new record each time.
  if (readers->size() > 1 && !media::photoMomentOf(path).empty()) {
    readers = std::vector{*std::ranges::max_element(*readers, {}, &Renamed::id)};
  }
  if (readers->size() != 1) return std::nullopt;
  Renamed& reader = readers->front();
  if (hasOwn) reader.id = 0;
  const auto former = fileAt(reader.from);
  const auto formerStatus = former ? fileStatusOf(former) : std::nullopt;
  CXString formerState;
  const bool isCopy = formerStatus && formerStatus->size == fileStatusOf(file).value_or(*formerStatus).size &&
                      (!GetAssetModID(former, &formerState) || formerState == state);
  return isCopy ? std::nullopt : std::optional(reader);
}

/// Whether the file has a record that has read it there, as after a run that was broken off.
bool CCataloger::hasReader(const std::string& path) {
  const auto file = fileAt(path);
  CXString state;
  const auto readers = file && GetAssetModID(file, &state) ? readersOf(path, file, state) : std::nullopt;
  return readers && std::ranges::count(*readers, path, &Renamed::from) > 0;
}

/// Whether the file that the record has read lies in the folder under another name.
bool CCataloger::hasFileBeside(IAssetTag* record, const std::string& place) {
  constexpr ptrdiff_t kMostOfOneSize = 100;
  const std::string folder = platform::parentPath(place);
  const auto [known, isNew] = sizesInFolders_.try_emplace(folder);
  auto& sizes = known->second;
  if (isNew) {
    for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
      const std::string path = platform::joinPath(folder, name);
      const auto status = platform::fileStatus(path);
      if (status) sizes.emplace(std::min<uint64_t>(status->size, INT32_MAX), path);
    }
  }
  const auto values = queryInterface<IAssetInformation>(record);
  int32_t size = 0;
  const auto state = textOf(values, kAssetModificationID);
  if (!state || !hasValue(values, kDataSize) || FAILED(values->getLong(kDataSize, &size)) || size <= 0) return false;
  const auto [first, last] = sizes.equal_range(static_cast<uint64_t>(size));
  return std::distance(first, last) <= kMostOfOneSize && std::any_of(first, last, [&](const auto& other) {
           const auto file = other.second == place ? nullptr : fileAt(other.second);
           CXString present;
           return file && GetAssetModID(file, &present) && present == *state;
         });
}

/// Whether the file at the place is another photo than the records there have read.
bool CCataloger::hasReplacedAnother(const std::string& place) {
  const auto records = recordsOfAsset(env_, catalog_, categories_, fileAt(place));
  return records && std::ranges::any_of(*records, [&](int32_t id) {
           const auto record = fetchRecord(nullptr, id);
           return record && isOfOtherMoment(env_, record, place);
         });
}

/// Those that have been renamed in turn. One that has taken the place of another one may be its new version, and some
/// programs keep the former ones beside it.
std::vector<CCataloger::Renamed> CCataloger::findRenumbered(const std::string& folder) {
  std::vector<Renamed> all;
  std::multiset<std::string> left;
  std::set<std::string> taken;
  for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    const auto file = findRenamed(platform::joinPath(folder, name));
    if (!file || endingOf(file->from) != endingOf(file->to)) continue;
    left.insert(file->from);
    if (file->id == 0) continue;
    all.push_back(*file);
    taken.insert(file->to);
  }
  std::erase_if(all, [&](const Renamed& file) {
    if (left.count(file.from) != 1) return true;
    if (taken.contains(file.from)) return false;
    const bool isInTurn = left.contains(file.to) || hasReader(file.from);
    if (!fileAt(file.from)) return !isInTurn && !hasReplacedAnother(file.to);
    return isInTurn ? !showAnother(file.from, file.to, /*isSameFile=*/false) : !areOtherPhotos(file.from, file.to);
  });
  return all;
}

/// Whether the file at the record's place is that of another one, or a new photo. The records of the folder then know
/// their own, unless the user may not change all of them: then they stay as they are.
bool CCataloger::followRenumberedFiles(IAssetTag* record, IAssetAccess* file, const CXString& state) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  if (!path || KnownState(env_, catalog_, queryInterface<IAssetInformation>(record)).isCurrent(file, state)) {
    return false;
  }
  const ErrorSilencer quiet;
  if (ofOtherFiles_.contains(idOf(record))) return true;
  const std::string place = nativePath(*path);
  const std::string folder = platform::parentPath(place);
  if (!(renumbered_.empty() && exportedAnew_.empty()) && hasMoved(record)) return true;
  if (renumbered_.contains(folder) || !(hasFileBeside(record, place) || findRenamed(place))) {
    return leaveToNewPhoto(record, file, place);
  }
  renumbered_.insert(folder);

  const auto left = leadToFiles(findRenumbered(folder));
  if (!left) return false;
  ofOtherFiles_.insert(left->begin(), left->end());
  return hasMoved(record) || ofOtherFiles_.contains(idOf(record)) || leaveToNewPhoto(record, file, place);
}

/// Tells the records of the files that these are, and those whose places they take that they have none. Answers those
/// that are left as they were, because the user may not change all of them. Nothing if the catalog gives no answer.
std::optional<std::set<int32_t>> CCataloger::leadToFiles(const std::vector<Renamed>& files) {
  std::set<std::string> left;
  for (const Renamed& each : files) left.insert(each.from);
  std::vector<int32_t> replaced;
  for (const Renamed& each : files) {
    if (left.contains(each.to)) continue;
    const auto records = recordsOfAsset(env_, catalog_, categories_, fileAt(each.to));
    if (!records) return std::nullopt;
    replaced.insert(replaced.end(), records->begin(), records->end());
  }
  std::set<int32_t> concerned(replaced.begin(), replaced.end());
  for (const Renamed& each : files) concerned.insert(each.id);
  const bool mayFollow = std::ranges::all_of(concerned, [&](int32_t id) {
    const auto own = fetchRecord(nullptr, id);
    return !own || CPermissionHelper::hasPermission(sessionOf(env_), own.get(), permission::kModifyRecords);
  });
  // Those that are replaced come first, so that a run that is broken off can be repeated.
  const bool haveFollowed =
      mayFollow &&
      std::ranges::all_of(replaced,
                          [&](int32_t id) {
                            const auto own = fetchRecord(nullptr, id);
                            return !own || keepingOthersEntries(own, [&] { return leaveToOther(own); });
                          }) &&
      std::ranges::all_of(files, [&](const Renamed& each) {
        const auto own = fetchRecord(nullptr, each.id);
        const auto present = fileAt(each.to);
        return !own || (present && keepingOthersEntries(own, [&] { return refreshReference(own, present, {}); }));
      });
  return haveFollowed ? std::set<int32_t>() : concerned;
}

/// Whether the catalog's record leads to another place than this former state of it.
bool CCataloger::hasMoved(IAssetTag* record) {
  const auto present = fetchRecord(nullptr, idOf(record));
  const auto expected = present ? referencedFile(env_, present) : std::nullopt;
  return expected && expected != referencedFile(env_, record);
}

/// Whether a new photo has got the name of the one that the record has read, as on a card on which the camera counts
/// from 1 again. A corrected clock changes the moment too, but not the picture.
bool CCataloger::leaveToNewPhoto(IAssetTag* record, IAssetAccess* file, const std::string& place) {
  const std::string folder = platform::parentPath(place);
  const bool isOther = isOtherPhoto(record, file, place);
  if (!isOther && followPutAside(record, place)) return true;
  if (!isOther && (exportedAnew_.contains(folder) || !mayBeOfNeighbour(record, file, place))) return false;
  if (exportedAnew_.insert(folder).second) leadToFiles(findExportedAnew(record, folder));
  if (hasMoved(record)) return true;
  if (!isOther || hasCorrectedClock(momentOf(env_, record), media::photoMomentOf(place), folder)) return false;
  std::vector<int32_t> all = recordsOfAsset(env_, catalog_, categories_, file).value_or(std::vector<int32_t>());
  if (std::ranges::count(all, idOf(record)) == 0) all.push_back(idOf(record));
  for (const int32_t id : all) {
    const auto own = fetchRecord(nullptr, id);
    if (!own || !isOfOtherMoment(env_, own, place, media::Clocks::kMayBeHoursApart)) continue;
    if (!CPermissionHelper::hasPermission(sessionOf(env_), own.get(), permission::kModifyRecords) ||
        !keepingOthersEntries(own, [&] { return leaveToOther(own); })) {
      ofOtherFiles_.insert(id);
    }
  }
  return true;
}

/// What a record would get from the file. It is not saved.
CInterfacePtr<IAssetTag> CCataloger::describe(IAssetAccess* file, Described what) {
  CInterfacePtr<IAssetTag> reading;
  const auto tag = makeObject<CCatalogerAssetTag>(env_, catalog_, nullptr, nullptr, fieldMaps_);
  if (FAILED(catalog_->newAssetTag(reading.out())) ||
      FAILED(tag->initialize(reading.as<IAssetInformation>(), CatalogingStep::kUpdating))) {
    return nullptr;
  }
  for (const GUID& field : {kCategories, kRelatedSubAssets, kRelatedMasterAssets}) tag->leaveOut(field);
  const bool isRead = SUCCEEDED(what == Described::kPlace ? env_->assetStoreMgr->GetAssetInformation(file, tag)
                                                          : env_->filterMgr->GetAssetInformation(file, tag));
  return isRead ? reading : nullptr;
}

/// The thumbnail that a record would get from the file. Null if there is none.
CInterfacePtr<IPixmap> CCataloger::pictureOf(IAssetAccess* file) {
  const auto reading = describe(file, Described::kContents);
  return reading ? thumbnailIn(reading) : nullptr;
}

/// Nothing where there is nothing to compare.
std::optional<bool> CCataloger::showsOtherPicture(IAssetTag* record, IAssetAccess* file) {
  const auto known = thumbnailIn(record);
  const auto present = known ? pictureOf(file) : nullptr;
  return present ? std::optional(!lookAlike(known, present)) : std::nullopt;
}

/// Whether the file at the record's place is another photo, and not the record's own with a corrected clock.
bool CCataloger::isOtherPhoto(IAssetTag* record, IAssetAccess* file, const std::string& place) {
  if (!isOfOtherMoment(env_, record, place, media::Clocks::kMayBeHoursApart)) return false;
  const bool isOther = showsOtherPicture(record, file).value_or(false);
  const auto apart =
      isOther ? std::nullopt : media::secondsBetween(momentOf(env_, record), media::photoMomentOf(place));
  if (apart) ++corrections_[{platform::parentPath(place), *apart}];
  return isOther;
}

/// When a file is back that another one had replaced, as out of a backup, its records no longer wait for it.
std::vector<int32_t> CCataloger::takeBackFile(IAssetAccess* file, const AssetBaseInfo& info) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  const auto status = path ? fileStatusOf(file) : std::nullopt;
  const std::string place = path ? waitingPlace(nativePath(*path)) : std::string();
  const auto query = newRecordQuery(QueryType::kByConditions);
  int32_t identifier = 0;
  const ErrorSilencer quiet;
  if (!status || status->size == 0 || !query || !isIndexed(layout_, kAssetID) ||
      FAILED(layout_->getFieldID(kAssetID, &identifier)) ||
      !ConditionValue::of(pack_type::kLong, fileIdentifier(place))
           .addTo(query, Combination::kOr, identifier, QueryOperator::kEqual)) {
    return {};
  }
  std::vector<int32_t> back;
  allFoundRecords(catalog_, query, [&](IAssetTag* record) {
    const auto expected = referencedFile(env_, record);
    const KnownState known(env_, catalog_, queryInterface<IAssetInformation>(record));
    const auto likeness = known.likenessOf(file, info.modificationID);
    if (!expected || expected->path != place || likeness == KnownState::Likeness::kNone) return true;
    // Copies may have the time at which they were made. Scanned pages look alike, and may be of one size.
    if (likeness == KnownState::Likeness::kSizeAndTime ||
        (!media::photoMomentOf(nativePath(*path)).empty() && showsOtherPicture(record, file) == false)) {
      back.push_back(idOf(record));
    }
    return true;
  });
  std::erase_if(back, [&](int32_t id) {
    const auto own = fetchRecord(nullptr, id);
    return !own || !CPermissionHelper::hasPermission(sessionOf(env_), own.get(), permission::kModifyRecords) ||
           !keepingOthersEntries(own, [&] { return refreshReference(own, file, {}); });
  });
  return back;
}

/// Whether another file, or none, lies where the record expects its own. False while nobody can tell.
bool CCataloger::hasLostFile(int32_t recordID) {
  const auto record = fetchRecord(nullptr, recordID);
  const auto expected = record ? referencedFile(env_, record) : std::nullopt;
  if (!expected) return false;
  CInterfacePtr<IAssetAccess> file;
  const SavedError missing = SavedError::of([&] { file = accessOf(env_, record); });
  if (file) return isOtherPhoto(record, file, expected->path);
  return missing.code() == static_cast<int32_t>(Error::kFileNotFound) && platform::isMissing(expected->path);
}

/// Where the file has been, if the records of several places have read it. They are those of its copies, or of other
/// photos that were taken in the same second, as raw files may be of one size. Empty for a copy of one that is
/// `present`.
std::string CCataloger::likeliestPlace(const std::vector<Renamed>& readers, const std::vector<Renamed>& present,
                                       IAssetAccess* file) {
  const auto isAtFirst = [&](const Renamed& reader) { return reader.from == readers.front().from; };
  if (present.empty() && std::ranges::all_of(readers, isAtFirst)) return readers.front().from;
  const auto picture = pictureOf(file);
  const auto differenceFrom = [&](IAssetTag* record) {
    const auto known = record && picture ? thumbnailIn(record) : nullptr;
    return known ? differenceOf(known, picture) : INT_MAX;
  };
  // Of copies, the one on which people have worked. It may have been renamed before, and have got a new record each
  // time.
  std::tuple<int, bool, int32_t, std::string> likeliest{INT_MIN, false, 0, {}};
  for (const Renamed& reader : readers) {
    const auto record = fetchRecord(nullptr, reader.id);
    const bool isWorkedOn = record && !notes_->entriesOf(record).empty();
    likeliest = std::max(likeliest, {-differenceFrom(record), isWorkedOn, reader.id, reader.from});
  }
  const int least = -std::get<0>(likeliest);
  const bool isCopy = std::ranges::any_of(present, [&](const Renamed& reader) {
    return differenceFrom(fetchRecord(nullptr, reader.id)) < least / 2;  // Thumbnails may have been turned and saved.
  });
  return isCopy ? std::string() : std::get<3>(likeliest);
}

/// The records of a file that has been renamed or moved to another folder since they have read it.
std::vector<int32_t> CCataloger::followMovedFile(IAssetAccess* file, const CXString& state) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  // Where the central folder has the copies, the records stay with these.
  if (!path || (centralFolder_->copiesAssets() && !centralFolder_->holds(file))) return {};
  const ErrorSilencer quiet;
  const std::string place = nativePath(*path);
  // Whole seconds are those of many files, but no two photos have the same moment too.
  const bool isPhoto = !media::photoMomentOf(place).empty();
  if (!isPhoto && fileStatusOf(file).value_or(platform::FileStatus()).modified.nanoseconds == 0) return {};
  std::vector<Renamed> readers;
  std::vector<Renamed> present;
  for (const Among among : {Among::kNamesakes, Among::kFolder, Among::kAll}) {
    if (!readers.empty() || (among == Among::kAll && !isPhoto)) break;
    readers = readersOf(place, file, state, among).value_or(std::vector<Renamed>());
    std::erase_if(readers, [&](const Renamed& reader) {
      const auto own = fetchRecord(nullptr, reader.id);
      if (!own || endingOf(reader.from) != endingOf(place) || isOfOtherMoment(env_, own, place)) return true;
      if (hasLostFile(reader.id)) return showsOtherPicture(own, file).value_or(false);
      if (isPhoto) present.push_back(reader);
      return true;
    });
  }
  if (readers.empty()) return {};
  const std::string last = likeliestPlace(readers, present, file);
  if (last.empty()) return {};
  std::vector<int32_t> records;
  for (const Renamed& reader : readers) {
    if (reader.from != last && !isPhoto) return {};
    if (reader.from == last) records.push_back(reader.id);
  }
  std::string formerFolder = platform::parentPath(last);
  if (last == waitingPlace(formerFolder)) formerFolder = platform::parentPath(formerFolder);
  const bool hasLeftFolder = formerFolder != platform::parentPath(place) && platform::isFolder(formerFolder);
  std::erase_if(records, [&](int32_t id) {
    const auto own = fetchRecord(nullptr, id);
    if (!own || !CPermissionHelper::hasPermission(sessionOf(env_), own.get(), permission::kModifyRecords)) return true;
    const SelectedRecord moved{
        .session = sessionOf(env_), .env = env_, .catalog = catalog_, .categories = categories_, .tag = own};
    RelocatedFiles().add(moved, file);  // For the categories of the folders.
    return !keepingOthersEntries(own, [&] {
      // That of a folder which has gone may be all that keeps its photos together.
      if (hasLeftFolder) leaveCategoryOf(formerFolder, categoriesInUse_, own);
      return refreshReference(own, file, {});
    });
  });
  return records;
}

/// For the record of a file that another one has replaced.
bool CCataloger::leaveToOther(IAssetTag* record) {
  const auto former = referencedFile(env_, record);
  CInterfacePtr<IAsset> asset;
  int32_t count = 0;
  if (!former || FAILED(record->createAsset(env_->assetStoreMgr, asset.out())) ||
      FAILED(asset->GetRefCount(0, &count))) {
    return false;
  }
  const std::string place = waitingPlace(former->path);
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetRef> reference;
    const auto file = SUCCEEDED(asset->GetRef(0, index, reference.out())) ? reference.as<IWinFileAssetRef>() : nullptr;
    if (!file || FAILED(file->SetPath(place))) return false;
  }
  if (!setReference(record, asset, nullptr)) return false;
  refreshAssetIdentifier(record, asset);
  return duSaveAssetTag(env_, record, tWriteMetaMode::kStoreOnly, false) &&
         SubAssetLinks(env_, [this](int32_t id) { return fetchRecord(nullptr, id); }).updateXRefFields(record, 0);
}
