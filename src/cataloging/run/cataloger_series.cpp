// Numbered photos that a program has exported again, with more or fewer of them, so that other ones have got their
// names.
#include <algorithm>
#include <charconv>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/users/permission_names.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/query/query_values.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "services/permissions/permission_helper.h"

using namespace cataloging;
using namespace record_field_uid;

namespace {

bool isDigit(char letter) { return letter >= '0' && letter <= '9'; }

/// What the names of a series have in common. There may be others in the folder, as with smaller copies of each photo.
std::string seriesOf(const std::string& path) {
  std::string name(platform::fileName(path));
  name.erase(std::min(name.rfind('.'), name.size()));
  std::erase_if(name,
                [](char letter) { return isDigit(letter) || (letter > 0 && std::ispunct(letter)) || letter == ' '; });
  return name + endingOf(path);
}

/// "Rome 9.jpg" for "Rome 10.jpg". Empty for a name without a number, and for the first one.
std::string nameBefore(const std::string& path) {
  const size_t ending = std::min(path.rfind('.'), path.size());
  size_t start = ending;
  while (start > 0 && isDigit(path[start - 1])) --start;
  uint32_t number = 0;
  const auto read = std::from_chars(path.data() + start, path.data() + ending, number);
  if (read.ec != std::errc() || number == 0) return {};
  std::string before = std::to_string(number - 1);
  if (path[start] == '0') before.insert(0, ending - start - before.size(), '0');
  return path.substr(0, start) + before + path.substr(ending);
}

/// As people and programs name a copy that they keep beside a photo: "Rome 1_1.jpg", "Rome 1 (2).jpg".
bool isNamedAsCopy(const std::string& path, const std::string& original) {
  const std::string_view stem = std::string_view(original).substr(0, original.rfind('.'));
  return path.starts_with(stem) && path.size() > stem.size() && path[stem.size()] != '.' && !isDigit(path[stem.size()]);
}

/// Pages of text and bare walls look like others of their kind.
bool isTelling(const Shades& picture) {
  constexpr int kLeastContrast = 48;
  const auto [darkest, lightest] = std::ranges::minmax_element(picture);
  return *lightest - *darkest >= kLeastContrast;
}

}  // namespace

CCataloger::Moments& CCataloger::momentsIn(const std::string& folder) {
  const auto [known, isNew] = moments_.try_emplace(folder, Moments{.ofFiles = {}, .shared = {""}});
  Moments& moments = known->second;
  if (!isNew) return moments;
  std::set<std::string> all;
  for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    const std::string path = platform::joinPath(folder, name);
    const std::string moment = media::photoMomentOf(path);
    if (media::isMovieMoment(moment) || (moment.empty() && !isPicture(path))) continue;
    moments.ofFiles.emplace(path, moment);
    if (!all.insert(moment).second) moments.shared.insert(moment);
  }
  return moments;
}

/// Whether the file at the record's place shows another picture, and no moment tells whose it is: scans may all have
/// that of their day, and many programs leave it out.
bool CCataloger::mayBeOfNeighbour(IAssetTag* record, IAssetAccess* file, const std::string& place) {
  // Somebody has only written something into all of them, and to draw each one takes long.
  constexpr int32_t kEnough = 1000;
  Moments& moments = momentsIn(platform::parentPath(place));
  const auto own = moments.ofFiles.find(place);
  if (own == moments.ofFiles.end() || !moments.shared.contains(own->second) || moments.countUnchanged >= kEnough) {
    return false;
  }
  const bool isOther = showsOtherPicture(record, file).value_or(false);
  if (!isOther) ++moments.countUnchanged;
  return isOther;
}

/// Those that expect their files in the folder, as the record does. None if the catalog gives no answer.
std::vector<CCataloger::Taken> CCataloger::recordsIn(const std::string& folder, IAssetTag* record) {
  const auto names = textOf(queryInterface<IAssetInformation>(record), kFolderName);
  const auto query = newRecordQuery(QueryType::kByConditions);
  int32_t field = 0;
  if (!names || !query || !isIndexed(layout_, kFolderName) || FAILED(layout_->getFieldID(kFolderName, &field)) ||
      !ConditionValue::ofText(*names).addTo(query, Combination::kOr, field, QueryOperator::kEqual)) {
    return {};
  }
  std::vector<Taken> all;
  const bool areKnown = allFoundRecords(catalog_, query, [&](IAssetTag* each) {
    const auto expected = referencedFile(env_, each);
    if (!expected) return true;
    const std::string outside = platform::parentPath(expected->path);
    const bool isWaiting = expected->path == waitingPlace(outside);
    if ((isWaiting ? platform::parentPath(outside) : outside) == folder) {
      all.push_back({{idOf(each), expected->path, {}}, momentOf(env_, each), isWaiting});
    }
    return true;
  });
  return areKnown ? all : std::vector<Taken>();
}

/// The record of a photo that was renamed and changed since, as by a program that writes keywords: the only one of the
/// folder with its moment and its picture whose file has gone.
std::vector<int32_t> CCataloger::followRenamedPhoto(IAssetAccess* file) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  if (!path || (centralFolder_->copiesAssets() && !centralFolder_->holds(file))) return {};
  const ErrorSilencer quiet;
  const std::string place = nativePath(*path);
  const std::string folder = platform::parentPath(place);
  const auto [known, isNew] = lostIn_.try_emplace(folder);
  if (isNew) {
    const auto reading = describe(file, Described::kPlace);
    if (reading) known->second = recordsIn(folder, reading);
    std::erase_if(known->second, [](const Taken& each) {
      return each.isWaiting || each.moment.empty() || !platform::isMissing(each.record.from);
    });
  }
  const std::string moment = known->second.empty() ? std::string() : media::photoMomentOf(place);
  std::vector<int32_t> found;
  for (const Taken& each : known->second) {
    if (each.moment != moment || endingOf(each.record.from) != endingOf(place) || !hasLostFile(each.record.id))
      continue;
    const auto own = fetchRecord(nullptr, each.record.id);
    if (own && showsOtherPicture(own, file) == false) found.push_back(each.record.id);
  }
  const auto own = found.size() == 1 ? fetchRecord(nullptr, found.front()) : nullptr;
  const bool hasFollowed = own &&
                           CPermissionHelper::hasPermission(sessionOf(env_), own.get(), permission::kModifyRecords) &&
                           keepingOthersEntries(own, [&] { return refreshReference(own, file, {}); });
  return hasFollowed ? found : std::vector<int32_t>();
}

/// The photos of the folder that have other names now. Their moments tell, and their pictures where several share one.
std::vector<CCataloger::Renamed> CCataloger::findExportedAnew(IAssetTag* record, const std::string& folder) {
  std::vector<Taken> all = recordsIn(folder, record);
  if (all.empty()) return {};
  auto files = momentsIn(folder).ofFiles;
  findCorrectedClocks(all, files);
  std::erase_if(all, [&](const Taken& each) {
    const auto own = files.find(each.record.from);
    if (own == files.end() || !hasCorrectedClock(each.moment, own->second, folder)) return false;
    files.erase(own);
    return true;
  });

  struct Photos {
    std::vector<std::string> files;
    std::vector<Renamed> records;
    std::vector<Renamed> waiting;
  };
  std::map<std::pair<std::string, std::string>, Photos> photos;  // By their series, and their moments there.
  for (const auto& [path, moment] : files) photos[{seriesOf(path), moment}].files.push_back(path);
  for (const auto& [each, moment, isWaiting] : all) {
    Photos& known = photos[{seriesOf(each.from), moment}];
    (isWaiting ? known.waiting : known.records).push_back(each);
  }
  std::vector<Renamed> renamed;
  for (const auto& [moment, photo] : photos) {
    const auto& known = photo.records.empty() ? photo.waiting : photo.records;
    if (!moment.second.empty() && photo.files.size() == 1 && known.size() == 1) {
      if (known[0].from != photo.files[0]) renamed.push_back({known[0].id, known[0].from, photo.files[0]});
      continue;
    }
    const auto found = findByPictures(photo.files, known);
    renamed.insert(renamed.end(), found.begin(), found.end());
  }
  // The photo itself may have been edited since.
  std::erase_if(renamed, [&](const Renamed& each) {
    const auto own = isNamedAsCopy(each.to, each.from) ? fetchRecord(nullptr, each.id) : nullptr;
    return own && fileAt(each.from) && !isOfOtherMoment(env_, own, each.from);
  });
  return renamed;
}

/// Most photos of the folder tell by how much somebody has corrected their clock, or those that tell other moments now,
/// but still show their pictures. Others may have been edited at once, or have been taken that much before the next
/// one.
void CCataloger::findCorrectedClocks(const std::vector<Taken>& all, const std::map<std::string, std::string>& files) {
  constexpr int kEnough = 3;
  constexpr int kEnoughExported = 20;
  std::multimap<std::string_view, std::string_view> byMoment;
  for (const auto& [path, moment] : files) byMoment.emplace(moment, path);
  std::map<int64_t, std::vector<const Taken*>> bySeconds;
  size_t count = 0;
  for (const Taken& each : all) {
    const auto own = files.find(each.record.from);
    const auto apart = own == files.end() ? std::nullopt : media::secondsBetween(each.moment, own->second);
    if (apart.value_or(0) == 0) continue;
    bySeconds[*apart].push_back(&each);
    ++count;
  }
  int exported = 0;
  for (const auto& [apart, photos] : bySeconds) {
    int& votes = corrections_[{platform::parentPath(photos.front()->record.from), apart}];
    // Other photos don't come at the same uneven steps.
    std::set<int64_t> steps;
    for (size_t index = 1; index < photos.size(); ++index) {
      steps.insert(media::secondsBetween(photos[index - 1]->moment, photos[index]->moment).value_or(0));
    }
    if (2 * photos.size() > count && steps.size() >= kEnough) votes = kEnough;
    for (const Taken* photo : photos) {
      const auto record = std::abs(votes) < kEnough ? fetchRecord(nullptr, photo->record.id) : nullptr;
      if (!record) continue;
      const auto isAt = [&](std::string_view path) {
        const auto file = fileAt(std::string(path));
        return file && showsOtherPicture(record, file) == false;
      };
      const auto there = byMoment.find(photo->moment);
      const bool isThere = there != byMoment.end() && isAt(there->second);
      votes += static_cast<int>(isAt(photo->record.from)) - static_cast<int>(isThere);
      if (isThere && ++exported == kEnoughExported) return;
    }
  }
}

bool CCataloger::hasCorrectedClock(const std::string& former, const std::string& present, const std::string& folder) {
  const auto apart = media::secondsBetween(former, present);
  const auto votes = apart ? corrections_.find({folder, *apart}) : corrections_.end();
  return votes != corrections_.end() && votes->second > 0;
}

/// Leaves out pictures that look like several others, and files that have not changed since they were read.
std::vector<CCataloger::Renamed> CCataloger::findByPictures(std::vector<std::string> files,
                                                            std::vector<Renamed> records) {
  std::erase_if(records, [&](const Renamed& each) {
    const auto record = fetchRecord(nullptr, each.id);
    const auto file = fileAt(each.from);
    CXString state;
    const bool isCurrent =
        record && file && GetAssetModID(file, &state) &&
        KnownState(env_, catalog_, queryInterface<IAssetInformation>(record.get())).isCurrent(file, state);
    if (isCurrent) std::erase(files, each.from);
    return !record || isCurrent;
  });
  if (files.empty() || records.empty()) return {};
  std::vector<std::optional<TurnedShades>> known;
  for (const Renamed& each : records) {
    const auto record = fetchRecord(nullptr, each.id);
    const auto picture = record ? thumbnailIn(record) : nullptr;
    known.push_back(picture ? turnedShadesOf(picture) : std::nullopt);
  }
  std::vector<std::vector<std::string>> found(records.size());
  for (const std::string& path : files) {
    const auto file = fileAt(path);
    const auto picture = file ? pictureOf(file) : nullptr;
    const auto present = picture ? turnedShadesOf(picture) : std::nullopt;
    if (!present || !isTelling(present->front())) continue;
    std::vector<size_t> alike;
    for (size_t index = 0; index < records.size(); ++index) {
      if (known[index] && lookAlike(*known[index], *present)) alike.push_back(index);
    }
    if (alike.size() == 1) found[alike.front()].push_back(path);
  }
  std::vector<Renamed> renamed;
  for (size_t index = 0; index < records.size(); ++index) {
    if (found[index].size() != 1 || found[index].front() == records[index].from) continue;
    renamed.push_back({records[index].id, records[index].from, found[index].front()});
  }
  return renamed;
}

/// The records of a photo with a new name, if it comes after one in whose place another one lies now.
std::vector<int32_t> CCataloger::followSeries(IAssetAccess* file) {
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  const std::string before = path ? nameBefore(nativePath(*path)) : std::string();
  if (before.empty() || exportedAnew_.contains(platform::parentPath(before))) return {};
  newOnes_.insert(nativePath(*path));
  if (newOnes_.contains(before)) return {};
  const ErrorSilencer quiet;
  const auto former = fileAt(before);
  CXString state;
  const auto records = former ? recordsOfAsset(env_, catalog_, categories_, former) : std::nullopt;
  const auto record = records && !records->empty() ? fetchRecord(nullptr, records->front()) : nullptr;
  if (!record || !GetAssetModID(former, &state) || !followRenumberedFiles(record, former, state)) return {};
  return recordsOfAsset(env_, catalog_, categories_, file).value_or(std::vector<int32_t>());
}

/// The very file that the record has read, if it lies in a folder beside its own now: somebody has renamed the folder,
/// or put away what was in it, before other files got the same names. A copy is younger than the record, unless it lies
/// in a folder that is older, too. Folders that were renamed in turn are older, but another record has read what lies
/// at the place now.
CInterfacePtr<IAssetAccess> CCataloger::findPutAside(IAssetTag* record, const std::string& place) {
  constexpr size_t kMostFolders = 1000;
  const auto values = queryInterface<IAssetInformation>(record);
  const std::string folder = platform::parentPath(place);
  const std::string outside = platform::parentPath(folder);
  const auto ofFolder = platform::fileStatus(folder);
  uint32_t cataloged = 0;
  if (!ofFolder || !hasValue(values, kRecordCreated) || FAILED(values->getDate(kRecordCreated, &cataloged))) {
    return nullptr;
  }
  if (foldersIn_.first != outside) {
    foldersIn_ = {outside, {}};
    for (const std::string& name : platform::listFolder(outside).value_or(std::vector<std::string>())) {
      const std::string path = platform::joinPath(outside, name);
      if (foldersIn_.second.size() < kMostFolders && platform::isFolder(path)) foldersIn_.second.push_back(path);
    }
  }
  const auto isYounger = [&](const platform::FileStatus& status) { return status.created.seconds > cataloged; };
  const auto present = fileAt(place);
  CXString presentState;
  const auto readers = present && GetAssetModID(present, &presentState)
                           ? readersOf(place, present, presentState, Among::kNamesakes)
                           : std::nullopt;
  const bool isOfOther = readers && std::ranges::any_of(*readers, [own = idOf(record)](const Renamed& reader) {
                           return reader.id != own;
                         });
  for (const std::string& other : foldersIn_.second) {
    const std::string path = platform::joinPath(other, std::string(platform::fileName(place)));
    const auto status = other == folder ? std::nullopt : platform::fileStatus(path);
    if (!status || status->size == 0 || isYounger(*status) || platform::identityOnDisk(path).empty()) continue;
    const auto ofOther = platform::fileStatus(other);
    const auto file = ofOther && (isOfOther || isYounger(*ofFolder) || isYounger(*ofOther)) ? fileAt(path) : nullptr;
    CXString state;
    if (file && GetAssetModID(file, &state) && state == textOf(values, kAssetModificationID) &&
        KnownState(env_, catalog_, values).likenessOf(file, state) == KnownState::Likeness::kSizeAndTime &&
        (isOfOther || recordsOfAsset(env_, catalog_, categories_, file) == std::vector<int32_t>())) {
      return file;
    }
  }
  return nullptr;
}

/// For a file that no moment tells from a new version of the former one.
bool CCataloger::followPutAside(IAssetTag* record, const std::string& place) {
  if (isWorkedOn(platform::fileName(place))) return false;
  const auto file = findPutAside(record, place);
  if (!file) return false;
  const Moments& moments = momentsIn(platform::parentPath(place));
  const auto own = moments.ofFiles.find(place);
  CXString state;
  if ((own != moments.ofFiles.end() && !moments.shared.contains(own->second)) || !GetAssetModID(file, &state) ||
      !CPermissionHelper::hasPermission(sessionOf(env_), record, permission::kModifyRecords)) {
    return false;
  }
  const auto present = fetchRecord(nullptr, idOf(record));
  if (!present || !keepingOthersEntries(present, [&] { return leaveToOther(present); })) return false;
  followMovedFile(file, state);
  return true;
}
