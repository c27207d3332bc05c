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

FilesAround::FilesAround(const std::string& folder, size_t mostFolders)
    : folder_(folder),
      mostFolders_(mostFolders),
      disk_(diskOf(folder)),
      inner_(folder),
      outer_(platform::parentPath(folder)),
      folders_{inner_, outer_},
      near_(kMostFolders) {}

std::string FilesAround::findName(std::string_view name, int32_t* further, const IsIt& isIt) {
  return find(name, &File::name, &byName_, /*first=*/1, further, isIt);
}

std::string FilesAround::findNumber(uint64_t number, int32_t* further, const IsIt& isIt) {
  return find(number, &File::number, &byNumber_, /*first=*/0, further, isIt);
}

template <typename Mark, typename Field>
std::string FilesAround::find(Mark sought, Field File::*mark, Index<Mark>* index, size_t first, int32_t* further,
                              const IsIt& isIt) {
  for (; index->count < files_.size(); ++index->count) index->files.emplace(files_[index->count].*mark, index->count);
  std::vector<std::string> paths;
  const auto add = [&](const File& file) {
    if (file.folder >= first) paths.push_back(platform::joinPath(folders_[file.folder], file.name));
  };
  const auto [begin, end] = index->files.equal_range(sought);
  for (auto each = begin; each != end; ++each) add(files_[each->second]);
  size_t count = files_.size();
  while (true) {
    const auto found = std::ranges::find_if(paths, isIt);
    if (found != paths.end()) return *found;
    if (!readNext(further)) return {};
    paths.clear();
    for (; count < files_.size(); ++count) {
      if (files_[count].*mark == sought) add(files_[count]);
    }
  }
}

/// Answers false once all folders have been read.
bool FilesAround::readNext(int32_t* further) {
  if (next_ == 2) near_ = folders_.size();
  if (next_ == folders_.size() && outer_ != "/") {
    inner_ = std::exchange(outer_, platform::parentPath(outer_));
    if (outer_ != "/") folders_.push_back(outer_);
  }
  if (next_ >= std::min(folders_.size(), mostFolders_) || (next_ >= near_ && --*further < 0)) return false;
  const size_t index = next_++;
  const auto status = platform::fileStatus(folders_[index]);
  if (!disk_ || !status || status->device != *disk_) return true;
  const std::string folder = folders_[index];
  for (platform::FolderEntry& entry : platform::listEntries(folder).value_or(std::vector<platform::FolderEntry>())) {
    if (entry.isFolder) {
      // What programs keep for themselves, and the waste basket, are hidden.
      std::string path = platform::joinPath(folder, entry.name);
      if (path != inner_ && !entry.name.starts_with('.')) folders_.push_back(std::move(path));
    } else {
      files_.push_back({index, entry.inode, std::move(entry.name)});
    }
  }
  return true;
}

}  // namespace cataloging
