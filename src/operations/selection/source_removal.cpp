#include "operations/selection/source_removal.h"

#include <algorithm>
#include <ctime>
#include <set>
#include <thread>

#include "base/error/error_state.h"
#include "base/file/volumes.h"
#include "operations/catalogs/catalog_helpers.h"

namespace {

/// The mark stays as long as the source does, even for ever on a write-protected card. The next run then finds the
/// copy.
void unmarkIfGone(const CopiedFile& file) {
  if (file.hasGone()) unmarkAsMoving(file);
}

void discardSource(const CopiedFile& file) {
  discardAsset(file.source);
  unmarkIfGone(file);
}

/// Nothing tells that another machine has a file open on a network disk, so one that has just been written may go on
/// growing after a pause.
void outwaitPauses(std::span<const CopiedFile> files) {
  constexpr int64_t kLongestPause = 10;  // Seconds.
  for (const CopiedFile& file : files) {
    // The clock of the disk may go ahead.
    const int64_t age = file.state ? std::time(nullptr) - file.state->modified.seconds : kLongestPause;
    if (std::abs(age) >= kLongestPause) continue;
    const auto path = localFilePath(file.source);
    if (!path || GetDriveType_Unicode(*path) != DriveType::kRemote) continue;
    std::this_thread::sleep_for(std::chrono::seconds(kLongestPause - std::max<int64_t>(age, 0)));
  }
}

}  // namespace

/// The first file is the asset itself, without which the others mean nothing. Some stores cannot take an asset out of
/// the file that holds it, which then keeps it as well.
bool SourceRemoval::remove(const Entry& entry) {
  const auto& files = entry.files;
  outwaitPauses(files);
  if (!areSettled(files)) return false;
  for (const CopiedFile& file : files) {
    if (isXmpFile(file.source)) {
      removeLater(file, &file == &files.front());
      continue;
    }
    if (&file != &files.front()) {
      if (!plates_.isNeeded(places_.at(entry.catalog), file.source)) discardSource(file);
      continue;
    }
    const HRESULT result = file.hasGone() ? S_OK : places_.at(entry.catalog).deleteAsset(file.source);
    if (FAILED(result) && result != E_NOTIMPL) {
      if (!file.hasGone()) return false;
      uerIgnoreError();  // Only the disk's answer has got lost.
    }
    unmarkIfGone(file);
  }
  return true;
}

void SourceRemoval::removeLater(const CopiedFile& xmpFile, bool hasItsTurn) {
  const bool isReady =
      xmpFilesGo_ == XmpFilesGo::kWithTheirAssets || (xmpFilesGo_ == XmpFilesGo::kAfterTheirOwnTurn && hasItsTurn);
  if (const auto path = localFilePath(xmpFile.source)) {
    (isReady ? readyXmpFiles_ : xmpFiles_).emplace(*path, xmpFile);
  }
}

void SourceRemoval::removeReadyXmpFiles(XmpFileUse& use) {
  for (const auto& [path, file] : readyXmpFiles_) {
    const auto isRecorded = [&](const auto& entry) { return !entry.second.recordsOf(file.source).areNone(); };
    if (file.hasGone() || use.describesAny(file.source) || std::ranges::any_of(places_, isRecorded)) continue;
    const ErrorSilencer quiet;
    if (areSettled({&file, 1})) discardSource(file);
  }
  xmpFiles_.merge(std::exchange(readyXmpFiles_, {}));
}

void SourceRemoval::add(const CatalogPlace& place, std::vector<CopiedFile> files, std::function<void()> stays) {
  if (waiting_.empty()) since_ = std::chrono::steady_clock::now();
  places_.insert_or_assign(place.catalog, place);
  for (const CatalogPlace& each : place.withThoseBeside()) places_.emplace(each.catalog, each);
  std::ranges::for_each(files, markAsMoving);
  waiting_.push_back({place.catalog, std::move(files), std::move(stays)});
}

bool SourceRemoval::deleteDue() {
  constexpr std::chrono::seconds kInterval{1};
  return !isWaiting() || std::chrono::steady_clock::now() - since_ < kInterval || deleteAll();
}

bool SourceRemoval::deleteAll() {
  // What a source leaves behind when it stays may have to be deleted too, after one more commit.
  while (isWaiting()) {
    std::set<ICatalog*> saved;
    for (const Entry& entry : waiting_) {
      if (!saved.insert(entry.catalog).second || duSaveToDisk(entry.catalog)) continue;
      since_ = std::chrono::steady_clock::now();
      return false;
    }
    XmpFileUse use;
    for (const Entry& entry : std::exchange(waiting_, {})) {
      if (!remove(entry) && entry.stays) entry.stays();
      removeReadyXmpFiles(use);
    }
  }
  return true;
}

bool SourceRemoval::finish() {
  if (!deleteAll()) return false;
  XmpFileUse use;
  std::vector<CopiedFile> unused;
  for (const auto& [path, file] : std::exchange(xmpFiles_, {})) {
    if (file.hasGone() || use.describesAny(file.source)) continue;
    if (!areSettled({&file, 1})) {
      uerCollectLastError(path);
    } else if (letRecordsFollow(file)) {
      unused.push_back(file);
    }
  }
  const bool saved = unused.empty() ||
                     std::ranges::all_of(places_, [](const auto& place) { return duSaveToDisk(place.second.catalog); });
  if (saved) {
    std::ranges::for_each(unused, discardSource);
  }
  return saved;
}

/// A file without a copy stays if a record names it.
bool SourceRemoval::letRecordsFollow(const CopiedFile& xmpFile) const {
  return std::ranges::all_of(places_, [&](const auto& entry) {
    const CatalogPlace& place = entry.second;
    const FileRecords records = place.recordsOf(xmpFile.source);
    return records.areNone() || (xmpFile.copy && place.pointAt(records, xmpFile.copy));
  });
}
