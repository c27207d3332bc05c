#include "access/manager/waiting_catalog.h"

#include <algorithm>

#include "base/file/path.h"

namespace {

/// Of the file, or of the nearest folder above it that is there.
std::optional<uint64_t> diskOf(std::string path) {
  while (platform::isMissing(path) && path != platform::parentPath(path)) path = platform::parentPath(path);
  const auto status = platform::fileStatus(path);
  return status ? std::optional(status->device) : std::nullopt;
}

}  // namespace

WaitingCatalog::WaitingCatalog(const ListedCatalog& entry, Was was)
    : entry_(entry), path_(nativePath(catalogPath(entry.location))), seen_(platform::fileStatus(path_)) {
  if (was == Was::kNotYetOpen && platform::isMissing(path_)) emptyDisk_ = diskOf(path_);
  if (was == Was::kOverwritten) next_ = Clock::now() + pause_;
}

bool WaitingCatalog::isReady() {
  const auto now = Clock::now();
  if (now < next_) return false;
  const auto file = platform::fileStatus(path_);
  const bool hasBeenPut = file && file->device == emptyDisk_;
  const bool isStill = file && seen_ && file->isSameState(*seen_);
  seen_ = file;
  next_ = now + pause_;
  if (!isStill || hasBeenPut) return false;
  pause_ = std::min(2 * pause_, kLongestPause);
  return true;
}
