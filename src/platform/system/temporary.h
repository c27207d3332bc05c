// Temporary files and folders: made exclusively, readable by their owner only, and removed with
// the object unless it is told to keep them. Failures leave their reason in `errno`.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "platform/system/file.h"
#include "platform/system/folders.h"

namespace platform {

/// A lasting folder below the temporary one that only this user can enter, so that a name chosen in
/// it cannot be taken by anybody else. Empty on failure.
std::string privateTemporaryFolder();

/// Owns whatever lies at a path.
class TemporaryPath {
 public:
  TemporaryPath(TemporaryPath&& other) noexcept : path_(other.keep()) {}
  TemporaryPath& operator=(TemporaryPath&& other) noexcept;
  ~TemporaryPath();

  explicit operator bool() const { return !path_.empty(); }
  const std::string& path() const { return path_; }
  /// Gives up ownership and answers the path.
  std::string keep() { return std::exchange(path_, {}); }

 protected:
  TemporaryPath() = default;

  std::string path_;
};

class TemporaryFile : public TemporaryPath {
 public:
  explicit TemporaryFile(std::string_view prefix = "folionix", std::string_view suffix = "",
                         const std::string& folder = temporaryFolder());

  /// Open for reading and writing.
  File& file() { return file_; }

 private:
  File file_;
};

class TemporaryFolder : public TemporaryPath {
 public:
  explicit TemporaryFolder(std::string_view prefix = "folionix", const std::string& folder = temporaryFolder());
};

}  // namespace platform
