#include "platform/system/temporary.h"

#include <sys/stat.h>

#include "platform/system/errno_keeper.h"
#include "platform/system/file_system.h"
#include "platform/system/unique_name.h"

namespace platform {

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
