/*
 * Carries "user." attributes and access rights from one open file to another, and reads and writes
 * single attributes by path. A plain copy passes an access list on as raw bytes. Where owner or
 * group differ, the list is decoded into entries, freed of its mask, changed, and encoded again
 * with a new mask. The functions that carry rights over report no failure and fall back to
 * permission bits where they can, while those that read or write by path tell the caller.
 */
#include "platform/system/file_attributes.h"

#include <endian.h>
#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/system/file_system.h"

namespace platform {
namespace {

constexpr const char* kAccessList = "system.posix_acl_access";
/// What new entries of a folder inherit.
constexpr const char* kDefaultList = "system.posix_acl_default";

// A buffer of the largest possible size makes one call enough. A missing attribute, an empty one
// and an error all give an empty string.
std::string attributeOf(const File& file, const char* name) {
  std::string value(XATTR_SIZE_MAX, '\0');
  value.resize(std::max<ssize_t>(::fgetxattr(file.descriptor(), name, value.data(), value.size()), 0));
  return value;
}

bool setAttribute(File& file, const char* name, const std::string& value) {
  return ::fsetxattr(file.descriptor(), name, value.data(), value.size(), 0) == 0;
}

// Marks entries that name no user or group, such as those of the owner and the mask.
constexpr auto kNoId = static_cast<uint32_t>(ACL_UNDEFINED_ID);

// Held in the byte order of the machine; the stored form is little-endian.
struct AccessEntry {
  uint16_t tag;
  uint16_t rights;
  uint32_t id = kNoId;
};
using AccessEntries = std::vector<AccessEntry>;

AccessEntries entriesOf(const std::string& list) {
  AccessEntries entries;
  // After a header of 4 bytes come entries of 8, so 28 bytes hold three. An empty list gives no
  // entries, and an incomplete one at the end is left out.
  for (size_t at = sizeof(posix_acl_xattr_header); at + sizeof(posix_acl_xattr_entry) <= list.size();
       at += sizeof(posix_acl_xattr_entry)) {
    posix_acl_xattr_entry entry;
    std::memcpy(&entry, &list[at], sizeof entry);
    entries.push_back({le16toh(entry.e_tag), le16toh(entry.e_perm), le32toh(entry.e_id)});
  }
  return entries;
}

std::string listOf(AccessEntries entries) {
  // The kernel refuses a list whose tags are out of order. Their numbers rise in the order it
  // wants: owner, named users, group, named groups, mask, others.
  std::ranges::stable_sort(entries, {}, &AccessEntry::tag);
  const posix_acl_xattr_header header{htole32(POSIX_ACL_XATTR_VERSION)};
  std::string list(reinterpret_cast<const char*>(&header), sizeof header);
  for (const AccessEntry& entry : entries) {
    const posix_acl_xattr_entry stored{htole16(entry.tag), htole16(entry.rights), htole32(entry.id)};
    list.append(reinterpret_cast<const char*>(&stored), sizeof stored);
  }
  return list;
}

std::optional<uint16_t> rightsOf(const AccessEntries& entries, uint16_t tag, uint32_t id = kNoId) {
  const auto found =
      std::ranges::find_if(entries, [&](const AccessEntry& entry) { return entry.tag == tag && entry.id == id; });
  return found == entries.end() ? std::nullopt : std::optional(found->rights);
}

/// What the list gives the owning group itself, as permission bits.
mode_t groupRightsOf(const std::string& list) {
  // Rights of 5 become 050. A list without an entry for the group gives nothing.
  return mode_t{rightsOf(entriesOf(list), ACL_GROUP_OBJ).value_or(0)} << 3 & S_IRWXG;
}

/// Anybody but the owner and the others, whom the mask does not concern.
bool isMasked(const AccessEntry& entry) { return entry.tag != ACL_USER_OBJ && entry.tag != ACL_OTHER; }

/// What a file gives to whom, with no mask that would take some of it back.
AccessEntries effectiveEntries(const File& file, mode_t mode) {
  AccessEntries entries = entriesOf(attributeOf(file, kAccessList));
  // Without a list the mode says it all: 0640 becomes 6 for the owner, 4 for the group and 0 for
  // the others.
  if (entries.empty()) {
    const auto bits = [mode](int shift) { return static_cast<uint16_t>(mode >> shift & S_IRWXO); };
    return {{ACL_USER_OBJ, bits(6)}, {ACL_GROUP_OBJ, bits(3)}, {ACL_OTHER, bits(0)}};
  }
  const uint16_t mask = rightsOf(entries, ACL_MASK).value_or(S_IRWXO);
  std::erase_if(entries, [](const AccessEntry& entry) { return entry.tag == ACL_MASK; });
  for (AccessEntry& entry : entries) {
    // An entry with 6 under a mask of 4 really gives 4. With that worked in, the mask can go, and
    // `setEntries` can make a new one without widening anybody's rights.
    if (isMasked(entry)) entry.rights &= mask;
  }
  return entries;
}

// Replaces any entry with the same tag and id, so that none occurs twice.
void setRights(AccessEntries& entries, uint16_t tag, uint32_t id, uint16_t rights) {
  std::erase_if(entries, [&](const AccessEntry& entry) { return entry.tag == tag && entry.id == id; });
  entries.push_back({tag, rights, id});
}

bool setEntries(File& file, AccessEntries entries) {
  // The union of all rights it concerns, so that it takes nothing away: entries of 4 and 2 give a
  // mask of 6. A list that names a user or group is invalid without a mask.
  uint16_t mask = 0;
  for (const AccessEntry& entry : entries) mask |= isMasked(entry) ? entry.rights : 0;
  setRights(entries, ACL_MASK, kNoId, mask);
  return setAttribute(file, kAccessList, listOf(std::move(entries)));
}

}  // namespace

void copyAccessRights(const File& source, File& target) {
  struct stat status {};
  if (::fstat(source.descriptor(), &status) != 0) return;
  // Drops the set-user-ID, set-group-ID and sticky bits.
  mode_t rights = status.st_mode & ACCESSPERMS;
  const std::string list = attributeOf(source, kAccessList);
  if (list.empty() || !setAttribute(target, kAccessList, list)) {
    // A list inherited from the folder would otherwise stay in force, and the group bits set below
    // would only change its mask.
    removeAccessList(target);
    // With a list, the group bits of the mode are the mask. If the mode is 0670 but the group's
    // own entry gives 4, the target gets 0640.
    if (!list.empty()) rights &= ~mode_t{S_IRWXG} | groupRightsOf(list);
  }
  ::fchmod(target.descriptor(), rights);
  if (!S_ISDIR(status.st_mode)) return;
  const std::string inherited = attributeOf(source, kDefaultList);
  // A source folder without a default list must leave the target without one too, or new entries
  // would get the rights that its parent folder hands down.
  if (inherited.empty() || !setAttribute(target, kDefaultList, inherited)) {
    ::fremovexattr(target.descriptor(), kDefaultList);
  }
}

// Works from the old file's list and replaces that of the successor, so changes made to the
// latter's list before are lost.
void keepAccessOfFormerOwners(const File& old, File& successor) {
  struct stat former {};
  struct stat present {};
  if (::fstat(old.descriptor(), &former) != 0 || ::fstat(successor.descriptor(), &present) != 0 ||
      (former.st_uid == present.st_uid && former.st_gid == present.st_gid)) {
    return;
  }
  AccessEntries entries = effectiveEntries(old, former.st_mode);
  const auto ofOthers = rightsOf(entries, ACL_OTHER).value_or(0);
  if (former.st_uid != present.st_uid) {
    // The former owner becomes a named user with the rights the owner had, in place of any entry
    // that already named them.
    setRights(entries, ACL_USER, former.st_uid, rightsOf(entries, ACL_USER_OBJ).value_or(0));
  }
  // If a file with 0640 passes from group 100 to group 200, group 100 gets a named entry with 4,
  // and the owning group gets the 0 of the others.
  if (former.st_gid != present.st_gid) {
    const auto ofGroup = rightsOf(entries, ACL_GROUP_OBJ).value_or(0);
    // Members of the former group may have had rights from both entries, so these are joined.
    // `ofGroup` has to be read before the group's entry is replaced below.
    setRights(entries, ACL_GROUP, former.st_gid, ofGroup | rightsOf(entries, ACL_GROUP, former.st_gid).value_or(0));
    // The new group gets what it had.
    setRights(entries, ACL_GROUP_OBJ, kNoId, rightsOf(entries, ACL_GROUP, present.st_gid).value_or(ofOthers));
  }
  // If only the owner changed, the group bits still concern the same group and need no cut.
  if (setEntries(successor, std::move(entries)) || former.st_gid == present.st_gid) return;
  // Cuts the group bits down to those that the others have too: 0664 becomes 0644.
  const mode_t rights = present.st_mode & ACCESSPERMS;
  ::fchmod(successor.descriptor(), rights & (~mode_t{S_IRWXG} | (rights & S_IRWXO) << 3));
}

void keepAccessOfMovedFilesOwner(const File& source, File& copy) {
  struct stat former {};
  struct stat present {};
  // With the same owner, the copy's own owner entry does the job.
  if (::fstat(source.descriptor(), &former) != 0 || ::fstat(copy.descriptor(), &present) != 0 ||
      former.st_uid == present.st_uid || former.st_uid == 0) {
    return;
  }
  // Starts from the rights of the copy, so these must be in place before; `copyAccessRights`
  // called later would replace the entry.
  AccessEntries entries = effectiveEntries(copy, present.st_mode);
  // The owner's bits of the mode are exact even with a list, since the mask does not concern them:
  // 0640 gives 6.
  setRights(entries, ACL_USER, former.st_uid, static_cast<uint16_t>((former.st_mode & S_IRWXU) >> 6));
  setEntries(copy, std::move(entries));
}

void removeAccessList(File& file) { ::fremovexattr(file.descriptor(), kAccessList); }

void copyUserAttributes(const File& source, File& target) {
  const ssize_t listSize = ::flistxattr(source.descriptor(), nullptr, 0);
  if (listSize <= 0) return;
  std::vector<char> names(static_cast<size_t>(listSize));
  // If the list has outgrown the buffer since the first call, this gives -1 and nothing is copied.
  const ssize_t used = ::flistxattr(source.descriptor(), names.data(), names.size());
  std::vector<char> value(XATTR_SIZE_MAX);
  // The names follow one another, each ended by a zero: after "user.a" at 0 the next one starts at
  // 7.
  for (ssize_t at = 0; at < used; at += static_cast<ssize_t>(std::strlen(&names[at])) + 1) {
    const char* name = &names[at];
    // Access lists are in the "system." namespace and are left to `copyAccessRights`.
    if (!std::string_view(name).starts_with("user.")) continue;
    const ssize_t size = ::fgetxattr(source.descriptor(), name, value.data(), value.size());
    // An attribute that the target refuses is skipped, and the next ones are still tried.
    if (size >= 0) ::fsetxattr(target.descriptor(), name, value.data(), static_cast<size_t>(size), 0);
  }
}

}  // namespace platform

// The attribute need not exist: its absence gives ENODATA, which shows that the file system knows
// attributes. Any error but ENOTSUP counts as a yes.
bool platform::takesAttributes(const std::string& path) {
  return ::getxattr(path.c_str(), "user.any", nullptr, 0) >= 0 || errno != ENOTSUP;
}

std::optional<std::string> platform::readAttribute(const std::string& path, const char* name) {
  const ssize_t size = ::getxattr(path.c_str(), name, nullptr, 0);
  std::string value(std::max<ssize_t>(size, 0), '\0');
  // The second size must match the first, so a value that changes its length in between gives
  // nothing. An attribute that exists but is empty gives an empty string.
  if (size < 0 || ::getxattr(path.c_str(), name, value.data(), value.size()) != size) return std::nullopt;
  return value;
}

std::optional<std::string> platform::readOwnAttribute(const std::string& path, const char* name) {
  struct stat status {};
  auto value = readAttribute(path, name);
  // `stat` follows links as `getxattr` does, so both concern the same file. The effective user
  // counts, not the one who started the program.
  return value && ::stat(path.c_str(), &status) == 0 && status.st_uid == ::geteuid() ? value : std::nullopt;
}

// Flags of 0 create the attribute or replace its value.
bool platform::writeAttribute(const std::string& path, const char* name, std::string_view value) {
  return ::setxattr(path.c_str(), name, value.data(), value.size(), 0) == 0;
}

void platform::removeAttribute(const std::string& path, const char* name) { ::removexattr(path.c_str(), name); }
