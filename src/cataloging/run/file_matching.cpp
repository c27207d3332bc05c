#include "cataloging/run/file_matching.h"

#include <algorithm>
#include <climits>
#include <functional>
#include <span>
#include <tuple>

#include "base/error/error_state.h"
#include "base/file/companions.h"
#include "base/file/path.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/central_folder.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/asset_ref.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/users/permission_names.h"
#include "operations/catalogs/environment.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/relocated_files.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "services/permissions/permission_helper.h"

namespace cataloging {
namespace {

bool areOfOneMoment(const std::string& moment, const std::string& other) {
  constexpr size_t kSeconds = 19;  // Most differ there already.
  return moment.compare(0, kSeconds, other, 0, kSeconds) == 0 && media::areOfOneMoment(moment, other);
}

/// Whatever their folders and endings are. Of a photo, people save an edited version as "1-edited.jpg" or "1
/// small.jpg", while cameras put numbers behind the names of the others of a burst.
bool isNamedAfter(std::string_view original, std::string_view file) {
  original = platform::fileName(original);
  file = platform::fileName(file);
  original = original.substr(0, original.rfind('.'));
  file = file.substr(0, file.rfind('.'));
  if (!file.starts_with(original)) return false;
  const std::string_view added = file.substr(original.size());
  return added.empty() ||
         (added.size() > 1 && added.find_first_of("-_ (") == 0 && added.find_first_of("0123456789") == added.npos);
}

bool mayHavePages(const std::string& path) {
  const std::string ending = endingOf(path);
  return ending == ".tif" || ending == ".gif";
}

/// Whether the file has come in another format to the place of one that has gone.
bool isInPlaceOf(const std::string& original, const std::string& file) {
  const auto withoutEnding = [](std::string_view path) { return path.substr(0, path.rfind('.')); };
  return withoutEnding(original) == withoutEnding(file) && endingOf(original) != endingOf(file) &&
         platform::isMissing(original);
}

/// While the original is there, it keeps its record.
bool isConverted(const std::string& original, const std::string& file) {
  return mayBeConverted(original, file) && isInPlaceOf(original, file);
}

}  // namespace

/// Pairs records with files in the order of their marks.
class FileMatching::Pairs {
 public:
  /// Files with new names may be many. Unless others have got the names of a series, only the one that was `asked` for
  /// is compared by what it holds.
  Pairs(FileMatching& marks, Folder& folder, std::vector<Present>& files, const std::string& asked)
      : marks_(marks), lost_(folder.lost), standing_(folder.unchanged), files_(files), asked_(asked) {
    for (Present& file : files) {
      byPath_.emplace(file.path, &file);
      filesByState_.emplace(file.version, &file);
    }
    for (Known& known : lost_) {
      byState_.emplace(known.version, &known);
      if (!known.identity.empty()) byIdentity_.emplace(known.identity, &known);
      if (known.isWaiting) continue;
      places_.emplace(known.path, &known);
      areReplaced_ = areReplaced_ || byPath_.contains(known.path);
    }
  }

  void find() {
    findUnchanged();
    findRenamed();
    findAtTheirPlaces();
    findCorrectedClocks();
    // A file under a new name may be a copy. One that has taken the place of another one has been renamed.
    // Files that hold the same may still have times of their own.
    for (const auto& [isNewName, hasItsTime] : {std::pair(false, true), {false, false}, {true, true}, {true, false}}) {
      for (Present& file : files_) {
        if (!file.isTaken && places_.contains(file.path) != isNewName) findReader(file, hasItsTime);
      }
    }
    leaveToEditedPhotos();
    followCorrectedClock();
    findPhotos();
    findConverted();
    findNewVersions();
    // A second record of a photo stays there, too. One that an import has brought may have read it between two changes.
    std::set<std::pair<std::string_view, std::string_view>> found;
    for (const Known& known : lost_) {
      if (known.now == known.path && !known.moment.empty()) found.emplace(known.path, known.moment);
    }
    for (Known& known : lost_) {
      known.isReplaced = !known.isWaiting && known.now.empty() && byPath_.contains(known.path) &&
                         !found.contains({known.path, known.moment});
    }
  }

 private:
  static void take(Known& known, Present& file) {
    known.now = file.path;
    file.isTaken = true;
  }
  /// What lies at the record's place, unless that is known to be another one's.
  Present* fileOf(const Known& known) const {
    const auto file = known.isWaiting ? byPath_.end() : byPath_.find(known.path);
    return file == byPath_.end() || file->second->isTaken ? nullptr : file->second;
  }
  /// Whether no other photo of its series that has changed was taken at the same moment.
  bool tellsMoment(Present& photo) const {
    const std::string& moment = momentOf(photo);
    const auto isAlike = [&](const Marks& each) {
      return each.series == photo.series && areOfOneMoment(each.moment, moment);
    };
    return !moment.empty() && std::ranges::count_if(lost_, isAlike) <= 1 && std::ranges::count_if(files_, isAlike) <= 1;
  }

  /// One photo in a hundred is taken at a whole second, by cameras that tell hundredths.
  bool isExact(const std::string& moment) const {
    return std::ranges::any_of(lost_, [&](const Known& each) { return media::isExactBeside(moment, each.moment); }) ||
           std::ranges::any_of(standing_, [&](const auto& each) { return media::isExactBeside(moment, each.second); });
  }

  /// A moment that several photos share tells nothing, as when somebody has dated a whole series to one day.
  bool showsOther(Known& known, Present& file) const {
    return !(tellsMoment(file) && areOfOneMoment(known.moment, file.moment)) && marks_.showsOther(known, file);
  }

  /// While no other photo of its moment has gone. Whoever closes a gap in a series gives photos the names of others.
  bool isNamedByPeople(const Known& known, const Present& file) const {
    const auto isOfMoment = [&](const Known& each) { return areOfOneMoment(each.moment, known.moment); };
    const bool isNumberedAnew = places_.contains(file.path) || byPath_.contains(known.path);
    return std::ranges::count_if(lost_, isOfMoment) == 1 && marks_.isNamedByPeople(known, file, isNumberedAnew);
  }

  /// Somebody may have filed what a program has saved anew, but not the backup.
  bool hasYetToWait(const Present& file) const {
    return isBackup(file.path) && (file.path != asked_ || places_.contains(file.path));
  }

  /// Unless a new version may lie at the record's place. Programs save one also where nothing has changed.
  void findUnchanged() {
    for (Present& file : files_) {
      const auto same = byIdentity_.find(file.identity);
      if (same == byIdentity_.end() || !isSameUnchanged(*same->second, file) || !same->second->now.empty()) continue;
      if (hasYetToWait(file)) continue;
      const Present* const there = fileOf(*same->second);
      const bool isSavedAnew = there && there->version == file.version && isBackupOf(file.path, there->path);
      if (!there || (!isSavedAnew && byState_.contains(there->version))) take(*same->second, file);
    }
    // Many files may hold the same, and have new times.
    for (Known& known : lost_) {
      Present* const there = known.now.empty() ? fileOf(known) : nullptr;
      if (there && there->version == known.contents) take(known, *there);
    }
  }

  /// And edited in place. What is in a state that a record has read may have been copied over another file.
  void findRenamed() {
    for (Present& file : files_) {
      const auto same = byIdentity_.find(file.identity);
      if (same == byIdentity_.end() || byState_.contains(file.version) || !file.copied.empty()) continue;
      Known& known = *same->second;
      const bool isRenamed = known.now.empty() && (known.isWaiting || known.path != file.path) && !hasYetToWait(file);
      if (isRenamed && !marks_.isOtherPhoto(known, file)) take(known, file);
    }
  }

  /// Whether the file has come to the place of another one that had gone, and has a record of its own by now. The
  /// photos of a burst and the parts of a film may share a moment, and copies all else, so that doesn't bring the
  /// former one back.
  bool isOfSuccessor(const Known& known, const Present& file) const {
    return known.isWaiting && standing_.contains(file.path);
  }

  /// What lies at the place, unless it's a renamed file, in the state that another record has read.
  Present* changedFileAt(const Known& known) const {
    const auto file = byPath_.find(known.path);
    const bool isChanged =
        file != byPath_.end() && !file->second->isTaken && !isOfSuccessor(known, *file->second) &&
        (file->second->version == known.version ? known.now.empty() : !byState_.contains(file->second->version));
    return isChanged ? file->second : nullptr;
  }

  void findAtTheirPlaces() {
    // Whoever corrects a clock does it by the same time for all photos, while a camera goes on at its own pace.
    std::set<int64_t> steps;
    for (const Known& known : lost_) {
      Present* const file = fileOf(known);
      const auto apart = file ? media::secondsBetween(known.moment, momentOf(*file)) : std::nullopt;
      if (apart.value_or(0) != 0) steps.insert(*apart);
    }
    isOneCorrection_ = steps.size() == 1;
    for (Known& known : lost_) {
      Present* const file = changedFileAt(known);
      if (file && isOwn(known, *file)) take(known, *file);
    }
  }

  bool isOwn(Known& known, Present& file) {
    constexpr int kEnoughClocks = 3;
    const auto apart = media::secondsBetween(known.moment, momentOf(file));
    if (apart == 0 && tellsMoment(file)) return true;
    if (known.isWaiting) return apart == 0 && marks_.looksAlike(known, file) == true;
    if (media::areOfOtherParts(known.moment, file.moment) && !marks_.isSameRedated(known, file)) return false;
    if (apart && countCorrected(*apart) >= kEnoughClocks) return true;
    const bool isRedated = apart.value_or(0) != 0;
    const bool isAlike =
        isRedated ? marks_.isSameRedated(known, file, isOneCorrection_) : marks_.looksAlike(known, file) == true;
    if (!isAlike || isLikePutAside(known, file) || isOfOtherName(known, file)) return false;
    if (leadAside(known)) return false;
    if (apart != 0 && !known.moment.empty() && !file.moment.empty()) {
      // Each photo of a burst, or film of a series, may have got the name of the one before it.
      const auto isOfFile = [&](Known& other) {
        return areOfOneMoment(other.moment, file.moment) && marks_.looksAlike(other, file) == true;
      };
      const auto isOfRecord = [&](Present& other) {
        return areOfOneMoment(known.moment, other.moment) && marks_.looksAlike(known, other) == true;
      };
      if (std::ranges::any_of(lost_, isOfFile) || std::ranges::any_of(files_, isOfRecord)) return false;
      if (isRedated) ++corrections_[*apart];
    }
    return true;
  }

  /// Whether scans that look alike, or photos of a burst, have changed names: the record's own one, or this one, which
  /// is another record's.
  bool isOfOtherName(Known& known, Present& file) {
    const auto mayBeOf = [](const Known& picture, Present& present) {
      return picture.moment.empty() || picture.moment == momentOf(present);
    };
    if (!mayBeOf(known, file) || haveSameShades(known, file)) return false;
    const auto isRenamed = [&](Known& picture, Present& present) {
      return !present.isTaken && picture.series == present.series && mayBeOf(picture, present) &&
             marks_.looksAlike(picture, present) == true && hasItsPixels(picture, present);
    };
    return std::ranges::any_of(lost_, [&](Known& other) { return isRenamed(other, file); }) ||
           std::ranges::any_of(files_,
                               [&](Present& other) { return places_.contains(other.path) && isRenamed(known, other); });
  }

  /// Written pages look alike. Whether the file in the record's state shows its picture better, as no backup would.
  bool isLikePutAside(const Known& known, const Present& file) const {
    const auto [first, last] = filesByState_.equal_range(known.version);
    const auto isOther = [&](const auto& each) {
      return each.second != &file && endingOf(each.second->path) == endingOf(file.path);
    };
    const auto other = std::find_if(first, last, isOther);
    if (other == last) return false;
    const auto record = marks_.cataloger_.fetchRecord(nullptr, known.records.front());
    const auto thumbnail = record ? thumbnailIn(record) : nullptr;
    const auto present = thumbnail ? marks_.pictureOf(file.path) : nullptr;
    const auto former = present ? marks_.pictureOf(other->second->path) : nullptr;
    return former && differenceOf(thumbnail, former) < differenceOf(thumbnail, present) / 2;
  }

  int countCorrected(int64_t apart) const {
    const auto count = corrections_.find(apart);
    return count == corrections_.end() ? 0 : count->second;
  }

  /// Edited photos whose clock was corrected like that of others. Where no picture says so, a series in which each
  /// photo has got the name of the one before it looks the same.
  void findCorrectedClocks() {
    for (Known& known : lost_) {
      Present* const file = known.now.empty() && !known.isWaiting ? changedFileAt(known) : nullptr;
      const auto apart = file ? media::secondsBetween(known.moment, file->moment) : std::nullopt;
      if (apart && countCorrected(*apart) > 0) take(known, *file);
    }
  }

  /// The record that has read the file in this state.
  void findReader(Present& file, bool hasItsTime) {
    std::vector<Known*> readers;
    const auto [first, last] = byState_.equal_range(file.version);
    for (auto each = first; each != last; ++each) {
      Known& known = *each->second;
      if (!known.now.empty() || isOfSuccessor(known, file) || endingOf(known.path) != endingOf(file.path)) continue;
      if (hasItsTime && known.state != file.state) continue;
      if (isFormerVersion(file, known)) {
        file.isCopy = true;
      } else {
        readers.push_back(&known);
      }
    }
    Known* const known = likeliest(readers, file);
    if (!known || isOfOtherFolder(*known, file)) return;
    // Somebody may have filed the original, and left a copy. That waits for its turn, as the run may have yet to meet
    // the original. Where it doesn't, that is in a backup.
    const bool hasTurn = file.path == asked_ || places_.contains(file.path) || areOneFile(*known, file);
    file.isCopy = !hasTurn && !marks_.findPutAside(*known, /*orSynchronised=*/false).empty();
    if (!file.isCopy) take(*known, file);
  }

  /// Whether a record from elsewhere has read this very file, and gets it in its turn. This one may be that of a copy
  /// which lay here before.
  bool isOfOtherFolder(const Known& known, Present& file) const {
    if (file.path == asked_ || places_.contains(file.path) || areOneFile(known, file)) return false;
    const auto isOwner = [&](const Known& other) {
      return isSameUnchanged(other, file) && platform::isMissing(other.path) &&
             std::ranges::count(lost_, other.records, &Known::records) == 0;
    };
    file.isCopy = std::ranges::any_of(marks_.recordsOfSameFile(file), isOwner);
    return file.isCopy;
  }

  /// Several records may have read copies of one file, or photos that were taken in the same second, as raw files may
  /// be of one size. Null for a copy of a photo that is still there.
  Known* likeliest(std::vector<Known*> readers, Present& file) const {
    if (readers.empty()) return nullptr;
    if (readers.size() == 1 && file.copied.empty() && file.isOfExactTime) return readers.front();
    const bool isPhoto = !momentOf(file).empty();
    const auto isSameFile = [&](const Known* known) {
      return !file.identity.empty() && known->identity == file.identity;
    };
    if (!isPhoto && !file.isOfExactTime) {
      if (readers.size() == 1) return readers.front();
      // Whole seconds are those of many files.
      std::erase_if(readers, [&](Known* known) {
        return !isSameFile(known) &&
               !marks_.looksAlike(*known, file).value_or(countCommonNames(known->path, file.path) > 1);
      });
      if (readers.empty()) return nullptr;
    }
    const auto picture = isPhoto ? marks_.pictureOf(file.path) : nullptr;
    const auto differenceFrom = [&](const Known& known) {
      const auto record = picture ? marks_.cataloger_.fetchRecord(nullptr, known.records.front()) : nullptr;
      const auto thumbnail = record ? thumbnailIn(record) : nullptr;
      return thumbnail ? differenceOf(thumbnail, picture) : 0;
    };
    std::tuple<int, int, int, bool, bool, int32_t, Known*> found{INT_MIN, 0, 0, false, false, 0, nullptr};
    for (Known* const known : readers) {
      const auto record = marks_.cataloger_.fetchRecord(nullptr, known->records.front());
      const bool isWorkedOn = record && !marks_.cataloger_.notes_->entriesOf(record).empty();
      const int marks = int{isSameFile(known)} + int{areOfOneMoment(known->moment, file.moment)};
      found = std::max(found, {-differenceFrom(*known), marks, countCommonNames(known->path, file.path),
                               known->series == file.series, isWorkedOn, known->records.front(), known});
    }
    const int least = -std::get<0>(found);
    file.isCopy = std::ranges::any_of(file.copied, [&](const Known& known) {
      return differenceFrom(known) < least / 2;  // Thumbnails may have been turned and saved.
    });
    return file.isCopy ? nullptr : std::get<Known*>(found);
  }

  /// Whether somebody has copied the file from the record's place before it got a new version.
  bool isFormerVersion(const Present& file, Known& known) const {
    Present* const own = changedFileAt(known);
    if (!own || own == &file) return false;
    const auto replaced = places_.find(file.path);
    // Of a copy with a time of its own, that doesn't tell.
    const bool hasItsTime = file.state == known.state;
    // Copying programs may write into the replaced file, or make a new one.
    const bool isCopy = replaced != places_.end() ? areOneFile(*replaced->second, file) || areOneFile(known, *own)
                        : hasItsTime              ? !marks_.isOriginal(known, file.path)
                                                  : !areOneFile(known, file);
    return isCopy && !marks_.isOtherPhoto(known, *own);
  }

  /// People replace photos by edited versions, or take back what they were before another program wrote texts into
  /// them. Those files may have got records of their own, which leave them if they hold nothing that somebody has
  /// entered. All other files stay with the records that have read them, as nobody can tell a new version from another
  /// file that has got the name of a deleted one.
  void leaveToEditedPhotos() {
    for (Known& known : lost_) {
      const auto replaced = known.now == known.path ? places_.end() : places_.find(known.now);
      if (replaced == places_.end() || !replaced->second->now.empty()) continue;
      Known& former = *replaced->second;
      Present& file = *byPath_.at(known.now);
      const std::string& moment = momentOf(file);
      const auto isOfMoment = [&](const Known& each) { return areOfOneMoment(each.moment, moment); };
      const bool isTold = !moment.empty() && isOfMoment(former) && std::ranges::count_if(lost_, isOfMoment) <= 2;
      const bool isOwn = isTold || marks_.isNewVersion(former, known, file) ||
                         marks_.hasSamePicture(former.records.front(), file.path);
      if (!isOwn) continue;
      if (marks_.addsNothingTo(former, known) && !leadAside(former)) former.now = std::exchange(known.now, {});
    }
  }

  /// Who names photos by their times renames them when he corrects these. What most of the lost ones have in common
  /// with the new files is that correction, and from then on the moments tell again.
  void followCorrectedClock() {
    constexpr size_t kEnough = 3;
    constexpr size_t kMostCompared = 50;
    std::set<std::string_view> lost;
    for (const Known& known : lost_) {
      if (known.now.empty() && !known.moment.empty()) lost.insert(known.moment);
    }
    if (lost.size() < kEnough || files_.size() < kEnough) return;
    std::set<std::string_view> present;
    for (Present& file : files_) {
      if (!file.isTaken && !momentOf(file).empty()) present.insert(file.moment);
    }
    std::erase_if(lost, [&](std::string_view moment) { return present.contains(moment); });

    std::map<int64_t, size_t> counts;
    const size_t step = lost.size() / kMostCompared + 1;
    size_t index = 0;
    for (const std::string_view moment : lost) {
      if (index++ % step != 0) continue;
      for (const std::string_view other : present) {
        if (const auto apart = media::secondsBetween(moment, other)) ++counts[*apart];
      }
    }
    // Photos at even steps fit nearly as well to their neighbours.
    std::pair<size_t, int64_t> best;
    size_t next = 0;
    for (const auto& [apart, count] : counts) {
      next = std::max(next, std::min(count, best.first));
      best = std::max(best, {count, apart});
    }
    if (best.first < kEnough || 2 * best.first * step <= lost.size() || 2 * next > best.first) return;
    // Other photos may fit by chance. Pictures tell, and where there are none, as of raw photos, only many moments do.
    std::vector<std::pair<Known*, std::string>> corrected;
    size_t alike = 0;
    bool isAnyRedated = false;
    for (Known& known : lost_) {
      std::string moment = media::movedBy(best.second, known.moment);
      if (!known.now.empty() || present.contains(known.moment) || !present.contains(moment)) continue;
      std::optional<bool> isAlike;
      for (Present& file : files_) {
        const bool isOfMoment = !file.isTaken && file.moment == moment && endingOf(file.path) == endingOf(known.path);
        const auto same = isOfMoment && alike < kEnough ? marks_.looksAlike(known, file) : std::nullopt;
        if (same) isAlike = *same || isAlike == true;
        isAnyRedated = isAnyRedated || (same == true && marks_.isSameRedated(known, file));
      }
      if (isAlike == false) return;
      if (isAlike) ++alike;
      corrected.emplace_back(&known, std::move(moment));
    }
    if (alike < kEnough && best.first < 3 * kEnough) return;
    if (alike > 0 && !isAnyRedated) return;  // Cameras that stand still may take photos at even steps.
    for (auto& [known, moment] : corrected) known->moment = std::move(moment);
    isClockCorrected_ = !corrected.empty();
  }

  /// Whether the record's raw photo has also become a DNG file, which takes its place rather than what was developed.
  bool isBesideDng(const Known& known, const Present& file) const {
    const auto isDng = [](const std::string& path) { return endingOf(path) == ".dng"; };
    return !isDng(file.path) && std::ranges::any_of(files_, [&](const Present& other) {
      return !other.isTaken && isDng(other.path) && isConverted(known.path, other.path);
    });
  }

  /// By their moments and pictures. The next scan of a form looks like the last, so undated ones are only looked for
  /// where the names of a series have changed places.
  void findPhotos() {
    std::map<Known*, std::vector<Present*>> found;
    for (Present& file : files_) {
      if (file.isTaken || file.isCopy || !(areReplaced_ || isClockCorrected_ || file.path == asked_)) continue;
      const bool isDated = !momentOf(file).empty();
      const bool hasNewName = !places_.contains(file.path);
      if (!isDated && hasNewName) continue;
      const auto mayBeIt = [&](Known& known) {
        if (!known.now.empty() || isOfSuccessor(known, file)) return false;
        const bool isOfKind = endingOf(known.path) == endingOf(file.path) ||
                              (isConverted(known.path, file.path) && !isBesideDng(known, file));
        const bool isOfMoment = isDated ? isOfKind && areOfOneMoment(known.moment, file.moment)
                                        : known.moment.empty() && !known.isWaiting && known.series == file.series;
        if (!isOfMoment) return false;
        const bool isNamed = isNamedAfter(known.path, file.path);
        if (hasNewName && !isNamed && mayBeOfNeighbour(file)) return false;
        // People have brightened or cropped what they save elsewhere. The next photo of a burst has the same second,
        // and shows nearly the same.
        // Films may all begin with one title.
        const bool isFilm = media::isMovieMoment(file.moment, file.path);
        const bool isSameFilm = isFilm && (!hasNewName || marks_.isPlayedIn(known, file));
        const bool isTold = tellsMoment(file) && (isNamed || isSameFilm || isNamedByPeople(known, file) ||
                                                  (isExact(known.moment) && isExact(file.moment)));
        return isTold ? !marks_.hasNothingOf(known, file)
                      : marks_.looksAlike(known, file) == true &&
                            (isTelling((*file.picture)->front()) || hasItsPixels(known, file));
      };
      std::vector<Known*> photos;
      for (Known& known : lost_) {
        if (mayBeIt(known)) photos.push_back(&known);
      }
      const auto isInSeries = [&](const Known* known) { return known->series == file.series; };
      if (std::ranges::any_of(photos, isInSeries)) std::erase_if(photos, std::not_fn(isInSeries));
      keepSame(photos, [&](const Known* known) { return haveSameShades(*known, file); });
      // Copies of one page show the same, so each may go to any of their records. What has more may share only the
      // first.
      if (!isDated && photos.size() > 1 && !mayHavePages(file.path)) {
        const auto own = std::ranges::find_if(
            photos, [&](Known* known) { return !found.contains(known) && hasItsPixels(*known, file); });
        photos = own == photos.end() ? std::vector<Known*>() : std::vector{*own};
      }
      if (photos.size() == 1 && !isOfOtherFolder(*photos.front(), file)) found[photos.front()].push_back(&file);
    }
    for (auto& [known, files] : found) {
      keepSame(files, [&](const Present* file) { return haveSameShades(*known, *file); });
      if (files.size() == 1) takeUnlessPutAside(*known, *files.front());
    }
  }

  /// What was converted from an original that has been put aside only gets the same texts.
  void takeUnlessPutAside(Known& known, Present& file) {
    if (!leadAside(known, /*orSynchronised=*/false)) {
      take(known, file);
    } else if (endingOf(known.path) != endingOf(file.path)) {
      marks_.convertedFrom_.emplace(file.path, known.records.front());
    }
  }

  /// This has no moment, so only the picture tells it from the next one of its name. A film gets a new moment.
  void findConverted() {
    const auto found = byPath_.find(asked_);
    if (found == byPath_.end() || places_.contains(asked_) || standing_.contains(asked_)) return;
    Present& file = *found->second;
    const bool isDated = !momentOf(file).empty() && !media::isMovieMoment(file.moment, file.path);
    if (file.isTaken || file.isCopy || isDated) return;
    const auto isOriginal = [&](Known& known) {
      return known.now.empty() && !known.isWaiting && isInPlaceOf(known.path, file.path) &&
             (isConverted(known.path, file.path) ? marks_.isSavedIn(known, file) : marks_.isPlayedIn(known, file));
    };
    const auto original = std::ranges::find_if(lost_, isOriginal);
    if (original != lost_.end()) takeUnlessPutAside(*original, file);
  }

  /// Those of a burst all look alike, and so do written pages, but only its own has the very same shades.
  static bool haveSameShades(const Known& known, const Present& file) {
    return known.picture && file.picture && *known.picture && *known.picture == *file.picture;
  }

  /// For two that look alike. Blank pages are the same, too.
  bool hasItsPixels(Known& known, Present& file) const {
    return haveSameShades(known, file) && !isBlank((*file.picture)->front()) && marks_.haveSamePixels(known, file);
  }

  /// All stay if none is the same.
  static void keepSame(auto& photos, const auto& isSame) {
    if (std::ranges::any_of(photos, isSame)) std::erase_if(photos, std::not_fn(isSame));
  }

  /// Whether it may have been made from another photo of its moment that still lies in its place, as from the next one
  /// of a burst.
  bool mayBeOfNeighbour(const Present& file) const {
    const auto isAlike = [&](const std::string& path, const std::string& moment) {
      return areOfOneMoment(moment, file.moment) && endingOf(path) == endingOf(file.path);
    };
    return std::ranges::any_of(standing_, [&](const auto& each) { return isAlike(each.first, each.second); }) ||
           std::ranges::any_of(
               lost_, [&](const Known& known) { return known.now == known.path && isAlike(known.path, known.moment); });
  }

  /// The picture of the record, if it has a new name, and a device has given the former one to the next. Programs that
  /// write texts into it save it as a new file.
  Present* renamedBeforeNext(Known& known, Present& next) {
    if (!isPicture(next.path) || !marks_.mayBeNext(known, next)) return nullptr;
    const auto isIt = [&](Present& file) {
      return !file.isTaken && !file.isCopy && !places_.contains(file.path) && !standing_.contains(file.path) &&
             endingOf(file.path) == endingOf(known.path) && momentOf(file).empty() &&
             marks_.looksAlike(known, file) == true && hasItsPixels(known, file);
    };
    const auto found = std::ranges::find_if(files_, isIt);
    return found == files_.end() ? nullptr : &*found;
  }

  void findNewVersions() {
    for (Known& known : lost_) {
      Present* const file = known.now.empty() ? fileOf(known) : nullptr;
      // Another computer may have cataloged it there already.
      const bool isOfOther = file && standing_.contains(file->path) && marks_.hasNextFromElsewhere(known);
      const bool isOther = isOfOther || (file && (areOfOneMoment(known.moment, momentOf(*file))
                                                      ? isPicture(file->path) && showsOther(known, *file)
                                                      : marks_.isOtherPhoto(known, *file)));
      if (!file || (isOther && !known.moment.empty())) continue;
      Present* const renamed = known.moment.empty() ? renamedBeforeNext(known, *file) : nullptr;
      if (renamed) {
        take(known, *renamed);
        continue;
      }
      const bool isTold =
          !known.moment.empty() && tellsMoment(*file) && !media::isMovieMoment(file->moment, file->path);
      const bool isKept = isTold || areOneFile(known, *file);
      if (isKept || (!leadAside(known) && !isOther && !isReplaced(known.series))) take(known, *file);
    }
  }

  /// Whether others have got the names of the series, whose own files may lie on a disk that isn't here.
  bool isReplaced(std::string_view series) {
    const auto [answer, isNew] = replaced_.try_emplace(series);
    if (!isNew) return answer->second;
    std::vector<std::pair<Known*, Present*>> places;
    for (Known& known : lost_) {
      Present* const file = known.now.empty() && known.series == series ? fileOf(known) : nullptr;
      if (file) places.emplace_back(&known, file);
    }
    return answer->second = isSeriesReplaced(places.size(), [&](size_t index) {
             const auto& [known, file] = places[index];
             const double growth = marks_.growthOf(*known, *file);
             if (growth > kMostGrowth) return Successor::kLonger;
             if (growth < 1 / kMostGrowth) return Successor::kShorter;
             const bool isOther = showsOther(*known, *file) || marks_.showsOtherPage(*known, *file) ||
                                  marks_.showsOtherScan(*known, *file);
             return isOther ? Successor::kOther : Successor::kMaybeSame;
           });
  }

  /// Answers whether the record's own file lies in another folder. One that another record has read there was linked to
  /// both places, and has not been put aside.
  bool leadAside(Known& known, bool orSynchronised = true) {
    const auto file = byPath_.find(known.path);
    const bool isOwnFile = file != byPath_.end() && areOneFile(known, *file->second);
    std::string aside = isOwnFile ? std::string() : marks_.findPutAside(known, orSynchronised);
    if (aside.empty() && !isOwnFile && file != byPath_.end()) aside = marks_.findFiledBeforeNext(known, *file->second);
    if (aside.empty()) return false;
    const auto records = marks_.recordsAt(aside);
    if (records && records->empty()) {
      known.now = aside;
      if (const auto present = byPath_.find(aside); present != byPath_.end()) present->second->isTaken = true;
    }
    return !records || std::ranges::none_of(*records, [&](int32_t id) {
      const auto record = marks_.cataloger_.fetchRecord(nullptr, id);
      return record && identityOf(marks_.cataloger_.env_, record) == known.identity;
    });
  }

  FileMatching& marks_;
  std::vector<Known>& lost_;
  const std::map<std::string, std::string>& standing_;
  std::vector<Present>& files_;
  const std::string& asked_;
  std::map<std::string_view, Present*> byPath_;
  std::map<std::string_view, Known*> places_;
  std::multimap<std::string_view, Known*> byState_;
  std::map<std::string_view, Known*> byIdentity_;
  std::multimap<std::string_view, Present*> filesByState_;
  bool areReplaced_ = false;
  bool isClockCorrected_ = false;
  bool isOneCorrection_ = false;
  std::map<std::string_view, bool> replaced_;  ///< By series.
  /// By how many seconds clocks were corrected, and how many pictures say so.
  std::map<int64_t, int> corrections_;
};

bool FileMatching::follow(IAssetAccess* file, bool hasRecord) {
  const auto next = std::exchange(next_, nullptr);
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  // Where the central folder has the copies, the records stay with these.
  const CentralFolder& central = *cataloger_.centralFolder_;
  if (!path || (!hasRecord && central.copiesAssets() && !central.holds(file))) return false;
  const ErrorSilencer quiet;
  const std::string place = nativePath(*path);
  const std::string folder = platform::parentPath(place);
  const auto [entry, isNew] = folders_.try_emplace(folder);
  if (!isNew && hasRecord) return false;
  bool isLed = false;
  if (isNew) {
    followFolderTo(folder);
    const auto renamed = hasRecord ? std::nullopt : originOfRenamed(folder);
    isLed = !hasRecord && leaveFormerPlaceOf(folder, renamed) && recordsAt(place) != std::vector<int32_t>();
    entry->second = recordsIn(folder, file);
    if (!hasRecord) findOrigins(folder, entry->second, renamed);
    // They may have left with the renamed folder that this one has replaced, which had another name, too.
    const bool haveLeft =
        hasRecord && !entry->second.unchanged.contains(place) && recordsAt(place) == std::vector<int32_t>();
    if (haveLeft) {
      for (std::string inner = folder, outside; (outside = platform::parentPath(inner)) != inner; inner = outside) {
        missingFoldersIn(outside);
      }
      isLed = leaveFormerPlaceOf(folder, renamed);
    }
  }

  auto& lost = entry->second.lost;
  auto& unchanged = entry->second.unchanged;
  std::vector<std::string> paths{place};
  std::set<std::string> places;
  // What its own record has read goes to no other one.
  if (!hasRecord || !unchanged.contains(place)) places.insert(place);
  if (isNew && !lost.empty()) {
    paths.clear();
    for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
      paths.push_back(platform::joinPath(folder, name));
    }
    for (const Known& known : lost) places.insert(known.path);
  }
  std::vector<Present> files;
  for (const std::string& each : paths) {
    // Where another record has read what lies there now, this one may still be that of the former file.
    const bool isSettled = isNew && unchanged.contains(each) && !places.contains(each);
    const bool isNext = next && each == place && next->file.path == place;
    auto marks = isSettled ? std::nullopt : isNext ? std::optional(next->file) : marksOf(each);
    if (!marks) continue;
    if (places.contains(each)) {
      addReaders(lost, *marks, isNext ? std::move(next->readers) : readersOf(*marks));
    }
    if (each == place && !hasRecord) {
      addMovedWithOthers(entry->second, *marks);
      // `turnOf` has found none for a file that needs not wait.
      if (!marks->isTaken && !isNext) addWrittenInto(entry->second, *marks);
    }
    files.push_back(std::move(*marks));
  }
  if (lost.empty()) {
    unchanged.clear();
    return isLed;
  }
  compareContents(lost, files);
  Pairs(*this, entry->second, files, place).find();
  // Whoever reaches a card over the network finds the changed files' records by none of their numbers.
  for (Known& known : lost) {
    const bool isInPlace = !known.isWaiting && known.now == known.path;
    if (isInPlace && recordsAt(known.path) == std::vector<int32_t>()) known.isRespelled = true;
  }
  return lead(folder) || isLed;
}

/// Where a renamed folder comes before the one that has got its former name, whose records may be those of files here.
bool FileMatching::leaveFormerPlaceOf(const std::string& folder, const std::optional<Known>& renamed) {
  std::string place = formerPlaceOf(folder);
  if (place.empty() && renamed) place = platform::parentPath(renamed->path);
  const std::string first = firstFileIn(place);
  if (!first.empty()) follow(fileAt(first), /*hasRecord=*/true);
  return !first.empty();
}

/// Empty if the folder has none, or has gone.
std::string FileMatching::firstFileIn(const std::string& folder) {
  for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    std::string path = platform::joinPath(folder, name);
    if (!platform::isFolder(path)) return path;
  }
  return {};
}

/// Of a folder that was renamed, or lies in such a one. Empty for others.
std::string FileMatching::formerPlaceOf(const std::string& folder) const {
  const std::string outside = platform::parentPath(folder);
  if (outside == folder) return {};
  if (const auto missing = missingFolders_.find(outside); missing != missingFolders_.end()) {
    const auto former = missing->second.find(platform::lastingIdentityOnDisk(folder));
    if (former != missing->second.end()) return former->second;
  }
  const std::string former = formerPlaceOf(outside);
  return former.empty() ? former : platform::joinPath(former, platform::fileName(folder));
}

CInterfacePtr<IAssetTag> FileMatching::describedOriginalOf(
    IAssetTag* record, const std::function<Description(IAssetTag*)>& descriptionOf) {
  const ErrorSilencer quiet;
  CAppEnv* const env = cataloger_.env_;
  const auto asset = accessOf(env, record);
  const auto own = isPlainFile(asset) ? localFilePath(asset) : std::nullopt;
  auto file = own ? marksOf(nativePath(*own)) : std::nullopt;
  if (file) {
    // The run has just met it. To read each again would take long where many have one size, as scans do.
    file->contents = cataloging::contentsOf(env, record);
    file->isMarked = !file->contents.empty();
    if (isOnlyOne(*file, idOf(record))) return nullptr;
  }
  const bool isDated = !cataloging::momentOf(env, record).empty();
  CInterfacePtr<IAssetTag> original;
  const auto recordOf = [&](const Known& known) { return cataloger_.fetchRecord(nullptr, known.records.front()); };
  const auto descriptionAt = [&](const Known& known) {
    const auto other = recordOf(known);
    return other ? descriptionOf(other) : Description::kNone;
  };
  // A photo that has got the same from the original leaves it to others, too.
  const auto saysAsMuch = [&](const Known& known) {
    const auto compared = descriptionAt(known) <=> descriptionOf(original);
    return compared > 0 || (compared == 0 && !(isDated && AssetNotes::hasInherited(recordOf(known))));
  };
  if (file) {
    file->identity.clear();  // By which this record would be found.
    std::vector<Known> readers = readersOf(*file);
    std::erase_if(readers, [&](const Known& known) {
      return (known.path == file->path && !known.isWaiting) || descriptionAt(known) == Description::kNone;
    });
    const auto isOnlyMarked = [&](const Known& known) { return descriptionAt(known) == Description::kMarks; };
    if (!std::ranges::all_of(readers, isOnlyMarked)) std::erase_if(readers, isOnlyMarked);
    Folder folder;
    addReaders(folder.lost, *file, std::move(readers));
    std::vector<Present> files{*file};
    compareContents(folder.lost, files);
    Pairs(*this, folder, files, file->path).find();
    const auto known = std::ranges::find(folder.lost, file->path, &Known::now);
    if (known != folder.lost.end()) original = cataloger_.fetchRecord(nullptr, known->records.front());
    if (original && hasBetterCopy(*known, *file, saysAsMuch)) return nullptr;
  }
  if (file && !original) {
    original = describedAs(record);
    const auto known = original ? marksOf(original) : std::nullopt;
    const bool mayBeIt = known && (isOnDiskAway(original) || isPutAside(*known, *file));
    if (!mayBeIt || hasBetterCopy(*known, *file, saysAsMuch)) original = nullptr;
  }
  if (!original && asset) original = describedBeforePacking(record, asset);
  return original && descriptionOf(original) != Description::kNone ? original : nullptr;
}

/// Adds records of other folders whose file this may be.
void FileMatching::addReaders(std::vector<Known>& lost, Present& file, std::vector<Known> readers) {
  const auto isFiled = [&](const Known& known) { return std::ranges::count(lost, known.records, &Known::records) > 0; };
  std::vector<Known> same = recordsOfSameFile(file);
  if (readers.empty()) {
    for (Known& known : same) {
      // Somebody may have copied another photo over it.
      if (!isFiled(known) && !isOtherPhoto(known, file) && hasLostFile(known, file) && mayChange(known.records)) {
        lost.push_back(std::move(known));
      }
    }
    return;
  }
  // Of many files in one state, this is the one. Other records may have read it, too.
  const auto isOther = [&](const Known& known) { return !isSameUnchanged(known, file); };
  std::erase_if(same, isOther);
  if (!same.empty()) {
    std::erase_if(readers, isOther);
    if (readers.empty()) readers = std::move(same);
  }
  for (Known& reader : readers) {
    if (isFiled(reader)) continue;
    // Somebody may have moved the file itself, and catalog only a folder with a copy of it.
    const bool mayBeOwn = reader.identity.empty() || areOneFile(reader, file);
    if (!hasLostFile(reader, file) || (!mayBeOwn && liesElsewhere(reader, file))) {
      file.copied.push_back(std::move(reader));
      continue;
    }
    // Whole seconds are those of many files, which may have the same size, but hardly the same picture too.
    const auto mayBeIt = [&] {
      const bool isCopy =
          platform::fileName(reader.path) != platform::fileName(file.path) && !isOriginal(reader, file.path);
      if (isCopy && !platform::isMissing(reader.path)) return false;
      if (file.isOfExactTime) return true;
      // The other program may have drawn it lighter, and time, size and name say enough.
      if (!isCopy && isOfOtherSystem(reader.path)) return !hasNothingOf(reader, file);
      return looksAlike(reader, file).value_or(!isCopy);
    };
    // Former versions have found no moments in some kinds of photos.
    const bool areDated = !reader.moment.empty() && !momentOf(file).empty();
    const bool isKnown = isSameUnchanged(reader, file) || holdsSame(reader, file) == true ||
                         (areDated ? areOfOneMoment(reader.moment, file.moment) : mayBeIt());
    if (!isKnown || !mayChange(reader.records)) continue;
    if (isOfCoarserTime(file, reader)) reader.state = file.state;  // Maybe with a coarser time.
    lost.push_back(std::move(reader));
  }
}

/// Whether the file may be that of a record which is compared with all files of the folder.
bool FileMatching::isFiled(const Folder& folder, Present& file) {
  return std::ranges::any_of(folder.lost, [&](const Known& known) {
    return known.path == file.path || known.state == file.state || holdsSame(known, file) == true;
  });
}

void FileMatching::give(Folder& folder, Known& known, Present& file) {
  std::erase_if(folder.lost, [&](const Known& other) { return other.records == known.records; });
  known.now = file.path;
  file.isTaken = true;
  folder.lost.push_back(std::move(known));
}

/// Somebody may have moved files, or renamed their folder, and worked on some of them since.
void FileMatching::addMovedWithOthers(Folder& folder, Present& file) {
  if (isFiled(folder, file)) return;
  for (const auto& [origin, areMostHere] : folder.origins) {
    auto found = readersIn(origin, file);
    const bool isUnchanged = !found.empty();  // And maybe numbered anew, so that its name is another one's there.
    if (!isUnchanged) found = namesakesIn(origin, file.path);
    if (found.size() != 1) continue;
    Known& known = found.front();
    if (!isUnchanged && !areOneFile(known, file) && folder.hasFileOf(known, origin)) continue;
    // Programs save by making a new file. So do people who go on with some files of a former project, and give the next
    // ones the same names as there.
    const bool hasLeft = origin == folder.former || !platform::isFolder(platform::parentPath(known.path));
    const bool isEdited = areMostHere && hasLeft && (!known.moment.empty() || !isSuccessorOfGone(known, file.path));
    if (!(isUnchanged || isEdited) || !hasLostFile(known, file) || liesElsewhere(known, file) ||
        isOtherPhoto(known, file) || (folder.isToldByNumber && mayBeNext(known, file)) || !mayChange(known.records)) {
      continue;
    }
    return give(folder, known, file);
  }
}

/// A program may have turned a photo or written texts into it before somebody has filed it, or texts or dates into all
/// photos of a renamed folder, so that none tells where they were.
void FileMatching::addWrittenInto(Folder& folder, Present& file) {
  std::vector<Known> photos = namesakesThatHaveGone(file);
  if (photos.size() != 1) return;
  Known& known = photos.front();
  const bool isOfMoment = areOfOneMoment(known.moment, file.moment);
  const auto isOfPlace = [&](const Known& other) {
    return other.path == file.path && areOfOneMoment(other.moment, file.moment);
  };
  if (isOfMoment ? std::ranges::any_of(folder.lost, isOfPlace) : isFiled(folder, file)) return;
  const auto isSamePhoto = [&] {
    if (isOfOtherSystem(known.path)) return true;
    if (isOfMoment) return hasSamePicture(known.records.front(), file.path) || hasTurnedPicture(known, file);
    return isSameRedated(known, file) && isTelling(file.picture->value().front());
  };
  if (hasLostFile(known, file) && !liesElsewhere(known, file) && isSamePhoto() && mayChange(known.records)) {
    give(folder, known, file);
  }
}

/// Nothing when the catalog gives no answer.
std::optional<std::vector<int32_t>> FileMatching::recordsAt(const std::string& path) const {
  const auto file = fileAt(path);  // Another program may have deleted it since it was found.
  return file ? CCataloger::recordsOfAsset(cataloger_.env_, cataloger_.catalog_, cataloger_.categories_, file)
              : std::nullopt;
}

bool FileMatching::mayChange(const std::vector<int32_t>& records) const {
  return std::ranges::all_of(records, [&](int32_t id) {
    const auto record = cataloger_.fetchRecord(nullptr, id);
    return !record ||
           CPermissionHelper::hasPermission(sessionOf(cataloger_.env_), record.get(), permission::kModifyRecords);
  });
}

/// Answers whether a record has another place now, or should have.
bool FileMatching::lead(const std::string& folder) {
  std::vector<Known>& lost = folders_[folder].lost;
  const auto hasMoved = [](const Known& known) {
    return !known.now.empty() && (known.isWaiting || known.isRedated || known.isRespelled || known.now != known.path);
  };
  std::vector<int32_t> concerned;
  for (const Known& known : lost) {
    if (!known.isReplaced && !hasMoved(known)) continue;
    concerned.insert(concerned.end(), known.records.begin(), known.records.end());
  }
  const bool isAllowed = mayChange(concerned);
  if (!isAllowed) leftAlone_.insert(concerned.begin(), concerned.end());
  // Those that are replaced come first, so that a run that is broken off can be repeated.
  for (const bool isReplaced : {true, false}) {
    for (const Known& known : lost) {
      if (!isAllowed || !(isReplaced ? known.isReplaced : hasMoved(known))) continue;
      for (const int32_t id : known.records) leadTo(id, known.path, known.now);
      const std::string now = platform::parentPath(known.now);
      const bool isOwn = known.identity.empty() || isOwnFile(known, known.now);
      const bool isCopy = (!isOwn || isBackup(known.now)) && !known.now.empty() && known.now != known.path;
      const std::string& identity = formerFolder(platform::parentPath(known.path)).identity;
      if (isCopy && atCopies_.try_emplace(known.records.front(), FormerPlace{known.path, identity}).second) {
        atCopiesByName_.emplace(platform::fileName(known.path), known.records.front());
      }
      if (now != platform::parentPath(known.path) && !known.identity.empty()) {
        (isOwn ? movedTo_ : copiedTo_).insert(now);
      }
      const auto former = folders_.find(platform::parentPath(known.path));
      if (former == folders_.end() || former->first == folder) continue;
      std::erase_if(former->second.lost, [&](const Known& other) { return other.records == known.records; });
    }
  }
  std::erase_if(lost,
                [&](const Known& known) { return !known.now.empty() || platform::parentPath(known.path) != folder; });
  for (Known& known : lost) known.isWaiting |= std::exchange(known.isReplaced, false);
  return !concerned.empty();
}

/// The categories of the folders around it may soon follow with its own one, so they are noted, too.
FileMatching::FormerFolder& FileMatching::formerFolder(const std::string& path) {
  const ErrorSilencer mayHaveNone;
  const auto [former, isNew] = formerFolders_.try_emplace(path);
  if (isNew && cataloger_.categories_ &&
      SUCCEEDED(cataloger_.categories_->findWindowsDirectoryCategory(path, &former->second.category))) {
    former->second.isNamedByPeople =
        !isNamedLike(cataloger_.catalog_, *cataloger_.categories_, former->second.category, path);
    former->second.identity =
        identityOfFolder({.env = cataloger_.env_, .catalog = cataloger_.catalog_, .categories = cataloger_.categories_},
                         former->second.category);
    formerFolder(platform::parentPath(path));
  }
  return former->second;
}

/// Of folders that have moved together. What was sorted into an inner one would get another category there.
void FileMatching::followInnerFolders(const SelectedRecord& record, int32_t category, const std::string& from,
                                      const std::string& to) {
  ICategories& categories = *record.categories;
  int32_t count = 0;
  categories.countKids(category, &count);
  for (int32_t index = 0, kid = 0; index < count; ++index) {
    CXString folder;
    if (FAILED(categories.getIndKid(category, index, &kid)) || FAILED(categories.getWindowsFolder(kid, &folder))) {
      continue;
    }
    const std::string inner = folder.toUtf8();
    const std::string present = platform::joinPath(to, platform::fileName(inner));
    if (platform::parentPath(inner) != from || !platform::isFolder(present)) continue;
    formerFolder(inner);
    followFolder(record, inner, present);
    followInnerFolders(record, kid, inner, present);
  }
}

/// Comes before the first of its records leaves it, whose file somebody may have sorted out of it before. If the folder
/// around it was renamed, all follow that.
void FileMatching::followRenamedFolder(const SelectedRecord& record, const std::string& folder) {
  const ErrorSilencer quiet;
  FormerFolder& former = formerFolder(folder);
  if (former.category == 0 || std::exchange(former.hasFollowed, true) || !platform::isMissing(folder)) return;
  const std::string outside = platform::parentPath(folder);
  if (platform::isMissing(outside)) return followRenamedFolder(record, outside);
  const std::string sister = sisterOf(folder, former.identity);
  if (sister.empty()) return;
  followFolder(record, folder, sister);
  followInnerFolders(record, former.category, folder, sister);
}

/// The folder beside this one that has the identity. Empty if there is none.
std::string FileMatching::sisterOf(const std::string& folder, const std::string& identity) {
  if (identity.empty()) return {};
  const uint64_t number = std::strtoull(identity.c_str(), nullptr, 10);
  for (const auto& [sister, status] : foldersIn(platform::parentPath(folder))) {
    if (status.inode == number && platform::lastingIdentityOnDisk(sister) == identity) return sister;
  }
  return {};
}

/// Where the folder lies now that another one has replaced, be it together with those around it. Empty if it can't be
/// told.
std::string FileMatching::renamedPlaceOf(const std::string& folder) {
  const std::string identity = formerFolder(folder).identity;
  if (identity.empty() || identity == platform::lastingIdentityOnDisk(folder)) return {};
  const std::string sister = sisterOf(folder, identity);
  const std::string outside = sister.empty() ? renamedPlaceOf(platform::parentPath(folder)) : std::string();
  if (outside.empty()) return sister;
  const std::string inner = platform::joinPath(outside, platform::fileName(folder));
  return platform::lastingIdentityOnDisk(inner) == identity ? inner : std::string();
}

/// The identities of those that have gone, and their paths. Others may have got these since.
const std::map<std::string, std::string>& FileMatching::missingFoldersIn(const std::string& outside) {
  const auto [entry, isNew] = missingFolders_.try_emplace(outside);
  std::map<std::string, std::string>& missing = entry->second;
  const SelectedRecord run{
      .env = cataloger_.env_, .catalog = cataloger_.catalog_, .categories = cataloger_.categories_};
  int32_t category = 0;
  int32_t count = 0;
  if (!isNew || !run.categories || FAILED(run.categories->findWindowsDirectoryCategory(outside, &category))) {
    return missing;
  }
  run.categories->countKids(category, &count);
  for (int32_t index = 0, kid = 0; index < count; ++index) {
    CXString path;
    const bool isFolder = SUCCEEDED(run.categories->getIndKid(category, index, &kid)) &&
                          SUCCEEDED(run.categories->getWindowsFolder(kid, &path)) && !path.isEmpty();
    if (!isFolder) continue;
    const std::string identity = identityOfFolder(run, kid);
    if (platform::lastingIdentityOnDisk(path.toUtf8()) != identity) missing.emplace(identity, path.toUtf8());
  }
  missing.erase(std::string());
  return missing;
}

/// Before a file gets it a new category: the first one there may be new, or come from elsewhere.
void FileMatching::followFolderTo(const std::string& folder) {
  const SelectedRecord run{.session = sessionOf(cataloger_.env_),
                           .env = cataloger_.env_,
                           .catalog = cataloger_.catalog_,
                           .categories = cataloger_.categories_};
  int32_t category = 0;
  const auto isKnown = [&](const std::string& path) {
    return SUCCEEDED(run.categories->findWindowsDirectoryCategory(path, &category));
  };
  const std::string outside = platform::parentPath(folder);
  if (!run.categories || folder == outside || isKnown(folder)) return;
  followFolderTo(outside);
  if (isKnown(folder) || !isKnown(outside)) return;
  const auto& missing = missingFoldersIn(outside);
  const auto former = missing.find(platform::lastingIdentityOnDisk(folder));
  if (former != missing.end()) followRenamedFolder(run, former->second);
}

/// Whether the folder of that place is the one where the file of its name lies now. Photos that are filed leave theirs
/// alone, into which somebody may copy all of the camera's again.
bool FileMatching::hasLeftWithFolder(const std::string& from, const std::string& to) {
  if (from == to || platform::fileName(from) != platform::fileName(to)) return false;
  const std::string& identity = formerFolder(platform::parentPath(from)).identity;
  return !identity.empty() && identity == platform::lastingIdentityOnDisk(platform::parentPath(to));
}

/// Without a file, the record waits at its former place.
void FileMatching::leadTo(int32_t id, const std::string& from, const std::string& to) {
  const auto record = cataloger_.fetchRecord(nullptr, id);
  const auto file = to.empty() ? nullptr : fileAt(to);
  if (!record || (!file && !to.empty())) return;
  if (!file) displaced_.insert(id);
  if (file) noteFormerContents(record, to);
  if (file && hasLeftWithFolder(from, to)) left_.try_emplace(from, id);
  if (file && platform::parentPath(from) != platform::parentPath(to)) {
    const SelectedRecord moved{.session = sessionOf(cataloger_.env_),
                               .env = cataloger_.env_,
                               .catalog = cataloger_.catalog_,
                               .categories = cataloger_.categories_,
                               .tag = record};
    const std::string folder = platform::parentPath(from);
    followRenamedFolder(moved, folder);
    formerFolder(folder).records[platform::parentPath(to)].push_back(id);
    RelocatedFiles().add(moved, file);  // For the categories of the folders.
  }
  // One of an older catalog, whose program read less, has yet to read the file.
  const bool isUnread =
      isOfOtherSystem(from) && !hasValue(record.as<IAssetInformation>(), record_field_uid::kAssetModificationID);
  cataloger_.keepingOthersEntries(record, [&] {
    return file ? cataloger_.refreshReference(record, file, {.contentsChanged = isUnread}) : leaveToOther(record, from);
  });
}

bool FileMatching::leaveToOther(IAssetTag* record, const std::string& place) const {
  CAppEnv* const env = cataloger_.env_;
  CInterfacePtr<IAsset> asset;
  int32_t count = 0;
  if (FAILED(record->createAsset(env->assetStoreMgr, asset.out())) || FAILED(asset->GetRefCount(0, &count))) {
    return false;
  }
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetRef> reference;
    const auto file = SUCCEEDED(asset->GetRef(0, index, reference.out())) ? reference.as<IWinFileAssetRef>() : nullptr;
    if (!file || FAILED(file->SetPath(waitingPlace(place)))) return false;
  }
  if (!setReference(record, asset, nullptr)) return false;
  refreshAssetIdentifier(record, asset);
  const SubAssetLinks links(env, [this](int32_t id) { return cataloger_.fetchRecord(nullptr, id); });
  return duSaveAssetTag(env, record, tWriteMetaMode::kStoreOnly, false) && links.updateXRefFields(record, 0);
}

bool FileMatching::isOfOther(IAssetTag* record, IAssetAccess* file, const CXString& state) {
  const auto values = queryInterface<IAssetInformation>(record);
  const auto path = isPlainFile(file) ? localFilePath(file) : std::nullopt;
  const bool isCurrent = KnownState(cataloger_.env_, cataloger_.catalog_, values).isCurrent(file, state);
  if (!path) return !isCurrent && isOtherMember(record, file) && cataloger_.noteGone(record);
  if (isCurrent && !hasOtherNumber(cataloger_.env_, record, nativePath(*path))) return false;
  const ErrorSilencer quiet;
  // The record may have read it through a link or another mount, and so may those of its neighbours.
  const auto known = marksOf(record);
  const auto own = known ? fileAt(known->path) : nullptr;
  follow(isSameAsset(own, file) ? own.get() : file, /*hasRecord=*/true);
  const auto present = cataloger_.fetchRecord(nullptr, idOf(record));
  return leftAlone_.contains(idOf(record)) ||
         (present && referencedFile(cataloger_.env_, present) != referencedFile(cataloger_.env_, record));
}

}  // namespace cataloging
