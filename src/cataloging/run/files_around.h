// The files in the folders around one, which are read while what somebody seeks has not been found.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace cataloging {

class FilesAround {
 public:
  static constexpr size_t kMostFolders = 1000;

  /// The folder may have gone, or got another name. Files are known by their numbers on the disk, or `byName`.
  FilesAround(const std::string& folder, bool byName, size_t mostFolders = kMostFolders);

  bool isOf(const std::string& folder, bool byName) const { return folder == folder_ && byName == byName_; }
  /// The first file with the number or name for which `isIt` answers true, or an empty path. Searched are the folders
  /// inside this one, then those beside it, then further ones down, as in "Archive/2026/March", and last those around
  /// these, as in "Pictures/Slides" for "Scans/New", while `further` folders are left.
  std::string find(const std::string& mark, int32_t* further, const std::function<bool(const std::string&)>& isIt);

 private:
  struct File {
    size_t folder;
    std::string name;
  };

  std::string pathOf(const File& file) const;
  std::optional<std::vector<std::string>> readNext(const std::string& mark, int32_t* further);

  std::string folder_;
  bool byName_;
  size_t mostFolders_;
  std::optional<uint64_t> disk_;
  std::string inner_;
  std::string outer_;
  std::vector<std::string> folders_;
  size_t next_ = 0;
  size_t near_;
  std::unordered_multimap<std::string, File> files_;
};

}  // namespace cataloging
