// The files in the folders around one, which are read while what somebody seeks has not been found.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace cataloging {

class FilesAround {
 public:
  static constexpr size_t kMostFolders = 1000;
  using IsIt = std::function<bool(const std::string& path)>;

  /// The folder may have gone, or got another name.
  explicit FilesAround(const std::string& folder, size_t mostFolders = kMostFolders);

  bool isOf(const std::string& folder) const { return folder == folder_; }
  /// The first file with the name for which `isIt` answers true, or an empty path. Searched are the folders inside this
  /// one, then those beside it, then further ones down, as in "Archive/2026/March", and last those around these, as in
  /// "Pictures/Slides" for "Scans/New", while `further` folders are left.
  std::string findName(std::string_view name, int32_t* further, const IsIt& isIt);
  /// The same for its number on the disk, which may also be in the folder itself, under another name.
  std::string findNumber(uint64_t number, int32_t* further, const IsIt& isIt);

 private:
  struct File {
    size_t folder;
    uint64_t number;
    std::string name;
  };
  /// Made when it is first asked, and then completed.
  template <typename Mark>
  struct Index {
    std::unordered_multimap<Mark, size_t> files{};
    size_t count = 0;
  };

  template <typename Mark, typename Field>
  std::string find(Mark sought, Field File::*mark, Index<Mark>* index, size_t first, int32_t* further,
                   const IsIt& isIt);
  bool readNext(int32_t* further);

  std::string folder_;
  size_t mostFolders_;
  std::optional<uint64_t> disk_;
  std::string inner_;
  std::string outer_;
  std::vector<std::string> folders_;
  size_t next_ = 0;
  size_t near_;
  std::deque<File> files_;
  Index<std::string_view> byName_;
  Index<uint64_t> byNumber_;
};

}  // namespace cataloging
