#include "platform/system/file_attributes.h"

#include <endian.h>
#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <cstring>
#include <vector>

namespace platform {
namespace {

constexpr const char* kAccessList = "system.posix_acl_access";
/// What new entries of a folder inherit.
constexpr const char* kDefaultList = "system.posix_acl_default";

std::string attributeOf(const File& file, const char* name) {
  std::string value(XATTR_SIZE_MAX, '\0');
  value.resize(std::max<ssize_t>(::fgetxattr(file.descriptor(), name, value.data(), value.size()), 0));
  return value;
}

bool setAttribute(File& file, const char* name, const std::string& value) {
  return ::fsetxattr(file.descriptor(), name, value.data(), value.size(), 0) == 0;
}

/// What the list gives the owning group itself, as permission bits.
mode_t groupRightsOf(const std::string& list) {
  for (size_t at = sizeof(posix_acl_xattr_header); at + sizeof(posix_acl_xattr_entry) <= list.size();
       at += sizeof(posix_acl_xattr_entry)) {
    posix_acl_xattr_entry entry;
    std::memcpy(&entry, &list[at], sizeof entry);
    if (le16toh(entry.e_tag) == ACL_GROUP_OBJ) return mode_t{le16toh(entry.e_perm)} << 3 & S_IRWXG;
  }
  return 0;
}

}  // namespace

void copyAccessRights(const File& source, File& target) {
  struct stat status {};
  if (::fstat(source.descriptor(), &status) != 0) return;
  mode_t rights = status.st_mode & ACCESSPERMS;
  const std::string list = attributeOf(source, kAccessList);
  if (list.empty() || !setAttribute(target, kAccessList, list)) {
    removeAccessList(target);
    if (!list.empty()) rights &= ~mode_t{S_IRWXG} | groupRightsOf(list);
  }
  ::fchmod(target.descriptor(), rights);
  if (!S_ISDIR(status.st_mode)) return;
  const std::string inherited = attributeOf(source, kDefaultList);
  if (inherited.empty() || !setAttribute(target, kDefaultList, inherited)) {
    ::fremovexattr(target.descriptor(), kDefaultList);
  }
}

void removeAccessList(File& file) { ::fremovexattr(file.descriptor(), kAccessList); }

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
