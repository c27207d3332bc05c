// The functions of file_system.h that work on paths as text.
#include <unistd.h>

#include <cstdlib>
#include <memory>

#include "platform/system/file_system.h"

namespace platform {
namespace {

// Takes over a text allocated with malloc, copies it and frees it. A null pointer, the C library's
// sign of failure, gives nothing and leaves `errno` to tell why.
std::optional<std::string> adopt(char* text) {
  const std::unique_ptr<char, decltype(&std::free)> owner(text, std::free);
  if (!text) return std::nullopt;
  return text;
}

// Leaves the last slash of "/" or "//", so the root remains the root.
std::string_view withoutTrailingSlashes(std::string_view path) {
  while (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
  return path;
}

}  // namespace

std::string joinPath(std::string_view folder, std::string_view name) {
  std::string path(folder);
  if (!name.empty() && !path.empty() && !path.ends_with('/')) path += '/';
  return path.append(name);
}

// "/a/b/" gives "/a", "/a" gives "/", and "a" gives ".". The root is its own parent, so loops that
// climb must stop there themselves.
std::string parentPath(std::string_view path) {
  path = withoutTrailingSlashes(path);
  const size_t slash = path.rfind('/');
  if (slash == std::string_view::npos) return ".";
  return std::string(withoutTrailingSlashes(path.substr(0, slash + 1)));
}

std::string_view fileName(std::string_view path) {
  path = withoutTrailingSlashes(path);
  // Without a slash, npos + 1 wraps to 0 and the whole path is the name. For the root nothing is
  // left.
  return path.substr(path.rfind('/') + 1);
}

// Works without looking at the disk: ".." drops the name before it even if that is a link, unlike
// in realPath(). "/a/./b//../c" gives "/a/c".
std::string absolutePath(std::string_view path) {
  const std::string whole = path.starts_with('/') ? std::string(path) : joinPath(currentFolder().value_or("/"), path);
  std::string result;
  for (size_t start = 0; start < whole.size();) {
    const size_t end = std::min(whole.find('/', start), whole.size());
    const std::string_view name(whole.data() + start, end - start);
    if (name == "..") {
      // Above the root there is nothing to drop, so "/.." stays "/".
      if (!result.empty()) result.erase(result.rfind('/'));
    } else if (!name.empty() && name != ".") {
      result.append("/").append(name);
    }
    start = end + 1;
  }
  return result.empty() ? "/" : result;
}

std::optional<std::string> realPath(const std::string& path) {
  // A path with a zero inside must not be cut there and resolved as some other file.
  return adopt(::realpath(path.find('\0') == std::string::npos ? path.c_str() : "", nullptr));
}

std::optional<std::string> currentFolder() { return adopt(::getcwd(nullptr, 0)); }

}  // namespace platform
