#include "platform/system/temporary.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/system/errno_keeper.h"
#include "platform/system/file_system.h"
#include "platform/system/unique_name.h"

namespace platform {

std::string privateTemporaryFolder() {
  const std::string path = joinPath(temporaryFolder(), "folionix-" + std::to_string(::geteuid()));
  ::mkdir(path.c_str(), S_IRWXU);
  struct stat status {};
  const bool isOurs = ::lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == ::geteuid() &&
                      (status.st_mode & ACCESSPERMS) == S_IRWXU;
  return isOurs ? path : TemporaryFolder().keep();
}

TemporaryPath& TemporaryPath::operator=(TemporaryPath&& other) noexcept {
  TemporaryPath previous;
  previous.path_ = std::exchange(path_, other.keep());
  return *this;
}

TemporaryPath::~TemporaryPath() {
  const ErrnoKeeper keeper;
  if (*this) removeTree(path_);
}

TemporaryFile::TemporaryFile(std::string_view prefix, std::string_view suffix, const std::string& folder)
    : file_(createUniqueFile(folder, prefix, suffix, S_IRUSR | S_IWUSR, &path_)) {}

TemporaryFolder::TemporaryFolder(std::string_view prefix, const std::string& folder) {
  createUniqueFolder(folder, prefix, &path_);
}

}  // namespace platform
