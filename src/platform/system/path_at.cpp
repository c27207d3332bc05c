/*
 * Shortens a long path by opening its leading folders piece by piece, each relative to the one
 * before, until the remaining name fits.
 */
#include "platform/system/path_at.h"

#include <fcntl.h>

#include <climits>
#include <string_view>

namespace platform {

PathAt::PathAt(const std::string& path) : name_(path.c_str()) {
  if (path.find('\0') != std::string::npos) {
    name_ = "";  // Cut at the zero, it would name another file.
    return;
  }
  for (std::string_view rest = path; rest.size() >= PATH_MAX; rest = name_) {
    // With the slash at PATH_MAX - 2 at the latest, the piece and its closing zero fill PATH_MAX
    // exactly.
    const size_t slash = rest.rfind('/', PATH_MAX - 2);
    if (slash == std::string_view::npos) return;
    const std::string head(rest.substr(0, slash + 1));
    File next(::openat(folder(), head.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    if (!next) return;
    folder_ = std::move(next);
    name_ += slash;
    while (*name_ == '/') ++name_;
    // The path ended in slashes, so the folder itself is meant.
    if (*name_ == '\0') name_ = ".";
  }
}

int PathAt::folder() const { return folder_ ? folder_.descriptor() : AT_FDCWD; }

}  // namespace platform
