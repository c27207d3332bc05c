// Which records have read a file, or what lay in its folder.
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <ranges>
#include <tuple>

#include "base/error/error_state.h"
#include "base/file/companions.h"
#include "base/file/path.h"
#include "base/security/md5.h"
#include "base/time/time_value.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/medium_reference.h"
#include "interfaces/assets/relations.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/record.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_copy.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "platform/gui/composed_text.h"
#include "platform/media/photo_moment.h"
#include "platform/media/still_image.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"
#include "platform/system/temporary.h"
#include "services/databases/catalog_utilities.h"
#include "services/values/asset_xref_field.h"

namespace cataloging {

using namespace record_field_uid;

namespace {

std::pair<std::string, std::string> sizeAndTimeIn(const std::string& state) {
  const size_t end = state.rfind('/');
  return {state.substr(end), state.substr(0, end)};
}

/// What tells of the file that a record has read.
constexpr GUID kMarks[] = {kAssetRef, kAssetModificationID, kDataSize};

constexpr int kMostAlike = 20;
/// Archives and many older disks count in steps of two seconds, by the clock where they were written.
constexpr int64_t kCoarsestTime = 2;

ConditionValue nameOf(const std::string& path) {
  return ConditionValue::ofText(gui::composedText(CXString(platform::fileName(path))));
}

/// The same for all spellings that some disk takes for one.
std::string anySpellingOf(std::string_view name) {
  CXString text = gui::composedText(CXString(name));
  text.toLower();
  return text.toUtf8();
}

ConditionValue sizeIn(const std::string& state) {
  return ConditionValue::of(pack_type::kLong, int32_t{std::stoi(state.substr(state.rfind('/') + 1))});
}

/// What asset actions have made of the record's file. Nothing if that refers to other files.
std::optional<std::vector<int32_t>> variantsOf(IAssetTag* record) {
  CAssetXRefField links;
  std::vector<int32_t> variants;
  const auto addVariant = [&](const CXString&, const CAssetXRefField::Reference& link) {
    if (link.relation == kVariantRelation && link.location.empty()) variants.push_back(link.recordID);
    return link.relation == kVariantRelation || link.relation == kContainmentRelation;
  };
  const bool areAll = links.initFromAssetTagField(record, kRelatedSubAssets) && links.enumerateXRefAssets(addVariant);
  return areAll ? std::optional(variants) : std::nullopt;
}

/// Whether the record of something in an archive has read what has the checksum, with which its state ends.
bool hasRead(IAssetTag* packed, uint32_t checksum) {
  const auto state = textOf(queryInterface<IAssetInformation>(packed), kAssetModificationID);
  return state && state->endsWith(u" " + CXString::fromNumber(checksum));
}

/// Whether the file holds what the record of something in an archive has read.
bool holdsPacked(const std::string& path, IAssetTag* packed) {
  platform::File file = platform::File::open(path, platform::FileAccess::kRead);
  std::vector<uint8_t> piece(size_t{1} << 20);
  uLong checksum = 0;
  while (const auto count = file ? file.read(piece.data(), piece.size()) : std::nullopt) {
    if (*count == 0) return hasRead(packed, static_cast<uint32_t>(checksum));
    checksum = crc32_z(checksum, piece.data(), *count);
  }
  return false;
}

/// Whether what lies in an archive is what the file's record has read.
bool holdsUnpacked(CAppEnv* env, IAssetAccess* packed, IAssetTag* record) {
  if (cataloging::contentsOf(env, record).empty() && cataloging::contentsOf(env, record, true).empty()) return false;
  const platform::TemporaryFile file("folionix", endingOf(getAssetName(packed).value_or(CXString()).toUtf8()));
  const auto unpacked = file ? openFileStream(file.path(), StreamMode::kWrite) : nullptr;
  CInterfacePtr<IDataStream> data;
  return unpacked && SUCCEEDED(packed->OpenDataStream(StreamMode::kRead, data.out())) &&
         streams::copyAll(data, unpacked) && holdsContentsOf(env, record, file.path()) == true;
}

/// As "Offer 2024.odt" is beside "Offer.odt".
bool isLongerName(std::string_view path, std::string_view other) {
  const std::string_view name = platform::fileName(path).substr(0, platform::fileName(path).rfind('.'));
  const std::string_view longer = platform::fileName(other);
  return longer.starts_with(name) && longer.find_first_of("-_ (", name.size()) == name.size();
}

bool isBefore(const platform::Timestamp& time, const platform::Timestamp& other, int64_t seconds) {
  return std::pair(time.seconds + seconds, time.nanoseconds) <= std::pair(other.seconds, other.nanoseconds);
}

/// Whether somebody has moved or renamed the file since it was written. What people make from a copy and save under
/// another name, or elsewhere, is written at its place.
bool hasMoved(const std::optional<platform::FileStatus>& file) {
  constexpr int64_t kSaving = 1;  // Programs write another file first, and then give it the name.
  return file && isBefore(file->created, file->modified, 0) && isBefore(file->modified, file->changed, kSaving);
}

/// The same, maybe out of that folder, which may have gone since.
bool mayHaveLeft(const std::string& folder, const std::string& path) {
  const auto file = platform::fileStatus(path);
  const auto former = hasMoved(file) ? platform::fileStatus(folder) : std::nullopt;
  return former ? isBefore(file->changed, former->modified, -1) : hasMoved(file) && platform::isMissing(folder);
}

/// For two names that begin equally. "IMG_1.edited.jpg" has another one than "IMG_1.jpg".
bool hasSameEnding(const std::string& path, const std::string& other) {
  const auto countDots = [](const std::string& file) {
    return std::ranges::count(file.substr(file.find_last_of("/\\") + 1), '.');
  };
  return endingOf(path) == endingOf(other) && countDots(path) == countDots(other);
}

std::string secondOf(const std::string& moment) {
  constexpr size_t kSeconds = 19;
  return moment.substr(0, kSeconds);
}

bool isSound(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  return hasValue(values, kDuration) && !hasValue(values, kWidth);
}

/// As a song does whatever texts it has got. Some programs round its length.
bool lastEquallyLong(IAssetTag* record, IAssetTag* other) {
  constexpr double kRounded = 0.001;
  double length = 0;
  double otherLength = 0;
  return SUCCEEDED(queryInterface<IAssetInformation>(record)->getDouble(kDuration, &length)) &&
         SUCCEEDED(queryInterface<IAssetInformation>(other)->getDouble(kDuration, &otherLength)) &&
         std::abs(length - otherLength) < kRounded;
}

/// Screen recordings and faxes often begin as others do, and the backs of old photos are blank.
bool isToldByPicture(IAssetTag* record, const std::string& path) {
  const auto source = media::openFileSource(path);
  auto picture = source ? std::optional(media::StillImage::open(*source)) : std::nullopt;
  const auto thumbnail = picture && *picture && (*picture)->pageCount() == 1 ? thumbnailIn(record) : nullptr;
  const auto shades = thumbnail ? turnedShadesOf(thumbnail) : std::nullopt;
  return shades && !isBlank(shades->front());
}

}  // namespace

/// Several records may have read one file.
std::vector<FileMatching::Known> FileMatching::united(std::vector<Known> all) {
  const auto fileOf = [](const Known& known) { return std::tie(known.disk, known.path, known.isWaiting, known.state); };
  std::ranges::sort(all, {}, fileOf);
  std::vector<Known> files;
  for (Known& known : all) {
    if (!files.empty() && fileOf(files.back()) == fileOf(known)) {
      files.back().records.push_back(known.records.front());
    } else {
      files.push_back(std::move(known));
    }
  }
  return files;
}

/// For records that hold all these values. Null unless they are indexed.
CInterfacePtr<IQuery> FileMatching::queryFor(const Values& values, QueryOperator op) const {
  const auto query = newRecordQuery(QueryType::kByConditions);
  auto combination = Combination::kOr;
  for (const auto& [field, value] : values) {
    int32_t id = 0;
    if (!query || !isIndexed(cataloger_.layout_, field) || FAILED(cataloger_.layout_->getFieldID(field, &id)) ||
        !value.addTo(query, std::exchange(combination, Combination::kAnd), id, op)) {
      return nullptr;
    }
  }
  return query;
}

/// All records of the folder's files, which name it so. Those from before somebody has shared it name its whole path,
/// and those from another share name it from there.
bool FileMatching::allInFolder(const std::string& folder, const CXString& names,
                               const std::function<bool(IAssetTag* record)>& visit,
                               std::span<const GUID> fields) const {
  const CXString path = gui::composedText(CXString(folder.substr(std::min<size_t>(folder.size(), 1))));
  std::set<CXString> all{names, path};
  std::set<std::string> fromShares;
  for (size_t slash = path.view().find(u'/'); slash != path.view().npos; slash = path.view().find(u'/', slash + 1)) {
    const CXString below = path.view().substr(slash + 1);
    if (all.insert(below).second) fromShares.insert(anySpellingOf(below.toUtf8()));
  }
  all.erase(CXString());
  const auto query = newRecordQuery(QueryType::kByConditions);
  int32_t field = 0;
  const bool isAsked =
      query && isIndexed(cataloger_.layout_, kFolderName) &&
      SUCCEEDED(cataloger_.layout_->getFieldID(kFolderName, &field)) &&
      std::ranges::all_of(all, [&](const CXString& each) {
        return ConditionValue::ofText(each).addTo(query, Combination::kOr, field, QueryOperator::kEqual);
      });
  std::vector<GUID> wanted(fields.begin(), fields.end());
  wanted.insert(wanted.end(), {kFolderName, kServerName});
  // Other disks may have equal folders.
  const auto visitOwn = [&](IAssetTag* record) {
    const auto values = queryInterface<IAssetInformation>(record);
    const std::string folderName = anySpellingOf(textOf(values, kFolderName).value_or(CXString()).toUtf8());
    return (fromShares.contains(folderName) && !hasValue(values, kServerName)) || visit(record);
  };
  return all.empty() || (isAsked && allFoundRecords(cataloger_.catalog_, query, visitOwn, wanted));
}

/// All records of files at the top of a volume or a share. That has no name, and no index finds a text that is empty.
bool FileMatching::allAtTopOf(const CXString& volume, const std::function<bool(IAssetTag* record)>& visit,
                              std::span<const GUID> fields) const {
  constexpr int kMostOnVolume = 100'000;
  const auto query = volume.isEmpty() ? nullptr : queryFor({{kVolumeName, ConditionValue::ofText(volume)}});
  std::vector<GUID> wanted(fields.begin(), fields.end());
  wanted.push_back(kFolderName);
  int count = 0;
  const auto visitAtTop = [&](IAssetTag* record) {
    const bool isAtTop = textOf(queryInterface<IAssetInformation>(record), kFolderName).value_or(CXString()).isEmpty();
    return ++count <= kMostOnVolume && (!isAtTop || visit(record));
  };
  return query && allFoundRecords(cataloger_.catalog_, query, visitAtTop, wanted);
}

/// All records of files in the folder of this one. False if the catalog gives no answer.
bool FileMatching::allBeside(IAssetAccess* file, const std::function<bool(IAssetTag* record)>& visit,
                             std::span<const GUID> fields) const {
  const auto here = read(file, /*withPicture=*/false).as<IAssetInformation>();
  if (!here) return false;
  const CXString names = textOf(here, kFolderName).value_or(CXString());
  const std::string path = nativePath(localFilePath(file).value_or(CXString()));
  return allInFolder(platform::parentPath(path), names, visit, fields) &&
         (!names.isEmpty() || allAtTopOf(textOf(here, kVolumeName).value_or(CXString()), visit, fields));
}

/// The same for a file that may have gone, maybe with its disk. Other disks may have equal folders. What somebody had
/// deleted before doesn't count.
bool FileMatching::allBeside(const Known& known, const std::function<bool(const Known& other)>& visit) const {
  const auto own = cataloger_.fetchRecord(nullptr, known.records.front()).as<IAssetInformation>();
  const auto names = own ? textOf(own, kFolderName) : std::nullopt;
  if (!names) return false;
  const bool mayHaveGone = hasGone(cataloger_.env_, queryInterface<IAssetTag>(own.get()));
  const auto visitOwn = [&](IAssetTag* record) {
    const auto other = marksOf(record);
    const bool isBeside = other && other->folder() == known.folder();
    return !isBeside || (!mayHaveGone && hasGone(cataloger_.env_, record)) || visit(*other);
  };
  if (names->isEmpty()) return allAtTopOf(textOf(own, kVolumeName).value_or(CXString()), visitOwn, kMarks);
  const auto query = queryFor({{kFolderName, ConditionValue::ofText(*names)}});
  return query && allFoundRecords(cataloger_.catalog_, query, visitOwn, kMarks);
}

/// Otherwise a file that has also been changed since would pass for a new one, and have two records.
void FileMatching::followSpelling(IAssetTag* record, Known& known, const std::string& folder,
                                  const Spellings& names) const {
  const std::string name(platform::fileName(known.path));
  const auto [first, last] = names.equal_range(anySpellingOf(name));
  const auto isItself = [&](const auto& each) { return each.second == name; };
  const std::string former = platform::parentPath(known.path);
  if (known.isWaiting || first == last || (former == folder && std::any_of(first, last, isItself)) ||
      (former != folder && anySpellingOf(former) != anySpellingOf(folder))) {
    return;
  }
  const auto own = accessOf(cataloger_.env_, record);
  for (auto each = first; own && each != last; ++each) {
    const std::string present = platform::joinPath(folder, each->second);
    if (!isSameAsset(own, fileAt(present))) continue;
    known.path = present;
    known.isRespelled = true;
    return;
  }
}

/// The folder's records. None if the catalog gives no answer.
FileMatching::Folder FileMatching::recordsIn(const std::string& folder, IAssetAccess* file) {
  constexpr int kMostOthers = 10;  // A card may be full of new photos.
  constexpr size_t kMostReplaced = 1'000;
  std::vector<std::pair<Known, std::string>> replaced;  // With the moments of the photos at their places.
  Folder found;
  std::vector<Known> exchanged;
  Spellings names;
  for (std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    names.emplace(anySpellingOf(name), std::move(name));
  }
  const bool areKnown = allBeside(
      file,
      [&](IAssetTag* record) {
        auto known = marksOf(record);
        if (known) followSpelling(record, *known, folder, names);
        if (!known || platform::parentPath(known->path) != folder) return true;
        if (!known->isWaiting && isCurrent(record, known->path)) {
          if (hasOtherNumber(cataloger_.env_, record, known->path)) {
            exchanged.push_back(std::move(*known));
          } else {
            found.unchanged.emplace(known->path, known->moment);
          }
        } else if (known->isRespelled || mayHaveLostFile(record, *known)) {
          found.lost.push_back(std::move(*known));
        } else if (replaced.size() < kMostReplaced && hasLostPlace(record, *known)) {
          auto there = marksOf(known->path);
          known->isRedated = there && replaced.size() < kMostOthers && looksAlike(*known, *there) == true &&
                             isTelling(there->picture->value().front()) && hasSamePicture(idOf(record), there->path);
          if (known->isRedated) {
            found.lost.push_back(std::move(*known));
          } else if (there) {
            replaced.emplace_back(std::move(*known), momentOf(*there));
          }
        }
        return true;
      },
      kMarks);
  if (!areKnown) return {};
  // Somebody may have numbered the photos anew, and written texts into them.
  std::set<std::string> moments;
  for (const auto& [known, moment] : replaced) moments.insert(moment);
  for (auto& [known, moment] : replaced) {
    if (!known.moment.empty() && moments.contains(known.moment)) found.lost.push_back(std::move(known));
  }
  for (std::vector<Known>* const records : {&exchanged, &found.lost}) stayInRenamedFolder(*records);
  keepExchanged(exchanged, found);
  found.lost = united(std::move(found.lost));
  leavePlaces(found.lost);
  return found;
}

/// Somebody may have renamed the folder, and goes on with a copy of it under the former name, or with the next files.
/// The records stay with the files that they have read, and with those that he has worked on since, where the folder is
/// known by its number.
void FileMatching::stayInRenamedFolder(std::vector<Known>& records) {
  constexpr size_t kEnough = 3;  // To tell for all.
  if (records.empty()) return;
  const std::string former = platform::parentPath(records.front().path);
  std::string folder = renamedPlaceOf(former);
  if (folder.empty()) folder = filedPlaceOf(former, records);
  const bool isTold = !folder.empty();
  for (size_t index = 0; index < std::min(kEnough, records.size()) && folder.empty(); ++index) {
    folder = renamedFolderOf(records[index]);
  }
  if (folder.empty()) return;
  records = united(std::move(records));
  std::erase_if(records, [&](Known& known) {
    const std::string own = platform::joinPath(folder, platform::fileName(known.path));
    const auto isEdited = [&] {
      auto file = isTold ? marksOf(own) : std::nullopt;
      return file && !isOtherPhoto(known, *file);
    };
    const bool isThere =
        !known.identity.empty() && !isOwnFile(known, known.path) && (isOwnFile(known, own) || isEdited());
    auto present = recordsAt(own);
    if (isThere && isTold && present != std::vector<int32_t>() && present != known.records) {
      // That folder may have replaced another renamed one, whose records leave it first.
      follow(fileAt(own), /*hasRecord=*/true);
      present = recordsAt(own);
    }
    if (present == known.records) return true;
    if (!isThere || present != std::vector<int32_t>() || !mayChange(known.records)) return false;
    // The copy gets the same texts only with a record of its own.
    auto copy = cataloger_.addsRecords_ ? std::nullopt : marksOf(known.path);
    if (copy && holdsSame(known, *copy) == true) return false;
    for (const int32_t id : known.records) leadTo(id, known.path, own);
    return true;
  });
}

/// Where somebody has filed the folder that another one has replaced, as in "Archive/2026". Empty if it can't be told.
std::string FileMatching::filedPlaceOf(const std::string& folder, const std::vector<Known>& records) {
  constexpr size_t kEnough = 3;  // One may have been deleted since.
  const std::string identity = formerFolder(folder).identity;
  if (identity.empty() || identity == platform::lastingIdentityOnDisk(folder)) return {};
  const auto isInIt = [&](const std::string& path) {
    return platform::lastingIdentityOnDisk(platform::parentPath(path)) == identity;
  };
  FilesAround& files = filesAround(folder);
  for (const Known& known : records | std::views::take(kEnough)) {
    const std::string path = files.findName(platform::fileName(known.path), &furtherFolders_, isInIt);
    if (!path.empty()) return platform::parentPath(path);
  }
  return {};
}

/// Who deletes or files a scan gives its name to the next one. So what has come to the place of a file that had gone is
/// another one, unless it proves to be that. A program that exports the same picture again writes other bytes. Of an
/// archive that was packed anew, its contents tell, and of a document, when somebody has begun it. Filled forms share
/// that with the blank one, but whoever signs or annotates a PDF document adds to its end.
bool FileMatching::isSuccessorOfGone(const Known& known, const std::string& path) {
  const auto fetch = [this](int32_t id) { return cataloger_.fetchRecord(nullptr, id); };
  const auto record = fetch(known.records.front());
  const auto hasComeBack = [&] {
    const std::string origin = originOf(cataloger_.env_, record);
    const std::string present = origin.empty() ? origin : originIn(path);
    return !origin.empty() &&
           (isWorkedOn(platform::fileName(path)) ? present.empty() || present == origin
                                                 : present == origin && platform::beginsAsMarked(path, known.contents));
  };
  if (!record || !((hasGone(cataloger_.env_, record) && !hasComeBack()) || showsSuccessorOfOriginal(known)) ||
      hasSamePicture(known.records.front(), path)) {
    return false;
  }
  // What was made of the file may lie in another one.
  const auto isPackedThere = [&](int32_t id) {
    const auto packed = fetch(id);
    const auto member = packed ? accessOf(cataloger_.env_, packed).as<IZipAssetAccess>() : nullptr;
    CInterfacePtr<IAssetAccess> archive;
    const bool isPacked = member && SUCCEEDED(member->GetArchiveAsset(archive.out()));
    const auto place = isPacked ? localFilePath(archive) : std::nullopt;
    return place && nativePath(*place) == path && !isOtherMember(packed, member.as<IAssetAccess>());
  };
  return std::ranges::none_of(SubAssetLinks(cataloger_.env_, fetch).recordsBelow(record), isPackedThere);
}

void FileMatching::leavePlaces(std::vector<Known>& lost) {
  for (Known& known : lost) {
    if (known.isWaiting || !platform::exists(known.path) || !isSuccessorOfGone(known, known.path) ||
        !mayChange(known.records)) {
      continue;
    }
    for (const int32_t id : known.records) leadTo(id, known.path, {});
    known.isWaiting = true;
  }
}

void FileMatching::noteAdded(IAssetTag* record) {
  const ErrorSilencer quiet;
  const std::string version = versionMarkOf(record);
  if (version.empty()) return;
  added_[version].push_back({.record = idOf(record)});
  new_.insert(idOf(record));
}

/// Equal for all versions of a photo that somebody may have edited and filed. Scans have no moment, so only those with
/// the very same picture count as one. Empty for what has neither.
std::string FileMatching::versionMarkOf(IAssetTag* record) const {
  const std::string moment = cataloging::momentOf(cataloger_.env_, record);
  if (!moment.empty()) return secondOf(moment);
  const auto values = queryInterface<IAssetInformation>(record);
  // To draw each thumbnail would take long where thousands of scans have gone.
  const auto thumbnail = hasValue(values, kWidth) ? readBinaryValue(values, kThumbnail) : std::nullopt;
  if (!thumbnail) return {};
  const MD5Digest digest = md5Of(*thumbnail);
  return {digest.begin(), digest.end()};
}

/// Whether the catalog knows another photo of its moment than these two, as that may be of a burst, wherever it lies by
/// now. Cameras write these within seconds, and people catalog them together.
bool FileMatching::hasNeighbour(const Known& known, const Marks& photo) {
  constexpr int kMostApart = 2;
  const std::string& former = formerPathOf(known);
  const std::string ending = endingOf(isBackup(former) ? photo.path : former);
  const auto isNeighbour = [&](const Known& other) {
    const bool isNewCopy = other.contents == photo.contents && new_.contains(other.records.front());
    const bool isCopy = (!other.contents.empty() && (other.contents == known.contents || isNewCopy)) ||
                        platform::fileName(other.path) == platform::fileName(known.path);
    return other.path != known.path && other.path != photo.path && !isCopy && endingOf(formerPathOf(other)) == ending;
  };
  const auto hasLeftToo = [&](const Known& other) {
    return media::areOfOneMoment(other.moment, known.moment) && isNeighbour(other);
  };
  const auto filed = filed_.find(secondOf(known.moment));
  if (filed != filed_.end() && std::ranges::any_of(filed->second, hasLeftToo)) return true;
  // A program has saved its photo anew, while the others are where they were.
  if (isBackup(known.path) && !isBackup(former)) return false;
  const auto isAround = [&](const GUID& field, int64_t time, const auto& isOther) {
    for (int64_t near = time - kMostApart; near <= time + kMostApart; ++near) {
      if (std::ranges::any_of(recordsAmong(photosOf(field, near), known.moment, &Marks::moment), isOther)) return true;
    }
    return false;
  };
  for (const GUID& field : {kRecordCreated, kAssetModified}) {
    if (isAround(field, timeOfCataloging(known, field), isNeighbour)) return true;
  }
  // This one may have been edited and cataloged anew since, while the others are as the camera has written them.
  const auto clock = media::secondsBetween("1970:01:01 00:00:00", known.moment);
  uint32_t taken = 0;
  if (clock) oiuConvertDateToUTC(static_cast<uint32_t>(*clock), &taken);
  const auto hasStayed = [&](const Known& other) { return isNeighbour(other) && platform::exists(other.path); };
  return clock && isAround(kAssetModified, taken, hasStayed);
}

/// Of records that were made in that second, or files that were written then. By their moments.
const FileMatching::ByMark& FileMatching::photosOf(const GUID& field, int64_t time) {
  const auto [photos, isNew] = photosOf_.try_emplace({field == kRecordCreated, time});
  const auto add = [&](IAssetTag* record) {
    photos->second.emplace(cataloging::momentOf(cataloger_.env_, record), idOf(record));
    return true;
  };
  const auto query = isNew ? queryFor({{field, ConditionValue::ofDate(static_cast<uint32_t>(time), true)}}) : nullptr;
  if (query) allFoundRecords(cataloger_.catalog_, query, add, kMarks);
  return photos->second;
}

/// A program may have edited the photo, renamed and filed it before the run, so that only its moment tells, and its
/// picture where that is not exact. To look for these in the whole catalog would take too long with each new photo.
void FileMatching::noteFiled(IAssetTag* record, const Known& gone) {
  const std::string version = versionMarkOf(record);
  if (added_.contains(version)) filed_[version].push_back(gone);
}

/// Photos whose records have gone to copies, or whose places others have taken, may have been edited and renamed, too.
void FileMatching::noteFiledOfOthers() {
  const auto note = [&](int32_t id, bool isDisplaced) {
    const auto record = cataloger_.fetchRecord(nullptr, id);
    const auto known = record ? marksOf(record) : std::nullopt;
    if (known && known->isWaiting == isDisplaced) noteFiled(record, *known);
  };
  for (const auto& [id, former] : atCopies_) note(id, false);
  for (const int32_t id : displaced_) note(id, true);
}

void FileMatching::describeFiled() {
  for (auto& [version, gone] : filed_) {
    const bool areMany = gone.size() > kMostAlike;
    if (areMany && gone.front().moment.empty()) continue;  // As icons are.
    // Of several scans with one picture, as copies in two folders are, only the names tell whose texts these are.
    const auto isOneOfSeveral = [&](const Known& known) {
      return known.moment.empty() && added_.at(version).size() > 1 &&
             std::ranges::any_of(gone, [&](const Known& other) {
               return other.records != known.records && !addsNothingTo(known, other);
             });
    };
    const auto describe = [&](bool areSame) {
      for (Known& known : gone) {
        if (areSame || !isOneOfSeveral(known)) known.isDescribed |= describeFiled(known, added_.at(version), areSame);
      }
    };
    // Somebody may have gone on with a copy of what had gone before. A backup that a run has met since is none.
    const auto lastChangeOf = [&](const Known& known) {
      const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
      const int64_t changed = record ? AssetNotes::lastChangeByPeople(record) : 0;
      return changed == timeOfCataloging(known, kRecordCreated) ? 0 : changed;
    };
    if (!areMany) std::ranges::stable_sort(gone, std::greater(), lastChangeOf);
    // People keep versions of one photo side by side, and each has texts of its own.
    if (gone.size() > 1) describe(true);
    std::ranges::stable_partition(gone, std::logical_not(), &Known::isDescribed);
    describe(false);
  }
  filed_.clear();
}

bool FileMatching::describeFiled(Known& known, std::vector<Added>& added, bool areSame) {
  constexpr size_t kLongestBurst = 30;  // Somebody may have dated all scans to one day.
  const auto gone = cataloger_.fetchRecord(nullptr, known.records.front());
  if (!gone || added.empty() || added.size() > kLongestBurst) return false;
  // Somebody may have copied the photo before and after he has edited it, or let a program edit and rename all copies.
  std::set<std::string> versions;
  for (const Added& each : added) {
    const auto record = cataloger_.fetchRecord(nullptr, each.record);
    const auto photo = record ? marksOf(record) : std::nullopt;
    if (photo && !isBackup(photo->path)) versions.insert(photo->contents);
  }
  versions.erase(known.contents);
  const bool isOnlyAdded = added.size() == 1 || (versions.size() == 1 && !versions.contains(""));
  const bool isAtCopy = atCopies_.contains(known.records.front());
  const size_t described = std::erase_if(added, [&](Added& each) {
    const auto record = cataloger_.fetchRecord(nullptr, each.record);
    const auto photo = record ? marksOf(record) : std::nullopt;
    // Somebody may have worked on the new record already.
    const bool isNew = photo && timeOfCataloging(*photo, kRecordModified) == timeOfCataloging(*photo, kRecordCreated);
    const bool areUndated = isNew && known.moment.empty() && photo->moment.empty();
    const bool hasItsName = photo && platform::fileName(known.path) == platform::fileName(photo->path);
    const bool mayBeIt = areUndated ? (hasItsName || !areSame) && isToldByPicture(record, photo->path)
                                    : isNew && media::areOfOneMoment(known.moment, photo->moment);
    if (!mayBeIt || (isAtCopy && !isAtCopyOf(known, *photo))) return false;
    if (!each.file) each.file = marksOf(photo->path);
    const bool isTold =
        !areSame && ((media::isExact(known.moment) && media::isExact(photo->moment)) ||
                     isBackupOf(known.path, photo->path) || (isOnlyAdded && isNamedByPeople(known, *photo)));
    if (!each.file || !(isTold ? !hasNothingOf(known, *each.file) : haveSamePixels(known, *each.file))) return false;
    cataloger_.describeLike(record, gone);
    return duSaveAssetTag(cataloger_.env_, record, tWriteMetaMode::kStoreOnly, true);
  });
  // Otherwise, what people delete of these texts would come back with the next version.
  if (described > 0 && !isAtCopy && !hasGone(cataloger_.env_, gone)) cataloger_.noteGone(gone);
  return described > 0;
}

/// The same for all photos of a folder that has gone itself. The others don't pass for gone: people take whole folders
/// away, and bring back what they have made of them.
void FileMatching::noteFiledFrom(int32_t category, const std::string& folder) {
  std::vector<int32_t> missing;
  const auto compare = [&](IAssetTag* record) {
    if (added_.contains(versionMarkOf(record)) && !hasGone(cataloger_.env_, record)) missing.push_back(idOf(record));
    return true;
  };
  allRecordsInCategory(cataloger_.catalog_, category, compare, std::array{kAssetRef, kWidth, kThumbnail});
  for (const int32_t id : missing) {
    const auto record = cataloger_.fetchRecord(nullptr, id);
    auto known = record ? marksOf(record) : std::nullopt;
    const bool isLost = known && !known->isWaiting && platform::parentPath(known->path) == folder &&
                        platform::isMissing(known->path) && mayHaveLostFile(record, *known);
    if (isLost && mayChange({id})) noteFiled(record, *known);
  }
  noteFiledFromFoldersIn(category, folder);
}

void FileMatching::noteFiledFromFoldersIn(int32_t category, const std::string& folder) {
  ICategories* const categories = cataloger_.categoriesInUse_;
  int32_t count = 0;
  if (!categories || category == 0) return;
  categories->countKids(category, &count);
  for (int32_t index = 0, kid = 0; index < count; ++index) {
    CXString name;
    CXString path;
    // To ask a server where each folder lies would take long.
    const bool mayHaveGone = SUCCEEDED(categories->getIndKid(category, index, &kid)) &&
                             SUCCEEDED(categories->getCategoryName(kid, &name)) &&
                             platform::isMissing(platform::joinPath(folder, name.toUtf8())) &&
                             SUCCEEDED(categories->getWindowsFolder(kid, &path));
    const std::string inner = path.toUtf8();
    if (mayHaveGone && platform::parentPath(inner) == folder && platform::isMissing(inner)) {
      noteFiledFrom(kid, inner);
    }
  }
}

void FileMatching::addWalked(IAssetAccess* folder) {
  walked_.emplace_back(folder);
  // Its category is about to be told of what lies there now.
  if (const auto path = localFilePath(folder)) formerFolder(nativePath(*path));
}

void FileMatching::noteGone() {
  const ErrorSilencer quiet;
  std::set<std::string> walked;
  for (const auto& folder : std::exchange(walked_, {})) {
    noteGoneFrom(folder);
    if (const auto path = localFilePath(folder)) walked.insert(nativePath(*path));
  }
  const auto former = std::exchange(formerFolders_, {});
  for (const auto& [path, folder] : former) {
    if (added_.empty() || folder.category == 0) {
      // No new photo may have come from there.
    } else if (walked.contains(path)) {
      noteFiledFromFoldersIn(folder.category, path);
    } else if (platform::isMissing(path)) {
      noteFiledFrom(folder.category, path);
    }
  }
  if (!added_.empty()) noteFiledOfOthers();
  describeFiled();
  for (const auto& [path, folder] : former) leaveRenamedFolder(path, folder);
}

/// Somebody may have sorted out some photos before.
void FileMatching::leaveRenamedFolder(const std::string& path, const FormerFolder& former) const {
  ICategories* const categories = cataloger_.categoriesInUse_;
  CXString present;
  if (former.category == 0 || former.isNamedByPeople || !categories ||
      FAILED(categories->getWindowsFolder(former.category, &present)) || present.toUtf8() == path ||
      !isOnlyFolder(cataloger_.catalog_, *categories, former.category, present.toUtf8())) {
    return;
  }
  for (const auto& [folder, records] : former.records) {
    if (folder == present.toUtf8()) continue;
    for (const int32_t id : records) {
      const auto record = cataloger_.fetchRecord(nullptr, id);
      const auto assigned = record.as<IAssetTagCategories>();
      const bool isInBoth =
          assigned && isInCategory(assigned, former.category) && isFiledUnder(folder, *categories, assigned);
      if (!isInBoth) continue;
      cataloger_.keepingOthersEntries(record, [&] {
        return SUCCEEDED(assigned->removeCategory(former.category)) &&
               duSaveAssetTag(cataloger_.env_, record, tWriteMetaMode::kStoreOnly, false);
      });
    }
  }
}

/// Only of those whose names other files may get. People take letters and drawings elsewhere, and bring back what they
/// have made of them. But some tell when they were begun, and so whether they are others.
void FileMatching::noteGoneFrom(IAssetAccess* folder) {
  AssetBaseInfo info;
  const auto path = localFilePath(folder);
  const auto status = path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
  const auto listed = status ? platform::listFolder(nativePath(*path)) : std::nullopt;
  if (!listed || !cataloger_.GetAssetBaseInfo(folder, &info)) return;
  const std::set<std::string_view> names(listed->begin(), listed->end());
  const CXString within = info.folder.isEmpty() ? info.name : info.folder + u'/' + info.name;
  const std::string& former = formerFolder(nativePath(*path)).identity;
  const bool isReplaced = !former.empty() && former != platform::lastingIdentityOnDisk(nativePath(*path));
  std::vector<int32_t> missing;
  const auto canTell = [&](const std::string& file, IAssetTag* record) {
    return !isWorkedOn(file) || !originOf(cataloger_.env_, record).empty();
  };
  const auto compare = [&](IAssetTag* record) {
    const auto name = textOf(queryInterface<IAssetInformation>(record), kAssetName);
    const std::string file = name ? name->toUtf8() : std::string();
    const bool isMissing = !file.empty() && !names.contains(file);
    if (isMissing && (isReplaced || canTell(file, record)) && !hasGone(cataloger_.env_, record)) {
      missing.push_back(idOf(record));
    }
    return true;
  };
  constexpr std::array kCompared{kAssetName, kAssetRef};
  // Records don't name the top of a volume as that itself is named. What lies there tells.
  const auto around = platform::fileStatus(platform::parentPath(nativePath(*path)));
  CInterfacePtr<IAssetAccess> inside;
  for (auto name = names.begin(); around && around->device != status->device && !inside && name != names.end();) {
    inside = fileAt(platform::joinPath(nativePath(*path), *name++));
  }
  const auto shares = platform::sharedFolders();
  const auto share = std::ranges::find(shares, nativePath(*path), &platform::Share::folder);
  const bool areKnown = inside ? allBeside(inside, compare, kCompared)
                               : allInFolder(nativePath(*path), within, compare, kCompared) &&
                                     (share == shares.end() || allAtTopOf(share->name, compare, kCompared));
  if (!areKnown || missing.empty()) return;
  // While a drive is closed, the folder shows that was there before. Whatever goes from a folder changes it, but
  // recorders and memory sticks don't note that.
  const auto disk = platform::mountOf(nativePath(*path));
  const bool isOnStick = disk && disk->isRemovable();
  std::vector<Known> lost;
  for (const int32_t id : missing) {
    const auto record = cataloger_.fetchRecord(nullptr, id);
    auto known = record ? marksOf(record) : std::nullopt;
    const bool isLost = known && !known->isWaiting && platform::parentPath(known->path) == nativePath(*path) &&
                        (isOnStick || status->modified.seconds >= timeOfCataloging(*known, kRecordCreated)) &&
                        platform::isMissing(known->path) && mayHaveLostFile(record, *known);
    if (isLost) lost.push_back(std::move(*known));
  }
  // Where this folder is empty, no file has led them there, and its category knows the one that it has replaced no
  // more.
  if (isReplaced) stayInRenamedFolder(lost);
  const SubAssetLinks links(cataloger_.env_, [this](int32_t id) { return cataloger_.fetchRecord(nullptr, id); });
  for (const Known& known : lost) {
    for (const int32_t id : known.records) {
      const auto record = cataloger_.fetchRecord(nullptr, id);
      const auto variants = record && canTell(known.path, record) ? variantsOf(record) : std::nullopt;
      if (!variants || !mayChange({id})) continue;
      noteFiled(record, known);
      cataloger_.noteGone(record);
      for (const int32_t variant : *variants) madeOfGone_.emplace(variant, id);
      for (const auto& inner : links.fetchBelow(record)) {
        for (const int32_t variant : resultsOf(inner)) madeOfGone_.emplace(variant, idOf(inner));
      }
    }
  }
}

/// Of records whose files are in the states that they have read, but have other numbers on the disk. A backup or
/// another disk gives new ones, while exchanged files have those that other records know.
void FileMatching::keepExchanged(std::vector<Known>& all, Folder& folder) {
  constexpr int kEnoughUnknown = 100;  // To tell that the disk has numbered its files anew.
  using NumberAndState = std::pair<std::string, std::string>;
  std::set<NumberAndState> known;
  std::set<NumberAndState> present;
  for (const std::vector<Known>* records : {&all, &folder.lost}) {
    for (const Known& each : *records) known.emplace(each.identity, each.state);
  }
  for (const Known& each : all) present.emplace(platform::lastingIdentityOnDisk(each.path), each.state);
  for (Known& each : all) {
    auto file = marksOf(each.path);
    const auto isSame = file ? holdsSame(each, *file) : std::nullopt;
    const bool isNumberKnown = present.contains({each.identity, each.state}) ||
                               known.contains({platform::lastingIdentityOnDisk(each.path), each.state});
    const bool mayHaveOwner = (isSame ? *isSame : !isNumberKnown) && unknownNumbers_ < kEnoughUnknown;
    std::vector<Known> owners = mayHaveOwner ? ownersOfFileAt(each) : std::vector<Known>();
    // Of two that hold the same, as when folders with copies are merged, the texts tell which record stays: those on
    // which somebody has worked last, if both have some.
    const auto isDescribed = [&](const Known& owner) {
      return platform::isMissing(owner.path) && !addsNothingTo(each, owner) &&
             (addsNothingTo(owner, each) || isDescribedAfter(owner, each));
    };
    const bool isExchanged =
        isSame ? !*isSame || std::ranges::any_of(owners, isDescribed) : isNumberKnown || !owners.empty();
    if (isExchanged) {
      folder.lost.push_back(std::move(each));
    } else {
      if (owners.empty()) ++unknownNumbers_;
      folder.unchanged.emplace(each.path, each.moment);
    }
  }
}

/// Other records that have read the very file that lies at this one's place, and have lost it.
std::vector<FileMatching::Known> FileMatching::ownersOfFileAt(const Known& known) {
  const auto file = marksOf(known.path);
  std::vector<Known> owners = file ? recordsOfSameFile(*file) : std::vector<Known>();
  std::erase_if(owners, [&](Known& owner) {
    return owner.path == known.path || !isSameUnchanged(owner, *file) || !hasLostFile(owner, *file);
  });
  return owners;
}

/// Whether nobody has entered anything for the other one, but what it has got from this one, or sorted it into a
/// category that this one lacks.
bool FileMatching::addsNothingTo(const Known& known, const Known& other) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto added = cataloger_.fetchRecord(nullptr, other.records.front());
  if (!record || !added) return false;
  const AssetNotes::Entries entries = cataloger_.notes_->entriesOf(added);
  // Somebody may have cleared what it has got.
  const bool isAsGiven =
      AssetNotes::hasInherited(added) ? entries == cataloger_.notes_->entriesOf(record) : entries.empty();
  if (!isAsGiven) return false;
  return std::ranges::all_of(cataloger_.chosenCategoriesOf(added), [&](int32_t category) {
    return isInCategory(record.as<IAssetTagCategories>(), category);
  });
}

/// Photos that were only marked get the texts of the other one at the end of the run, while letters don't. Where the
/// other one has no such marks, it makes no difference which came first.
bool FileMatching::isDescribedAfter(const Known& known, const Known& other) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto before = cataloger_.fetchRecord(nullptr, other.records.front());
  if (!record || !before) return false;
  const AssetNotes::Entries entries = cataloger_.notes_->entriesOf(record);
  const AssetNotes::Entries others = cataloger_.notes_->entriesOf(before);
  const bool isMarked =
      AssetNotes::descriptionIn(entries, false) != Description::kTexts && !AssetNotes::hasInherited(record);
  if (isMarked && known.moment.empty()) return false;
  const auto isOfBoth = [&](const auto& entry) {
    return std::ranges::count(others, entry.field, &AssetNotes::Entry::field) > 0;
  };
  return (isMarked && std::ranges::none_of(entries, isOfBoth)) ||
         AssetNotes::lastChangeByPeople(record) > AssetNotes::lastChangeByPeople(before);
}

/// Nothing if that can't be told, or where many records hold these values.
std::optional<std::vector<FileMatching::Known>> FileMatching::recordsWith(const Values& values,
                                                                          QueryOperator op) const {
  const auto query = queryFor(values, op);
  std::vector<Known> found;
  int32_t count = 0;
  const bool areKnown = query && allFoundRecords(
                                     cataloger_.catalog_, query,
                                     [&](IAssetTag* record) {
                                       if (auto known = marksOf(record)) found.push_back(std::move(*known));
                                       return ++count <= kMostAlike;
                                     },
                                     kMarks);
  return areKnown ? std::optional(united(std::move(found))) : std::nullopt;
}

/// None where many files share them, as the pages and thumbnails of programs do. `mark` stands for the values.
std::vector<FileMatching::Known> FileMatching::recordsUnlessCommon(const std::string& mark,
                                                                   const Values& values) const {
  if (common_.contains(mark)) return {};
  auto found = recordsWith(values);
  if (!found) common_.insert(mark);
  return std::move(found).value_or(std::vector<Known>());
}

std::vector<FileMatching::Known> FileMatching::recordsOfNameAndSize(const Present& file) const {
  const std::string both = file.state.substr(file.state.rfind('/')) + '/' + std::string(platform::fileName(file.path));
  return recordsUnlessCommon(both, {{kAssetName, nameOf(file.path)}, {kDataSize, sizeIn(file.state)}});
}

/// Within the step of the coarsest disks. Where many files share time and size, as tracks that were recorded at once,
/// only those of its name.
std::vector<FileMatching::Known> FileMatching::recordsOfTimeAndSize(const Present& file) const {
  const auto status = platform::fileStatus(file.path);
  if (!status) return {};
  std::vector<Known> all;
  const int64_t first = status->modified.seconds;
  for (int64_t time = first; time <= first + int{status->modified.nanoseconds == 0}; ++time) {
    if (!std::in_range<uint32_t>(time)) return recordsOfNameAndSize(file);  // Records keep no such date.
    auto found = recordsWith({{kAssetModified, ConditionValue::of(pack_type::kLong, static_cast<uint32_t>(time))},
                              {kDataSize, sizeIn(file.state)}});
    if (!found) return recordsOfNameAndSize(file);
    std::ranges::move(*found, std::back_inserter(all));
  }
  return all;
}

/// All of the file's size, by what their files hold. That is empty where the catalog doesn't know it.
const FileMatching::ByMark& FileMatching::recordsOfSize(const Present& file) {
  constexpr int kMostOfSize = 50'000;
  const auto [ofSize, isNew] = ofSize_.try_emplace(std::string(sizeTextIn(file.state)));
  auto& records = ofSize->second;
  const auto query = isNew ? queryFor({{kDataSize, sizeIn(file.state)}}) : nullptr;
  int count = 0;
  const auto add = [&](IAssetTag* record) {
    const bool isLast = ++count == kMostOfSize;  // There may be others, of which nothing is known.
    records.emplace(isLast ? std::string() : cataloging::contentsOf(cataloger_.env_, record), idOf(record));
    return !isLast;
  };
  if (query) allFoundRecords(cataloger_.catalog_, query, add, kMarks);
  return records;
}

/// Whether the catalog knows that no other file holds the same as that of the record.
bool FileMatching::isOnlyOne(const Present& file, int32_t recordID) {
  const ByMark& records = recordsOfSize(file);
  const auto first = records.lower_bound({file.contents, 0});
  // A record that this run has made may not be among them.
  return !file.contents.empty() && first != records.end() && *first == std::pair(file.contents, recordID) &&
         !hasUnknownContents(records) && (std::next(first) == records.end() || std::next(first)->first != first->first);
}

/// Records of former versions, which have read only parts of files, and haven't learned more yet. Files of equal size
/// often differ elsewhere, so their names must tell, too.
std::vector<FileMatching::Known> FileMatching::recordsOfFormerContents(Present& file) const {
  std::vector<Known> found = recordsOfNameAndSize(file);
  std::erase_if(found, [&](const Known& known) {
    const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
    const std::string former = record ? cataloging::contentsOf(cataloger_.env_, record, /*areFormer=*/true) : "";
    return former.empty() || former != platform::formerContentsOnDisk(file.path);
  });
  for (Known& known : found) known.contents = contentsOf(file);
  return found;
}

/// The records that have read what the file holds, whatever its time and its name were. None whose own file is still
/// in its place.
std::vector<FileMatching::Known> FileMatching::recordsOfContents(Present& file) {
  const ByMark& records = recordsOfSize(file);
  std::vector<Known> found = hasUnknownContents(records) ? recordsOfFormerContents(file) : std::vector<Known>();
  const bool areAnyKnown = !records.empty() && !records.rbegin()->first.empty();
  if (areAnyKnown && !common_.contains(contentsOf(file))) {
    auto same = recordsAmong(records, file.contents, &Marks::contents);
    if (same.size() > kMostAlike) {
      common_.insert(file.contents);
    } else {
      std::ranges::move(same, std::back_inserter(found));
    }
  }
  std::erase_if(found, [&](const Known& known) {
    const auto own = marksOf(known.path);
    return own && own->state == known.state;
  });
  return found;
}

/// Whether the file has the time that the record has read, or what its disk keeps of that.
bool FileMatching::isOfCoarserTime(const Marks& file, const Marks& known) {
  return KnownState::isCutOff(sizeAndTimeIn(file.state).second, sizeAndTimeIn(known.state).second);
}

/// The same, or the other way round: whoever has cataloged the file over the network knows only a part of its time.
bool FileMatching::areOfOneTime(const Marks& file, const Marks& known) {
  return known.state == file.state || isOfCoarserTime(file, known) || isOfCoarserTime(known, file);
}

/// Copies of a template or a form hold the same as others, whose captions don't belong to them. They are younger than
/// their time, or have one of their own.
bool FileMatching::isWrittenAtPlace(const Known& known) const {
  return timeOfCataloging(known, kAssetCreated) <= timeOfCataloging(known, kAssetModified);
}

void FileMatching::noteFormerContents(IAssetTag* record, const std::string& path) {
  auto known = marksOf(record);
  if (!known || known->contents.empty()) return;
  // Dated photos tell by themselves what has become of them, unless the record goes to an edited version that was saved
  // under another name. The original may have been filed.
  const bool hasItsName = platform::fileName(known->path) == platform::fileName(path);
  if (known->moment.empty() ? !isWrittenAtPlace(*known) : hasItsName) return;
  auto present = marksOf(path);
  const bool hasChanged = present && present->state != known->state && holdsSame(*known, *present) == false;
  if (hasChanged) updated_.try_emplace(known->contents, std::move(*known));
}

/// That may come again, or somebody may have given it away.
bool FileMatching::isOnDiskAway(IAssetTag* record) const {
  return record && SavedError::of([&] { accessOf(cataloger_.env_, record); }).code() == kDiskAwayError;
}
bool FileMatching::isOnDiskAway(const Known& known) const {
  return isOnDiskAway(cataloger_.fetchRecord(nullptr, known.records.front()).get());
}

/// Whether the record's file lies elsewhere without being cataloged there, as when somebody goes on with a copy of a
/// folder and keeps that under another name. Projects share logos and forms, which no date tells from such copies, so
/// these must lie in folders that are more like the former ones, or have files of all names from there.
bool FileMatching::isPutAside(const Known& known, const Present& copy) {
  if (!hasLeft(cataloger_.fetchRecord(nullptr, known.records.front()))) return false;
  const std::string own = findPutAside(known);
  if (own.empty() || own == copy.path) return false;
  const int nearer = countCommonNames(copy.path, known.path) - countCommonNames(own, known.path);
  return !known.moment.empty() || nearer > 0 || (nearer == 0 && haveAllGoneTo(platform::parentPath(copy.path), known));
}

/// For a picture whose moment doesn't tell: whether it was converted from the record's one, or filed after somebody has
/// put it in another light. What he has made of a copy was written at its place.
bool FileMatching::isSavedOrFiledAs(Known& known, Present& picture) const {
  if (isSavedIn(known, picture)) return true;
  const bool mayBeFiled = hasSameEnding(known.path, picture.path) && hasMoved(platform::fileStatus(picture.path)) &&
                          looksAlike(known, picture).has_value() && fillsPaper((*picture.picture)->front());
  return mayBeFiled && showsImproved(known, picture.path);
}

/// Whether that is certainly the picture which the record has read, maybe in another light.
bool FileMatching::showsImproved(const Known& known, const std::string& path) const {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const auto thumbnail = record ? thumbnailIn(record) : nullptr;
  const auto present = thumbnail ? pictureOf(path) : nullptr;
  return present && isImproved(thumbnail, present);
}

/// Whether the photo seems to be that of the record, maybe edited. For photos of the same name.
bool FileMatching::isVersionOf(Known& known, Present& photo) const {
  if (momentOf(photo).empty()) return isSavedOrFiledAs(known, photo);
  return media::areOfOneMoment(known.moment, momentOf(photo)) &&
         (media::isExact(photo.moment) ||
          (media::isOfClock(known.moment) ? !hasNothingOf(known, photo)
                                          : looksAlike(known, photo) == true || isSavedOrFiledAs(known, photo)));
}

/// The records of photos that have gone from their places, and of which this one seems to be an edited version. It may
/// also be a copy, so they wait for their own files.
std::vector<FileMatching::Known> FileMatching::editedOriginalsOf(Present& photo) {
  const auto edited = mayBeEdited_.find(photo.path);
  if (edited == mayBeEdited_.end()) return {};
  const auto& [path, mayBeInRenamedFolder] = *edited;
  const std::string folder = platform::parentPath(path);
  if (mayBeInRenamedFolder && (movedTo_.contains(folder) || !copiedTo_.contains(folder))) return {};
  std::vector<Known> originals = momentOf(photo).empty() ? originalsSavedAs(photo) : namesakesThatHaveGone(photo);
  // A disk with last year's files has charts and pages that look like the next ones.
  const auto isOtherOnDiskAway = [&](const Known& known) {
    return isOnDiskAway(known) && (!hasComeWithFolder(known, photo.path) ||
                                   (momentOf(photo).empty() && !hasSamePicture(known.records.front(), photo.path)));
  };
  std::erase_if(originals, [&](Known& known) { return !isVersionOf(known, photo) || isOtherOnDiskAway(known); });
  if (originals.empty()) return originals;
  // Somebody may have changed or deleted the texts since at a version that is still there. This may be a copy of that.
  const auto timeOfChange = [&](const Known& known) { return timeOfCataloging(known, kRecordModified); };
  auto changed = recordsNamedLike(photo);
  // A camera's raw photo beside it has texts of its own.
  const auto isOfOtherKind = [&](const Known& known) {
    return hasSameEnding(originals.front().path, photo.path) && !hasSameEnding(known.path, photo.path);
  };
  std::erase_if(changed, [&](Known& known) {
    return isOfOtherKind(known) || timeOfChange(known) == timeOfCataloging(known, kRecordCreated) ||
           std::ranges::count(originals, known.records, &Known::records) > 0 || !isVersionOf(known, photo);
  });
  std::erase_if(originals, [&](const Known& original) {
    return std::ranges::any_of(changed,
                               [&](const Known& known) { return timeOfChange(known) > timeOfChange(original); });
  });
  return originals;
}

/// The records of documents that have gone from their places, and of which this one is an edited version. Office
/// programs save by making a new file, so once it was filed or renamed, only its name and its times tell it from what
/// was made from copies. So do programs that write titles into films and sounds, which last as long as before, and
/// those in which people improve pictures without a date. Somebody may also give a title to a song, or sign a PDF
/// document, once it was filed. The one lasts exactly as long, while the next recording of a device is copied there,
/// and the other begins as before.
std::vector<FileMatching::Known> FileMatching::editedDocumentsOf(IAssetTag* record, Present& file) {
  const auto status = platform::fileStatus(file.path);
  const bool isFiled = hasMoved(status);
  const bool isSavedHere = !isFiled && status && isBefore(status->created, status->modified, -kCoarsestTime);
  const bool mayBeCertain = isSavedHere && (isSound(record) || endingOf(file.path) == ".pdf");
  if (platform::identityOnDisk(file.path).empty() || !(isFiled || mayBeCertain)) return {};
  const std::string origin = originOf(cataloger_.env_, record);
  const bool isPlayed = origin.empty() && hasValue(queryInterface<IAssetInformation>(record), kDuration);
  const bool isSeen = origin.empty() && !isPlayed && isPicture(file.path) && momentOf(file).empty();
  if (origin.empty() && !isPlayed && !isSeen) return {};
  const std::string name(platform::fileName(file.path));
  const auto few = recordsWith({{kAssetName, nameOf(name)}});
  auto namesakes = few.value_or(std::vector<Known>());
  if (!few && !isSeen) namesakes = recordsAmongMany(name, markAmongMany(record));
  if (const auto folder = folders_.find(platform::parentPath(file.path)); isFiled && folder != folders_.end()) {
    std::ranges::copy_if(folder->second.lost, std::back_inserter(namesakes), [&](const Known& known) {
      return !known.isWaiting && (isLongerName(known.path, file.path) || isLongerName(file.path, known.path));
    });
  }
  const auto isCertain = [&](const Known& known, IAssetTag* other) {
    return isPlayed ? lastEquallyLong(other, record) : platform::beginsAsMarked(file.path, known.contents);
  };
  std::erase_if(namesakes, [&](Known& known) {
    const bool isOther = known.path != file.path && holdsSame(known, file) != true;  // And no copy of this one.
    const auto other = isOther ? cataloger_.fetchRecord(nullptr, known.records.front()) : nullptr;
    return !other || originOf(cataloger_.env_, other) != origin || (isPlayed && !isPlayedIn(other, record)) ||
           (isSavedHere && !isCertain(known, other)) || (isSeen && !isSavedOrFiledAs(known, file));
  });
  // The next report may have been made from any of the former ones.
  const bool isAnyHere =
      std::ranges::any_of(namesakes, [](const Known& known) { return !platform::isMissing(known.path); });
  if (isAnyHere) return {};
  // Forms on a disk that isn't here are still there, and people fill in copies of them.
  const auto mayBeIt = [&](const Known& known) {
    return isFiled ? mayHaveLeft(platform::parentPath(known.path), file.path)
                   : !isOnDiskAway(known) || hasComeWithFolder(known, file.path);
  };
  std::erase_if(namesakes, [&](const Known& known) {
    return !mayBeIt(known) || !findNear(known).empty() || !findPutAside(known).empty();
  });
  if (namesakes.size() > 1) namesakes.clear();  // One may have been made from the other.
  return namesakes;
}

/// By what it says of how it was begun. Empty for what doesn't tell.
std::string FileMatching::originIn(const std::string& path) const {
  const auto file = fileAt(path);
  const auto asset = file ? assetOf(cataloger_.env_, file) : nullptr;
  nameDiskIn(cataloger_.catalog_, asset);
  return asset ? originOf(asset) : std::string();
}

/// Where the record's file lies now that somebody has edited and filed, if he has begun another document at its place,
/// or a device has given its name to the next picture.
std::string FileMatching::findFiledBeforeNext(Known& known, Present& there) {
  const auto record = cataloger_.fetchRecord(nullptr, known.records.front());
  const std::string origin = record ? originOf(cataloger_.env_, record) : std::string();
  const bool isUndatedPicture = origin.empty() && known.moment.empty() && isPicture(known.path);
  const std::string present = origin.empty() ? origin : originIn(known.path);
  const bool isChanged = isUndatedPicture ? looksAlike(known, there) == false : !present.empty() && present != origin;
  if (!isChanged) return {};
  const auto isIt = [&](const std::string& path) {
    if (!origin.empty()) return originIn(path) == origin;
    auto file = marksOf(path);
    return file && holdsSame(known, *file) != true &&
           (hasSamePicture(known.records.front(), path) || isSavedOrFiledAs(known, *file));
  };
  const std::string filed =
      filesAround(platform::parentPath(known.path))
          .findName(platform::fileName(known.path), &furtherFolders_, [&](const std::string& path) {
            return hasMoved(platform::fileStatus(path)) && recordsAt(path) == std::vector<int32_t>() && isIt(path);
          });
  // Who puts a copy aside goes on with the picture in its place.
  return !filed.empty() && isUndatedPicture && showsImproved(known, known.path) ? std::string() : filed;
}

/// Whether another file may have got the name of this one at its former place, so that a record has yet to come here.
bool FileMatching::mayBeFiledBeforeNext(const Present& file) {
  if (!hasMoved(platform::fileStatus(file.path))) return false;
  const auto [answer, isNew] = haveNext_.try_emplace(std::string(platform::fileName(file.path)));
  const auto isReplaced = [&](IAssetTag* record) {
    const auto known = marksOf(record);
    const std::string present =
        known && !known->identity.empty() ? platform::lastingIdentityOnDisk(known->path) : std::string();
    answer->second = !present.empty() && present != known->identity;
    return !answer->second;
  };
  const auto query = isNew ? queryFor({{kAssetName, nameOf(file.path)}}) : nullptr;
  if (query) allFoundRecords(cataloger_.catalog_, query, isReplaced, kMarks);
  return answer->second;
}

/// Whether the copy may as well be that of another record, which is described in another way. Projects begin with the
/// same forms, and the next one's lie as near to those of several. But on yet another disk, that may be a backup.
bool FileMatching::isSharedForm(const Known& known, Present& copy) {
  const auto others = recordsAmong(recordsOfSize(copy), contentsOf(copy), &Marks::contents);
  return std::ranges::any_of(others, [&](const Known& other) {
    return other.path != known.path && other.path != copy.path &&
           countCommonNames(other.path, copy.path) >= countCommonNames(known.path, copy.path) &&
           (!isOnDiskAway(other) || other.disk == known.disk) && !addsNothingTo(known, other) &&
           !addsNothingTo(other, known);
  });
}

/// An update adds no records, and so leaves one with a copy that has come to the place of a renamed folder.
CInterfacePtr<IAssetTag> FileMatching::leftToCopyOf(Present& file) {
  if (common_.contains(contentsOf(file))) return nullptr;
  for (const Known& known : recordsAmong(recordsOfSize(file), file.contents, &Marks::contents)) {
    if (!known.isWaiting && hasLeftWithFolder(known.path, file.path)) {
      return cataloger_.fetchRecord(nullptr, known.records.front());
    }
  }
  return nullptr;
}

/// The record of the file that has left this one's place with its folder. Somebody may have cataloged that before.
std::optional<FileMatching::Known> FileMatching::formerlyAtPlaceOf(const Present& file) {
  if (const auto left = left_.find(file.path); left != left_.end()) {
    const auto record = cataloger_.fetchRecord(nullptr, left->second);
    return record ? marksOf(record) : std::nullopt;
  }
  const std::string folder = platform::parentPath(file.path);
  const std::string& former = formerFolder(folder).identity;
  if (former.empty() || former == platform::lastingIdentityOnDisk(folder)) return std::nullopt;
  const auto namesakes = recordsWith({{kAssetName, nameOf(file.path)}});
  for (const Known& known : namesakes ? *namesakes : recordsOfNameAndSize(file)) {
    if (!known.isWaiting && hasLeftWithFolder(file.path, known.path)) return known;
  }
  return std::nullopt;
}

CInterfacePtr<IAssetTag> FileMatching::describedAs(IAssetTag* record) {
  const ErrorSilencer quiet;
  const bool isDated = !cataloging::momentOf(cataloger_.env_, record).empty();
  const std::string contents = cataloging::contentsOf(cataloger_.env_, record);
  const auto reference = contents.empty() ? std::nullopt : referencedFile(cataloger_.env_, record);
  auto file = reference ? marksOf(reference->path) : std::nullopt;
  if (!file) return nullptr;
  if (const auto original = convertedFrom_.find(file->path); original != convertedFrom_.end()) {
    return cataloger_.fetchRecord(nullptr, original->second);
  }
  file->contents = contents;
  file->isMarked = true;
  const auto hasItsTime = [&](const Known& known) { return areOfOneTime(*file, known); };
  // Somebody may have put a copy in the place of a folder that has got another name, and worked on it. The next project
  // there may only have got the logo and the forms, and is likelier once the renamed one has been cataloged alone.
  auto formerly = formerlyAtPlaceOf(*file);
  const auto isCopied = [&] {
    if (isDated) return formerly->contents == contents || isVersionOf(*formerly, *file);
    return haveAllGoneTo(platform::parentPath(file->path), *formerly, /*orMost=*/left_.contains(file->path)) &&
           (formerly->contents == contents || hasSamePicture(formerly->records.front(), file->path));
  };
  if (formerly && isCopied()) return cataloger_.fetchRecord(nullptr, formerly->records.front());
  const auto updated = updated_.find(contents);
  if (updated != updated_.end() && hasItsTime(updated->second)) {
    return cataloger_.fetchRecord(nullptr, updated->second.records.front());
  }
  const auto isOfTemplate = [&](const Known& known) { return !hasItsTime(known) || !isWrittenAtPlace(known); };
  // On a new computer, so are copies of what had only been copied to the former one. But they come with their folder.
  const auto isMoved = [&](const Known& known) {
    const bool hasCome =
        (hasItsTime(known) && hasComeWithFolder(known, file->path)) || hasComeWithDisk(known, record, file->path);
    return hasCome && !isSharedForm(known, *file);
  };
  const auto hasChanged = [&](const Known& known) {
    auto present = marksOf(known.path);
    return present && holdsSame(known, *present) == false;
  };
  // One disk may have the same photo in several folders, described differently, and another one a backup without texts.
  std::map<std::string, std::tuple<int, Description, int32_t>> nearestOnDisks;
  std::vector<Known> same = recordsOfContents(*file);
  std::erase_if(same, [&](const Known& known) {
    if (isPutAside(known, *file)) return false;
    return isOnDiskAway(known) ? !isDated && !isPicture(file->path) && isOfTemplate(known) && !isMoved(known)
                               : isDated || isOfTemplate(known) || !hasChanged(known);
  });
  if (const auto own = same.empty() ? leftToCopyOf(*file) : nullptr) return own;
  if (same.empty()) same = editedOriginalsOf(*file);
  if (same.empty()) same = editedDocumentsOf(record, *file);
  if (same.empty()) {
    same = recordsFromOtherSystem(*file);
    std::erase_if(same, [&](const Known& known) { return !isSelectedFromDiskAway(known, *file); });
  }
  const auto descriptionOf = [&](IAssetTag* tag) {
    return AssetNotes::descriptionIn(cataloger_.notes_->entriesOf(tag), !cataloger_.chosenCategoriesOf(tag).empty());
  };
  const SubAssetLinks links(cataloger_.env_, [this](int32_t id) { return cataloger_.fetchRecord(nullptr, id); });
  for (const Known& known : same) {
    const auto other = cataloger_.fetchRecord(nullptr, known.records.front());
    const auto place = other ? referencedFile(cataloger_.env_, other) : std::nullopt;
    if (!place) continue;
    Description description = descriptionOf(other);
    // People may have described only what lies in an archive.
    const auto isDescribed = [&](IAssetTag* inner) { return descriptionOf(inner) != Description::kNone; };
    if (description == Description::kNone && std::ranges::any_of(links.fetchBelow(other), isDescribed)) {
      description = Description::kMarks;
    }
    auto& nearest = nearestOnDisks[place->medium];
    nearest = std::max(nearest, {countCommonNames(known.path, file->path), description, idOf(other)});
  }
  std::tuple<Description, int, int32_t> found{Description::kNone, -1, IAssetTag::kNewRecord};
  for (const auto& [disk, nearest] : nearestOnDisks) {
    const auto& [commonNames, description, id] = nearest;
    // Backups may have been sorted into a category of their own.
    found = std::max(found, {std::min(description, Description::kKeywords), commonNames, id});
  }
  // Also one without texts tells who may see the photo.
  return nearestOnDisks.empty() ? nullptr : cataloger_.fetchRecord(nullptr, std::get<2>(found));
}

/// Whether what the record has read isn't there any more. False while nobody can tell, as without its disk.
bool FileMatching::hasLeft(IAssetTag* record) const {
  const SavedError missing = SavedError::of([&] { accessOf(cataloger_.env_, record); });
  return missing.code() == static_cast<int32_t>(Error::kFileNotFound);
}

/// Archives, and programs that unpack them, keep names and times. People may have renamed some files before or since,
/// or written texts into pictures, or turned these.
CInterfacePtr<IAssetTag> FileMatching::describedBeforePacking(IAssetTag* record, IAssetAccess* asset) const {
  const ErrorSilencer quiet;
  const auto timeIn = [](IAssetTag* tag) {
    const auto values = queryInterface<IAssetInformation>(tag);
    uint32_t time = 0;
    return hasValue(values, kAssetModified) && SUCCEEDED(values->getDate(kAssetModified, &time)) ? int64_t{time} : 0;
  };
  const auto values = queryInterface<IAssetInformation>(record);
  const auto name = textOf(values, kAssetName);
  const auto path = localFilePath(asset);
  int32_t size = 0;
  if (!name || !hasValue(values, kDataSize) || FAILED(values->getLong(kDataSize, &size)) || size == 0) return nullptr;
  const auto member = queryInterface<IZipAssetAccess>(asset);
  uint32_t checksum = 0;
  const bool isInArchive = member && SUCCEEDED(member->GetChecksum(&checksum));
  const auto holdsSame = [&](IAssetTag* other, bool isPacked) {
    if (isPacked) return path ? holdsPacked(nativePath(*path), other) : hasRead(other, checksum);
    return holdsUnpacked(cataloger_.env_, asset, other);
  };
  const auto placeOf = [&](IAssetTag* tag) { return recordedPath(cataloger_.env_, tag, *name); };
  // Projects begin with the same forms and logos, and their disks are away most of the time.
  const bool isDated = path && !cataloging::momentOf(cataloger_.env_, record).empty();
  const auto isOwnOnDiskAway = [&](IAssetTag* tag) {
    const auto known = isDated || referenceDepth(tag).value_or(0) > 0 ? std::nullopt : marksOf(tag);
    return (isDated || (known && (!known->moment.empty() || isWrittenAtPlace(*known)))) && isOnDiskAway(tag);
  };
  CInterfacePtr<IAssetTag> former;
  // Several folders may have the same logo. Also one without texts tells who may see it.
  std::pair<bool, int> nearest{false, -1};
  int count = 0;
  bool mayBeEdited = false;
  const auto compare = [&](IAssetTag* each) {
    const bool isPacked = referenceDepth(each).value_or(0) > 0;
    const bool isComparable = isPacked ? path || isInArchive : !path;
    const int64_t secondsApart = std::abs(timeIn(each) - timeIn(record));
    const bool isOfTime = mayBeEdited || platform::isOtherTimeZone(secondsApart, kCoarsestTime);
    if (isComparable && isOfTime && (hasLeft(each) || isOwnOnDiskAway(each))) {
      const auto other = cataloger_.fetchRecord(nullptr, idOf(each));
      const std::pair rank{other && !cataloger_.notes_->entriesOf(other).empty(),
                           countCommonNames(placeOf(each), placeOf(record))};
      if (other && rank > nearest && (mayBeEdited ? haveSamePicture(record, other) : holdsSame(other, isPacked))) {
        former = other;
        nearest = rank;
      }
    }
    return ++count <= kMostAlike;
  };
  const std::pair ofName(kAssetName, ConditionValue::ofText(*name));
  const std::pair ofSize(kDataSize, ConditionValue::of(pack_type::kLong, size));
  for (const Values& values : {Values{ofName, ofSize}, {ofSize}, {ofName}}) {
    const auto query = former ? nullptr : queryFor(values);
    count = 0;
    mayBeEdited = values.front().first == kAssetName && values.size() == 1;
    if (query) allFoundRecords(cataloger_.catalog_, query, compare, std::array{kAssetRef, kAssetModified});
  }
  return former;
}

/// Whether the catalog doesn't know what some of the files hold, as those of records from an older one.
bool FileMatching::hasUnknownContents(const ByMark& records) {
  return !records.empty() && records.begin()->first.empty();
}

/// Such as "D:/Photos/1.jpg" or "//NAS/Photos/1.jpg".
bool FileMatching::isOfOtherSystem(std::string_view path) {
  return !path.empty() && (!path.starts_with('/') || path.starts_with("//"));
}

/// Those out of an older catalog, whose program has run on another system. It knew files by their dates at most,
/// without fractions of seconds, and counted these in local time. Their photos have come here from there, maybe in a
/// way that has lost their times.
std::vector<FileMatching::Known> FileMatching::recordsFromOtherSystem(Present& file) {
  const auto status = hasUnknownContents(recordsOfSize(file)) ? platform::fileStatus(file.path) : std::nullopt;
  auto found = status ? recordsOfNameAndSize(file) : std::vector<Known>();
  std::erase_if(found, [&](Known& known) { return known.isWaiting || !hasComeFromOtherSystem(known, file, *status); });
  for (Known& known : found) known.state = file.state;
  return found;
}

/// For a record and a file that have the name and the size in common.
bool FileMatching::hasComeFromOtherSystem(Known& known, Present& file, const platform::FileStatus& status) const {
  if (!isOfOtherSystem(known.path)) return false;
  const int64_t secondsApart = std::abs(status.modified.seconds - timeOfCataloging(known, kAssetModified));
  return platform::isOtherTimeZone(secondsApart, kCoarsestTime) || isPhotoFromOtherSystem(known, file);
}

CInterfacePtr<IAssetAccess> FileMatching::fileFromOtherSystem(IAssetTag* record) {
  const ErrorSilencer quiet;
  auto known = marksOf(record);
  if (!known || !isOfOtherSystem(known->path)) return nullptr;
  std::vector<Known> namesakes = recordsOfNameAndSize({*known, false});
  std::erase_if(namesakes, [](const Known& other) { return isOfOtherSystem(other.path); });
  // They may be other scans to which a program has given one time.
  const bool areSeveral = namesakes.size() > 1;
  std::string nearest;
  int mostCommon = 1;  // In a folder of another name, it may be a copy, and the file itself has yet to be cataloged.
  for (const Known& here : namesakes) {
    const int common = countCommonNames(known->path, here.path);
    const auto status = common > mostCommon ? platform::fileStatus(here.path) : std::nullopt;
    auto file = status ? marksOf(here.path) : std::nullopt;
    const bool isItsFile = file && sizeTextIn(file->state) == sizeTextIn(known->state) &&
                           hasComeFromOtherSystem(*known, *file, *status) && hasLostFile(*known, *file) &&
                           (!areSeveral || looksAlike(*known, *file).value_or(true));
    if (!isItsFile) continue;
    nearest = here.path;
    mostCommon = common;
  }
  return nearest.empty() ? nullptr : fileAt(nearest);
}

/// By the label of its disk or the name of its share. Their numbers count from another system's paths.
std::vector<int32_t> FileMatching::recordsLeadingTo(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto path = isPlainFile(asset) ? localFilePath(asset) : std::nullopt;
  const auto status = path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
  std::vector<int32_t> found;
  if (!status || status->size == 0) return found;
  // Its name and size are enough. All new photos come here, and to ask for more would take time with each.
  const Present file = marksOf(nativePath(*path), *status, {});
  if (!hasUnknownContents(recordsOfSize(file))) return found;
  for (const Known& known : recordsOfNameAndSize(file)) {
    std::ranges::copy_if(known.records, std::back_inserter(found), [&](int32_t id) {
      const auto record = cataloger_.fetchRecord(nullptr, id);
      return record && !hasValue(record.as<IAssetInformation>(), kUnixFileIdentifier) &&
             isSameAsset(accessOf(cataloger_.env_, record), asset);
    });
  }
  return found;
}

/// Programs that write many small files may give several one time and one size. Then only what they hold tells them
/// apart, or their names, where somebody has written into one and kept its time.
void FileMatching::leaveOthersOfOneTime(std::vector<Known>& readers, Present& file, bool areMany) {
  std::set<std::string_view> contents;
  for (const Known& known : readers) {
    if (!known.contents.empty()) contents.insert(known.contents);
  }
  if (!areMany && contents.size() < 2) return;
  const bool isKnown = !readers.empty() && contents.contains(contentsOf(file));
  const auto holdsOther = [&](const Known& known) {
    return !known.contents.empty() && !file.contents.empty() && known.contents != file.contents &&
           !areOneFile(known, file);
  };
  std::erase_if(readers, [&](const Known& known) {
    return holdsOther(known) && (isKnown || platform::fileName(known.path) != platform::fileName(file.path));
  });
  // Records that don't know what their files held have only the time and the size to go by.
  file.isOfSharedTime =
      file.isOfExactTime && std::ranges::none_of(readers, holdsOther) && !hasUnknownContents(recordsOfSize(file));
}

/// The records that have read a file in this state, wherever it lay, be it on a disk with finer times. None of copies
/// that somebody has made of this one.
std::vector<FileMatching::Known> FileMatching::readersOf(Present& file) {
  const CXString state = file.state.substr(0, file.state.rfind('/'));
  Values values{{kAssetModificationID, ConditionValue::ofText(state)}, {kDataSize, sizeIn(file.state)}};
  const auto inState = recordsWith(values);
  values.emplace_back(kAssetName, nameOf(file.path));
  auto readers = inState ? *inState : recordsWith(values).value_or(std::vector<Known>());
  for (Known& known : KnownState::isCutOff(state, state) ? recordsOfTimeAndSize(file) : std::vector<Known>()) {
    if (known.state != file.state && isOfCoarserTime(file, known)) readers.push_back(std::move(known));
  }
  // A large one that has only been moved needn't be read for that.
  const auto unchanged = std::ranges::find_if(
      readers, [&](const Known& known) { return !known.contents.empty() && isSameUnchanged(known, file); });
  if (!file.isMarked && unchanged != readers.end()) {
    file.contents = unchanged->contents;
    file.isMarked = true;
  }
  std::erase_if(readers, [&](const Known& known) { return holdsSame(known, file) == false; });
  leaveOthersOfOneTime(readers, file, /*areMany=*/!inState);
  for (Known& known : recordsOfContents(file)) {
    if (std::ranges::count(readers, known.path, &Known::path) == 0) readers.push_back(std::move(known));
  }
  for (Known& known : recordsFromOtherSystem(file)) {
    if (std::ranges::count(readers, known.records, &Known::records) == 0) readers.push_back(std::move(known));
  }
  std::erase_if(readers, [&](const Known& known) { return isYounger(known, file); });
  return readers;
}

/// Whether another copy is still there that says as much as the original. Projects may share a logo or a form, which no
/// date tells from a copy. So another one that lies in folders as much like the original's is enough there.
bool FileMatching::hasBetterCopy(const Known& original, Present& copy,
                                 const std::function<bool(const Known&)>& saysAsMuch) {
  const auto ofSize = ofSize_.find(std::string(sizeTextIn(copy.state)));
  if (ofSize == ofSize_.end()) return false;
  if (common_.contains(contentsOf(copy))) return true;  // Too many to compare each with all.
  const bool isDated = !momentOf(copy).empty();
  const int wanted = countCommonNames(copy.path, original.path);
  return std::ranges::any_of(recordsAmong(ofSize->second, contentsOf(copy), &Marks::contents), [&](const Known& other) {
    return other.path != copy.path && !other.isWaiting && !doomed_.contains(other.records.front()) &&
           platform::exists(other.path) &&
           (saysAsMuch(other) || (!isDated && countCommonNames(other.path, original.path) >= wanted));
  });
}

std::vector<int32_t> FileMatching::besideGone(std::vector<MetAsset> met,
                                              const std::function<bool(IAssetTag*)>& isDescribed) const {
  constexpr size_t kAtOnce = 100;
  constexpr int kMostAsked = 100;  // Scans of one size may be many.
  const ErrorSilencer quiet;
  int32_t sizeField = 0;
  if (!isIndexed(cataloger_.layout_, kDataSize) || FAILED(cataloger_.layout_->getFieldID(kDataSize, &sizeField))) {
    return {};
  }
  std::vector<int32_t> all;
  std::ranges::transform(met, std::back_inserter(all), &MetAsset::recordID);
  std::ranges::sort(met);
  std::set<int32_t> found;
  for (auto next = met.begin(); next != met.end();) {
    const auto first = next;
    const auto query = newRecordQuery(QueryType::kByConditions);
    for (size_t sizes = 0; query && sizes < kAtOnce && next != met.end(); ++sizes) {
      const int32_t size = next->size;
      ConditionValue::of(pack_type::kLong, size).addTo(query, Combination::kOr, sizeField, QueryOperator::kEqual);
      next = std::ranges::upper_bound(next, met.end(), size, {}, &MetAsset::size);
    }
    CInterfacePtr<IRecordBrowser> records;
    int32_t count = 0;
    if (!query ||
        FAILED(cataloger_.catalog_->newRecordBrowser(query, newIDList(std::array{sizeField}), records.out())) ||
        FAILED(records->browseCount(&count))) {
      return {};
    }
    if (count <= next - first) continue;
    std::map<int32_t, int> asked;  // By size.
    std::set<int32_t> gone;
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IRecord> record;
      MetAsset other{};
      if (FAILED(index == 0 ? records->browseFirst(record.out()) : records->browseNext(record.out()))) break;
      const bool mayTell = SUCCEEDED(record->getRecordID(&other.recordID)) &&
                           SUCCEEDED(record->getLong(sizeField, &other.size)) && !gone.contains(other.size) &&
                           !std::binary_search(first, next, other) && ++asked[other.size] <= kMostAsked;
      const auto tag = mayTell ? cataloger_.fetchRecord(nullptr, other.recordID) : nullptr;
      if (tag && (hasLeft(tag) || isOnDiskAway(tag)) && isDescribed(tag)) gone.insert(other.size);
    }
    for (auto each = first; each != next; ++each) {
      if (gone.contains(each->size)) found.insert(each->recordID);
    }
  }
  std::erase_if(all, [&](int32_t id) { return !found.contains(id); });
  return all;
}

std::vector<int32_t> FileMatching::copiesOf(IAssetTag* record) {
  const ErrorSilencer quiet;
  const auto known = marksOf(record);
  std::vector<int32_t> copies;
  if (!known || known->contents.empty()) return copies;
  for (const Known& copy : recordsAmong(recordsOfSize({*known, false}), known->contents, &Marks::contents)) {
    if (copy.path != known->path) copies.insert(copies.end(), copy.records.begin(), copy.records.end());
  }
  if (copies.size() > kMostAlike) std::erase_if(copies, [this](int32_t id) { return doomed_.contains(id); });
  if (copies.size() > kMostAlike) copies.clear();
  return copies;
}

std::vector<int32_t> FileMatching::resultsOf(IAssetTag* record) const {
  const ErrorSilencer quiet;
  return variantsOf(record).value_or(std::vector<int32_t>());
}

std::vector<int32_t> FileMatching::mayBePackedOrUnpackedFrom(IAssetTag* record) const {
  const ErrorSilencer quiet;
  const auto values = queryInterface<IAssetInformation>(record);
  const auto name = textOf(values, kAssetName);
  int32_t size = 0;
  std::vector<int32_t> found;
  if (!name || !hasValue(values, kDataSize) || FAILED(values->getLong(kDataSize, &size)) || size == 0) return found;
  const auto isPacked = [](IAssetTag* tag) { return referenceDepth(tag).value_or(0) > 0; };
  const auto add = [&](IAssetTag* other) {
    if (isPacked(other) != isPacked(record) && accessOf(cataloger_.env_, other)) found.push_back(idOf(other));
    return std::ssize(found) <= kMostAlike;
  };
  const auto query =
      queryFor({{kAssetName, ConditionValue::ofText(*name)}, {kDataSize, ConditionValue::of(pack_type::kLong, size)}});
  const bool areFew = query && allFoundRecords(cataloger_.catalog_, query, add, std::array{kAssetRef});
  return areFew ? found : std::vector<int32_t>();
}

/// The records that have read this very file elsewhere, whatever somebody has written into it since.
std::vector<FileMatching::Known> FileMatching::recordsOfSameFile(const Present& file) {
  const auto status = file.identity.empty() ? std::nullopt : platform::fileStatus(file.path);
  return status ? recordsOfSameFile(file, status->created.seconds) : std::vector<Known>();
}

std::vector<int32_t> FileMatching::recordsOfSameFile(IAssetTag* record) {
  const ErrorSilencer quiet;
  const auto known = marksOf(record);
  uint32_t created = 0;
  std::vector<int32_t> found;
  if (!known || FAILED(queryInterface<IAssetInformation>(record)->getDate(kAssetCreated, &created))) return found;
  for (const Known& same : recordsOfSameFile(*known, created)) {
    if (same.path != known->path) found.insert(found.end(), same.records.begin(), same.records.end());
  }
  return found;
}

std::vector<FileMatching::Known> FileMatching::recordsOfSameFile(const Marks& file, int64_t created) {
  const auto addTo = [&](ByMark& records, const Values& values) {
    const auto add = [&](IAssetTag* record) {
      records.emplace(identityOf(cataloger_.env_, record), idOf(record));
      return true;
    };
    if (const auto query = queryFor(values)) allFoundRecords(cataloger_.catalog_, query, add, kMarks);
  };
  const auto [together, isNew] = bornTogether_.try_emplace(created);
  const auto born = static_cast<uint32_t>(created);
  // What a program has saved as a new file keeps its former date of creation.
  for (const auto& [field, time] :
       {std::pair(kAssetCreated, born), {kAssetModified, born}, {kAssetModified, born + 1}}) {
    if (isNew) addTo(together->second, {{field, ConditionValue::of(pack_type::kLong, time)}});
  }
  std::vector<Known> found = recordsAmong(together->second, file.identity, &Marks::identity);
  if (!found.empty()) return found;
  // One that has come from another disk keeps the date from there, too.
  const std::string name(platform::fileName(file.path));
  const auto [namesakes, isNewName] = namesakes_.try_emplace(name);
  if (isNewName) addTo(namesakes->second, {{kAssetName, nameOf(name)}});
  return recordsAmong(namesakes->second, file.identity, &Marks::identity);
}

/// Those that still have the mark.
std::vector<FileMatching::Known> FileMatching::recordsAmong(const ByMark& records, const std::string& mark,
                                                            std::string Marks::*kind) const {
  std::vector<Known> found;
  if (mark.empty()) return found;
  for (auto each = records.lower_bound({mark, 0}); each != records.end() && each->first == mark; ++each) {
    const auto record = cataloger_.fetchRecord(nullptr, each->second);
    auto known = record ? marksOf(record) : std::nullopt;
    if (known && (*known).*kind == mark) found.push_back(std::move(*known));
  }
  return united(std::move(found));
}

/// Of the files and of the folders around them, from the inside. Folders may have moved with all that lies in them.
int FileMatching::countCommonNames(std::string_view path, std::string_view other) {
  int count = 0;
  while (path.size() > 1 && other.size() > 1 && platform::fileName(path) == platform::fileName(other)) {
    path.remove_suffix(std::min(path.size(), platform::fileName(path).size() + 1));
    other.remove_suffix(std::min(other.size(), platform::fileName(other).size() + 1));
    ++count;
  }
  return count;
}

/// Where many have the name: notes the folders of these that have left their places, be it to newer ones.
void FileMatching::noteLeftFolders(const std::string& name) {
  const auto add = [&](IAssetTag* record) {
    auto known = marksOf(record);
    const std::string folder = known ? platform::parentPath(known->path) : std::string();
    if (!known || !askedFolders_.insert(folder).second || isOlder(folder, *known, kRecordCreated)) return true;
    const std::string identity = formerIdentityOf(folder);
    if (identity != platform::lastingIdentityOnDisk(folder)) leftFolders_.try_emplace(identity, std::move(*known));
    return true;
  };
  const auto query = askedNames_.insert(name).second ? queryFor({{kAssetName, nameOf(name)}}) : nullptr;
  if (query) allFoundRecords(cataloger_.catalog_, query, add, kMarks);
}

/// What the catalog knows of the folder from before this run, in which its category may have followed it.
std::string FileMatching::formerIdentityOf(const std::string& folder) const {
  if (const auto former = formerFolders_.find(folder); former != formerFolders_.end()) return former->second.identity;
  const SelectedRecord run{
      .env = cataloger_.env_, .catalog = cataloger_.catalog_, .categories = cataloger_.categories_};
  int32_t category = 0;
  const bool hasCategory = SUCCEEDED(run.categories->findWindowsDirectoryCategory(folder, &category));
  return hasCategory ? identityOfFolder(run, category) : std::string();
}

/// One of the records that know the folder by another path than this one. Where somebody has worked on many of its
/// files since, or deleted some, the others don't tell.
std::optional<FileMatching::Known> FileMatching::originOfRenamed(const std::string& path) {
  constexpr size_t kEnough = 20;
  const std::string identity = platform::lastingIdentityOnDisk(path);
  if (identity.empty() || !cataloger_.categories_) return std::nullopt;
  const auto names = platform::listFolder(path).value_or(std::vector<std::string>());
  std::set<std::string> asked{path};
  for (size_t index = 0; index < names.size(); index += std::max<size_t>(1, names.size() / kEnough)) {
    // Each album has a cover.
    for (const Known& known : recordsUnlessCommon(names[index], {{kAssetName, nameOf(names[index])}})) {
      const std::string folder = platform::parentPath(known.path);
      if (asked.insert(folder).second && formerIdentityOf(folder) == identity) return known;
    }
    if (!common_.contains(names[index])) continue;
    noteLeftFolders(names[index]);
    if (const auto left = leftFolders_.find(identity); left != leftFolders_.end()) return left->second;
  }
  return std::nullopt;
}

/// Some of the files tell for all, unless they are copies, as in a new project that began with the files of another.
void FileMatching::findOrigins(const std::string& path, Folder& folder, const std::optional<Known>& renamed) {
  constexpr size_t kEnough = 5;
  auto names = platform::listFolder(path).value_or(std::vector<std::string>());
  std::erase_if(names, isBackup);
  for (size_t index = 0; index < names.size(); index += std::max<size_t>(1, names.size() / kEnough)) {
    auto file = marksOf(platform::joinPath(path, names[index]));
    const auto readers = file ? readersOf(*file) : std::vector<Known>();
    // What has a record here was here before, though a copy of it may have gone from elsewhere.
    if (file && std::ranges::count(readers, file->path, &Known::path) > 0) continue;
    for (const Known& reader : readers) {
      const bool isCopy = !reader.identity.empty() && !file->identity.empty() && !areOneFile(reader, *file);
      // Another disk may have got the files since they were cataloged, which has changed their records.
      const bool isMoved = platform::fileName(reader.path) == names[index] && platform::isMissing(reader.path) &&
                           ((!isCopy && isOlder(file->path, reader, kRecordModified)) || isFromOtherDisk(reader, path));
      if (!isMoved) continue;
      const auto record = cataloger_.fetchRecord(nullptr, reader.records.front()).as<IAssetInformation>();
      if (const auto origin = record ? textOf(record, kFolderName) : std::nullopt) folder.origins[*origin] = false;
    }
  }
  const bool areAllOther = folder.origins.empty();
  if (renamed && firstFileIn(platform::parentPath(renamed->path)).empty()) {
    const auto record = cataloger_.fetchRecord(nullptr, renamed->records.front()).as<IAssetInformation>();
    folder.former = record ? textOf(record, kFolderName) : std::nullopt;
    if (folder.former) {
      folder.origins[*folder.former] = true;
      folder.isToldByNumber = areAllOther;
    }
  }
  if (folder.origins.empty()) return;
  for (const std::string& name : names) {
    const auto file = marksOf(platform::joinPath(path, name));
    if (!file) continue;
    folder.states.insert(sizeAndTimeIn(file->state));
    folder.identities.insert(file->identity);
  }
  for (auto& [origin, isHere] : folder.origins) isHere = isHere || holdsMostOf(origin, folder);
}

bool FileMatching::Folder::holds(const std::string& state) const {
  const auto known = sizeAndTimeIn(state);
  const auto next = states.upper_bound(known);
  if (next == states.begin()) return false;
  const auto& [size, time] = *std::prev(next);
  return size == known.first && (time == known.second || KnownState::isCutOff(time, known.second));
}

/// Whether the folder is the former one under another name, and not one that has only got some of its files.
bool FileMatching::holdsMostOf(const CXString& origin, const Folder& folder) const {
  size_t all = 0;
  size_t here = 0;
  const auto query = queryFor({{kFolderName, ConditionValue::ofText(origin)}});
  const auto count = [&](IAssetTag* record) {
    if (folder.holds(stateOf(queryInterface<IAssetInformation>(record)))) ++here;
    return ++all <= 2 * folder.states.size();
  };
  return query && allFoundRecords(cataloger_.catalog_, query, count, kMarks) && 2 * here > all;
}

std::vector<FileMatching::Known> FileMatching::namesakesIn(const CXString& origin, const std::string& path) const {
  return recordsWith({{kFolderName, ConditionValue::ofText(origin)}, {kAssetName, nameOf(path)}})
      .value_or(std::vector<Known>());
}

/// Those that have read it there under any name.
std::vector<FileMatching::Known> FileMatching::readersIn(const CXString& origin, Present& file) {
  std::vector<Known> readers = readersOf(file);
  std::erase_if(readers, [&](Known& known) {
    const auto record = cataloger_.fetchRecord(nullptr, known.records.front()).as<IAssetInformation>();
    return endingOf(known.path) != endingOf(file.path) || !record || textOf(record, kFolderName) != origin ||
           looksAlike(known, file) == false;
  });
  return readers;
}

/// The records of photos of the same name and moment that have gone from their places. If there are none, those from
/// folders that have gone, and may have got their dates corrected, or else those from which the photo may have been
/// converted.
std::vector<FileMatching::Known> FileMatching::namesakesThatHaveGone(Present& photo) {
  if (momentOf(photo).empty()) return {};
  auto originals = recordsNamedLike(photo);
  std::vector<Known> namesakes;
  std::ranges::copy_if(originals, std::back_inserter(namesakes),
                       [&](const Known& known) { return hasSameEnding(known.path, photo.path); });
  const std::string folder = platform::parentPath(photo.path);
  const auto isOfMoment = [&](const Known& known) { return media::areOfOneMoment(known.moment, photo.moment); };
  // Cameras and phones may have given it to the next photo.
  const auto hasLeftName = [&](const Known& known) {
    auto there = marksOf(known.path);
    return there ? !momentOf(*there).empty() && !media::areOfOneMoment(known.moment, there->moment)
                 : platform::isMissing(known.path);
  };
  std::erase_if(namesakes, [&](Known& known) {
    if (isOfOtherSystem(known.path)) return known.isWaiting || !isPhotoFromOtherSystem(known, photo);
    if (isOfMoment(known)) return !isFolderGone(known) && !isAtCopyOf(known, photo) && !hasLeftName(known);
    return known.moment.empty() || !isFolderGone(known) || !haveAllGoneTo(folder, known);
  });
  if (std::ranges::any_of(namesakes, isOfMoment)) std::erase_if(namesakes, std::not_fn(isOfMoment));
  leaveDisksAway(namesakes);
  if (!namesakes.empty()) return namesakes;
  // Programs that develop raw photos keep their moments, and people have the results in a folder of their own.
  std::erase_if(originals, [&](const Known& known) {
    return platform::parentPath(known.path) == folder || !isOfMoment(known) ||
           !mayBeConverted(known.path, photo.path) || isOfOtherSystem(known.path) || !platform::isMissing(known.path);
  });
  leaveDisksAway(originals);
  return originals;
}

/// Cameras begin anew with their numbers, each customer has a contract, and each album a cover. What tells an edited
/// version from others of its name is when the photo was taken, how the document was begun, or how long it is played.
std::string FileMatching::markAmongMany(IAssetTag* record) const {
  constexpr double kSteps = 10;  // In a second.
  const std::string moment = cataloging::momentOf(cataloger_.env_, record);
  if (!moment.empty()) return secondOf(moment);
  std::string origin = originOf(cataloger_.env_, record);
  double length = 0;
  const auto values = queryInterface<IAssetInformation>(record);
  const bool isPlayed =
      origin.empty() && hasValue(values, kDuration) && SUCCEEDED(values->getDouble(kDuration, &length));
  return isPlayed ? std::to_string(std::lround(length * kSteps)) : origin;
}

/// Those with the mark whose names begin so. Where it is empty, only those that have gone from their places.
std::vector<FileMatching::Known> FileMatching::recordsAmongMany(const std::string& name, const std::string& mark) {
  const auto [all, isNew] = amongMany_.try_emplace(name);
  const auto add = [&](IAssetTag* record) {
    const std::string own = markAmongMany(record);
    const auto known = own.empty() ? marksOf(record) : std::nullopt;
    if (!own.empty() || (known && platform::isMissing(known->path))) all->second.emplace(own, idOf(record));
    return true;
  };
  const auto query = isNew ? queryFor({{kAssetName, nameOf(name)}}, QueryOperator::kBeginsWith) : nullptr;
  if (query) allFoundRecords(cataloger_.catalog_, query, add, std::array{kAssetRef, kDuration});
  std::vector<Known> found;
  for (auto each = all->second.lower_bound({mark, 0}); each != all->second.end() && each->first == mark; ++each) {
    if (found.size() == kMostAlike) return {};
    const auto record = cataloger_.fetchRecord(nullptr, each->second);
    if (auto known = record ? marksOf(record) : std::nullopt) found.push_back(std::move(*known));
  }
  return united(std::move(found));
}

/// The records of files that have this one's name, whatever their endings are. Where these are many, only those with
/// its ending, or with the mark that tells it from the others.
std::vector<FileMatching::Known> FileMatching::recordsOfStem(const std::string& path, const std::string& mark) {
  const std::string_view name = platform::fileName(path);
  const std::string start = std::string(name.substr(0, name.rfind('.'))) + '.';
  auto records = recordsWith({{kAssetName, nameOf(start)}}, QueryOperator::kBeginsWith);
  if (!records) records = recordsWith({{kAssetName, nameOf(path)}});
  auto found = records ? std::move(*records) : recordsAmongMany(start, mark);
  const auto [first, last] = atCopiesByName_.equal_range(std::string(name));
  for (auto each = first; each != last; ++each) {
    const auto record = cataloger_.fetchRecord(nullptr, each->second);
    auto known = record ? marksOf(record) : std::nullopt;
    if (known && std::ranges::count(found, known->records, &Known::records) == 0) found.push_back(std::move(*known));
  }
  return found;
}

/// The same for a photo, which has got a number behind its name where another one had that. Phones number those of one
/// second, too, which are different photos.
std::vector<FileMatching::Known> FileMatching::recordsNamedLike(Present& photo) {
  const std::string mark = secondOf(momentOf(photo));
  auto records = recordsOfStem(photo.path, mark);
  const size_t ending = photo.path.rfind('.');
  const size_t last = photo.path.find_last_not_of(')', ending - 1);
  const size_t number = photo.path.find_last_not_of("0123456789", last);
  const std::string name = photo.path.substr(0, photo.path.find_last_not_of(" (-_", number) + 1);
  if (number == last || ending == photo.path.npos || name.ends_with('/')) return records;
  auto other = marksOf(name + photo.path.substr(ending));
  if (!other || momentOf(*other).empty() || media::areOfOneMoment(momentOf(*other), momentOf(photo))) return records;
  std::ranges::move(recordsOfStem(other->path, mark), std::back_inserter(records));
  return records;
}

/// The records of pictures that have gone from their places, and that this one certainly shows. Converted and resized
/// ones often don't tell when they were taken, and have a number behind their names where they lay beside the
/// originals. But the originals of a series may have such numbers themselves.
std::vector<FileMatching::Known> FileMatching::originalsSavedAs(Present& picture) {
  if (!momentOf(picture).empty()) return {};
  const auto goneOf = [&](const std::string& path) {
    auto records = recordsOfStem(path, {});
    std::erase_if(records,
                  [&](const Known& known) { return !isAtCopyOf(known, picture) && !platform::isMissing(known.path); });
    return records;
  };
  auto originals = goneOf(picture.path);
  const std::string name(platform::fileName(picture.path));
  const std::string stem = name.substr(0, name.rfind('.'));
  const size_t number = stem.rfind(" (");
  if (originals.empty() && number != stem.npos && stem.ends_with(')') &&
      stem.find_first_not_of("0123456789", number + 2) == stem.size() - 1) {
    originals = goneOf(stem.substr(0, number) + name.substr(stem.size()));
  }
  std::erase_if(originals, [&](Known& known) { return !isSavedOrFiledAs(known, picture); });
  leaveDisksAway(originals);
  return originals;
}

/// Where some have gone from disks that are here, others that aren't only have copies of these. Their texts may be old.
void FileMatching::leaveDisksAway(std::vector<Known>& originals) const {
  if (originals.size() < 2) return;
  std::vector<Known> here;
  std::ranges::copy_if(originals, std::back_inserter(here), [&](const Known& known) { return !isOnDiskAway(known); });
  if (!here.empty()) originals = std::move(here);
}

/// Where the record's own photo was, also when the record has gone to a copy of it in this run.
const std::string& FileMatching::formerPathOf(const Known& known) const {
  const auto original = atCopies_.find(known.records.front());
  return original == atCopies_.end() ? known.path : original->second.path;
}

/// Whether the record has gone to a copy in this run, while somebody has edited its own photo, and renamed or filed
/// that. What he has made of a copy elsewhere was written at its place.
bool FileMatching::isAtCopyOf(const Known& known, const Marks& photo) const {
  const auto original = atCopies_.find(known.records.front());
  if (original == atCopies_.end()) return false;
  const std::string folder = platform::parentPath(photo.path);
  return platform::parentPath(original->second.path) == folder ||
         (isBackup(known.path) && platform::parentPath(known.path) == folder) ||
         (!original->second.folder.empty() && original->second.folder == platform::lastingIdentityOnDisk(folder)) ||
         hasMoved(platform::fileStatus(photo.path));
}

bool FileMatching::isFolderGone(const Known& known) {
  const std::string folder = platform::parentPath(known.path);
  const auto [isGone, isNew] = goneFolders_.try_emplace(folder);
  if (isNew) isGone->second = platform::isMissing(folder);
  return isGone->second;
}

/// Whether others of the file's folder still lie there, so that no folder which has them is the renamed one.
bool FileMatching::doesFolderKeepFiles(const Known& known) {
  const auto [answer, isNew] = folderKeepsFiles_.try_emplace(known.folder());
  if (!isNew) return answer->second;
  const auto isElsewhere = [&](const Known& other) {
    answer->second = !other.identity.empty() && platform::lastingIdentityOnDisk(other.path) == other.identity;
    return !answer->second;
  };
  allBeside(known, isElsewhere);
  return answer->second;
}

/// Whether the folder has files of all names that records know from this one's, or of most, and at least so many.
bool FileMatching::haveAllGoneTo(const std::string& folder, const Known& known, bool orMost, int fewest) {
  const auto [answer, isNew] = renamed_.try_emplace({known.folder(), folder, orMost});
  if (!isNew) return answer->second >= fewest;
  int all = 0;
  int here = 0;
  const auto count = [&](const Known& other) {
    ++all;
    if (platform::exists(platform::joinPath(folder, std::string(platform::fileName(other.path))))) ++here;
    return orMost || here == all;
  };
  const bool haveGone = allBeside(known, count) && here > 0 && (orMost ? 2 * here > all : here == all);
  answer->second = haveGone ? here : -1;
  return answer->second >= fewest;
}

/// For a copy of what lies on a disk that isn't here. Who moves all to a new one keeps the names of the folders, or
/// gives a whole folder another one, maybe without the worst photos. Selections lie in others, and so do the next
/// projects, which share forms.
bool FileMatching::hasComeWithFolder(const Known& known, const std::string& path) {
  const bool mayLackSome = !known.moment.empty() || isPicture(path);
  return countCommonNames(known.path, path) > 1 ||
         haveAllGoneTo(platform::parentPath(path), known, mayLackSome, /*fewest=*/2);
}

/// The same where the copies have got new times, as some ways of copying give them. All of the disk may lie in one
/// folder now. The forms of the next project have new times, too, but lie in other folders, or without most of the
/// rest.
bool FileMatching::hasComeWithDisk(const Known& known, IAssetTag* copy, const std::string& path) {
  const auto former = cataloger_.fetchRecord(nullptr, known.records.front()).as<IAssetInformation>();
  const auto place = former ? textOf(former, kFolderName) : std::nullopt;
  const auto present = textOf(queryInterface<IAssetInformation>(copy), kFolderName);
  const bool isSamePlace = place && present && (place->isEmpty() || (u"/" + *present).endsWith(u"/" + *place));
  if (!isSamePlace || known.path == path || platform::fileName(known.path) != platform::fileName(path)) return false;
  const std::string folder = platform::parentPath(path);
  const auto [answer, isNew] = comeWithDisk_.try_emplace({known.folder(), folder});
  if (!isNew) return answer->second;
  int all = 0;
  int here = 0;
  const auto count = [&](const Known& other) {
    if (other.state.empty()) return true;
    const auto present = marksOf(platform::joinPath(folder, std::string(platform::fileName(other.path))));
    ++all;
    if (present && sizeTextIn(present->state) == sizeTextIn(other.state)) ++here;
    return true;
  };
  answer->second = allBeside(known, count) && here > 1 && 2 * here > all;
  return answer->second;
}

Turn FileMatching::turnOf(IAssetAccess* asset, const CXString& state) {
  const ErrorSilencer quiet;
  const auto native = isPlainFile(asset) ? localFilePath(asset) : std::nullopt;
  const std::string path = native ? nativePath(*native) : std::string();
  const auto status = path.empty() ? std::nullopt : platform::fileStatus(path);
  if (!status || status->size == 0) return Turn::kAtOnce;
  if (isBackup(path)) return Turn::kPutAside;
  Present file = marksOf(path, *status, state);
  std::vector<Known> readers = readersOf(file);
  // Equal files may have been moved together, where each is its own record's.
  const bool isOriginalOfOne =
      std::ranges::any_of(readers, [&](const Known& known) { return areOneFile(known, file); });
  const bool isCopy = !isOriginalOfOne && std::ranges::any_of(readers, [&](const Known& known) {
    if (known.identity.empty()) return !isOriginal(known, path) && platform::isMissing(known.path);
    return platform::lastingIdentityOnDisk(known.path) != known.identity;
  });
  const std::string folder = platform::parentPath(path);
  const auto isWithOthers = [&](const Known& known) {
    return countCommonNames(platform::parentPath(known.path), folder) > 0 || haveAllGoneTo(folder, known);
  };
  if (isCopy && std::ranges::none_of(readers, isWithOthers)) return Turn::kAfterOthers;
  if (platform::identityOnDisk(path).empty()) return Turn::kAtOnce;
  if (isCopy) return Turn::kAfterOriginals;
  const auto written = readers.empty() ? namesakesThatHaveGone(file) : std::vector<Known>();
  const auto saved = readers.empty() && written.empty() ? originalsSavedAs(file) : std::vector<Known>();
  const auto isOwn = [&](const Known& known) { return areOneFile(known, file) || hasLeftWithFolder(known.path, path); };
  if (std::ranges::any_of(written, isOwn) || std::ranges::any_of(saved, isOwn)) {
    return Turn::kInRenamedFolder;
  }
  if (!written.empty()) {
    const bool areAllHere = haveAllGoneTo(folder, written.front());
    if (areAllHere && doesFolderKeepFiles(written.front())) {
      mayBeEdited_.emplace(path, false);
      return Turn::kInBackup;
    }
    const bool mayBeRenamed = areAllHere && formerFolder(platform::parentPath(written.front().path)).identity.empty() &&
                              isOlder(folder, written.front(), kRecordModified) && !isOnDiskAway(written.front());
    mayBeEdited_.emplace(path, mayBeRenamed && isFolderGone(written.front()));
    return mayBeRenamed ? Turn::kWithFolder : areAllHere ? Turn::kWithNewFolder : Turn::kLast;
  }
  if (!saved.empty()) {
    mayBeEdited_.emplace(path, false);
    return Turn::kLast;
  }
  if (readers.empty() && mayBeFiledBeforeNext(file)) return Turn::kLast;
  next_ = std::make_unique<Next>(Next{std::move(file), std::move(readers)});
  return Turn::kAtOnce;
}

/// A backup of a renamed folder holds the same, or what its photos held before somebody has written texts into them.
Turn FileMatching::turnAfterAll(IAssetAccess* file, Turn turn) const {
  const bool isCopy = turn == Turn::kAfterOriginals || turn == Turn::kAfterOthers || turn == Turn::kPutAside;
  const auto path = isCopy ? std::nullopt : localFilePath(file);
  return path && movedTo_.contains(platform::parentPath(nativePath(*path))) ? Turn::kInRenamedFolder : turn;
}

}  // namespace cataloging
