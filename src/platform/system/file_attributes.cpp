#include "platform/system/file_attributes.h"

#include <linux/limits.h>
#include <sys/xattr.h>

#include <cstring>
#include <vector>

namespace platform {

void copyUserAttributes(const File& source, File& target) {
  const ssize_t listSize = ::flistxattr(source.descriptor(), nullptr, 0);
  if (listSize <= 0) return;
  std::vector<char> names(static_cast<size_t>(listSize));
  const ssize_t used = ::flistxattr(source.descriptor(), names.data(), names.size());
  std::vector<char> value(XATTR_SIZE_MAX);
  for (ssize_t at = 0; at < used; at += static_cast<ssize_t>(std::strlen(&names[at])) + 1) {
    const char* name = &names[at];
    if (!std::string_view(name).starts_with("user.")) continue;
    const ssize_t size = ::fgetxattr(source.descriptor(), name, value.data(), value.size());
    if (size >= 0) ::fsetxattr(target.descriptor(), name, value.data(), static_cast<size_t>(size), 0);
  }
}

}  // namespace platform

std::optional<std::string> platform::readAttribute(const std::string& path, const char* name) {
  const ssize_t size = ::getxattr(path.c_str(), name, nullptr, 0);
  std::string value(std::max<ssize_t>(size, 0), '\0');
  if (size < 0 || ::getxattr(path.c_str(), name, value.data(), value.size()) != size) return std::nullopt;
  return value;
}

bool platform::writeAttribute(const std::string& path, const char* name, std::string_view value) {
  return ::setxattr(path.c_str(), name, value.data(), value.size(), 0) == 0;
}
