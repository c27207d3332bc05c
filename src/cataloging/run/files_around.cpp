#include "cataloging/run/files_around.h"

#include <algorithm>
#include <utility>

#include "platform/system/file_system.h"

namespace cataloging {
namespace {

std::optional<uint64_t> diskOf(std::string folder) {
  auto status = platform::fileStatus(folder);
  while (!status && folder != "/") status = platform::fileStatus(folder = platform::parentPath(folder));
  return status ? std::optional<uint64_t>(status->device) : std::nullopt;
}

}  // namespace

FilesAround::FilesAround(const std::string& folder, bool byName, size_t mostFolders)
    : folder_(folder),
      byName_(byName),
      mostFolders_(mostFolders),
      disk_(diskOf(folder)),
      inner_(folder),
      outer_(platform::parentPath(folder)),
      folders_{inner_, outer_},
      near_(kMostFolders) {}

std::string FilesAround::find(const std::string& mark, int32_t* further,
                              const std::function<bool(const std::string&)>& isIt) {
  std::optional<std::vector<std::string>> paths(std::in_place);
  const auto [first, last] = files_.equal_range(mark);
  for (auto each = first; each != last; ++each) paths->push_back(pathOf(each->second));
  for (; paths; paths = readNext(mark, further)) {
    const auto found = std::ranges::find_if(*paths, isIt);
    if (found != paths->end()) return *found;
  }
  return {};
}

std::string FilesAround::pathOf(const File& file) const { return platform::joinPath(folders_[file.folder], file.name); }

/// Answers the files with the mark in the next folder, or nothing once all have been read.
std::optional<std::vector<std::string>> FilesAround::readNext(const std::string& mark, int32_t* further) {
  if (next_ == 2) near_ = folders_.size();
  if (next_ == folders_.size() && outer_ != "/") {
    inner_ = std::exchange(outer_, platform::parentPath(outer_));
    if (outer_ != "/") folders_.push_back(outer_);
  }
  if (next_ >= std::min(folders_.size(), mostFolders_) || (next_ >= near_ && --*further < 0)) return std::nullopt;
  const size_t index = next_++;
  std::vector<std::string> found;
  const auto status = platform::fileStatus(folders_[index]);
  if (!disk_ || !status || status->device != *disk_) return found;
  const std::string folder = folders_[index];
  for (platform::FolderEntry& entry : platform::listEntries(folder).value_or(std::vector<platform::FolderEntry>())) {
    std::string path = platform::joinPath(folder, entry.name);
    if (entry.isFolder) {
      // What programs keep for themselves, and the waste basket, are hidden.
      if (path != inner_ && !entry.name.starts_with('.')) folders_.push_back(std::move(path));
    } else if (index > 0) {
      std::string own = byName_ ? entry.name : std::to_string(entry.inode);
      if (own == mark) found.push_back(std::move(path));
      files_.emplace(std::move(own), File{index, std::move(entry.name)});
    }
  }
  return found;
}

}  // namespace cataloging
