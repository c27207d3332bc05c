/*
 * Turns the system's mount table into Mount values and answers questions about them, mostly by
 * comparing texts and following links. mounts() reads the table line by line through readMount(),
 * and mountOf() picks from its result. Labels, identifiers and removability come from folders of
 * links, which are matched to a mount by the real path of its source. What a desktop has opened is
 * read from folder names and turned into further Mount values by sharesOfDesktop(). The shares of
 * this machine come from configuration files in readShares(). A file or folder that can't be read
 * counts as empty, so the lists come out short rather than failing.
 */
#include "platform/system/mounts.h"

#include <poll.h>
#include <strings.h>

#include <algorithm>
#include <charconv>
#include <map>
#include <ranges>
#include <sstream>

#include "platform/system/file_system.h"

namespace platform {
namespace {

// Quotes go along with the blanks, so that "/srv/my photos" in quotes gives the bare path. Blanks
// inside the text stay.
std::string trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\"";
  const size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? "" : std::string(text.substr(first, text.find_last_not_of(kBlanks) + 1 - first));
}

/// Collects the "path" of each section; lines before the first section belong to `name`.
void readShares(const std::string& file, std::string name, std::vector<Share>& shares) {
  std::istringstream lines(readFile(file).value_or(""));
  for (std::string line; std::getline(lines, line);) {
    line = trimmed(line);
    // A commented line needs no case of its own: the key of "# path = /srv" is "# path", which
    // isn't "path".
    const size_t equals = line.find('=');
    if (line.starts_with('[') && line.ends_with(']')) {
      name = line.substr(1, line.size() - 2);
    } else if (equals != line.npos && ::strcasecmp(trimmed(line.substr(0, equals)).c_str(), "path") == 0) {
      const std::string folder = trimmed(line.substr(equals + 1));
      // A path that doesn't start at the root, or that has no section to name it, makes no share.
      if (folder.starts_with('/') && !name.empty()) shares.push_back({name, absolutePath(folder)});
    }
  }
}

struct Escape {
  std::string_view prefix;
  size_t digits;
  int base;
};
constexpr Escape kInLinks{"\\x", 2, 16};     ///< "\x20" for a blank.
constexpr Escape kInMountTable{"\\", 3, 8};  ///< "\040".
constexpr Escape kOfDesktops{"%", 2, 16};    ///< "%20".

// Decodes in one pass and never looks at its own result again: in the mount table "\134040"
// becomes the text "\040", not a blank.
std::string unescaped(std::string_view name, const Escape& escape) {
  std::string text;
  while (!name.empty()) {
    unsigned code = 0;
    const std::string_view digits =
        name.starts_with(escape.prefix) ? name.substr(escape.prefix.size(), escape.digits) : "";
    // Too few digits, as in "%2" at the end, or a wrong one, as in "%2g", make no escape. The
    // prefix then stays as plain text and only one character is consumed.
    const bool isEscape = digits.size() == escape.digits &&
                          std::from_chars(digits.begin(), digits.end(), code, escape.base).ptr == digits.end();
    text += isEscape ? static_cast<char>(code) : name.front();
    name.remove_prefix(isEscape ? escape.prefix.size() + escape.digits : 1);
  }
  return text;
}

/// "36 25 8:17 /shown /folder rw,noatime shared:1 - ext4 /dev/sdb1 rw", with any number of fields before the dash.
std::optional<Mount> readMount(std::string_view line) {
  std::vector<std::string> fields;
  // Splitting comes before decoding, or a folder with an escaped blank in its name would fall into
  // two fields.
  for (const auto field : std::views::split(line, ' ')) {
    fields.push_back(unescaped(std::string_view(field.begin(), field.end()), kInMountTable));
  }
  constexpr ptrdiff_t kShown = 3;
  constexpr ptrdiff_t kFolder = 4;
  constexpr ptrdiff_t kFirstOptional = 6;
  if (std::ssize(fields) <= kFirstOptional) return std::nullopt;
  // In the example the dash is field 7, so the type is field 8 and the source field 9. The search
  // starts behind the fixed fields, since the number of optional ones varies.
  const auto dash = std::find(fields.begin() + kFirstOptional, fields.end(), "-");
  // Also catches a line without a dash, where the distance is 0.
  if (fields.end() - dash <= 2) return std::nullopt;
  return Mount{dash[2], fields[kFolder], dash[1], fields[kShown]};
}

/// The name of the link in the folder that leads to the volume's device.
std::string nameOfDevice(const Mount& mount, const std::string& links) {
  // The source of an SMB mount, "//server/share", would be taken for a local path here.
  const auto device = mount.isSmb() ? std::nullopt : realPath(mount.source);
  if (!device) return {};
  for (const std::string& name : listFolder(links).value_or(std::vector<std::string>())) {
    // Both sides are resolved, so it doesn't matter by which of its names the device was mounted.
    // A link that leads nowhere equals no device.
    if (realPath(joinPath(links, name)) == device) return unescaped(name, kInLinks);
  }
  return {};
}

/// Whether the device, which has a folder in the system's tree of devices, can be taken out or unplugged.
bool comesAndGoes(std::string device) {
  // An encrypted disk or one of several parts lies on others.
  const std::string parts = joinPath(device, "slaves");
  // One removable part is enough, since the whole is unusable without it. The recursion follows
  // stacks such as an encrypted volume on a partition on a stick.
  for (const std::string& part : listFolder(parts).value_or(std::vector<std::string>())) {
    if (const auto below = realPath(joinPath(parts, part)); below && comesAndGoes(*below)) return true;
  }
  // Disks in a case of their own say that they can't be removed, since they mean the medium. What they hang on tells.
  for (; device.size() > 1; device = parentPath(device)) {
    const std::string removable = readFile(joinPath(device, "removable")).value_or("");
    if (removable == "1\n" || removable == "removable\n") return true;
    if (readFile(joinPath(device, "type")) == "SD\n") return true;
    // The last name of the "subsystem" link is the bus or class. The walk goes up one folder at a
    // time, so a disk is recognized by the USB device above it.
    const std::string bus(fileName(realPath(joinPath(device, "subsystem")).value_or("")));
    if (bus == "usb" || bus == "firewire") return true;
  }
  return false;
}

}  // namespace

bool Mount::isSmb() const { return type == "cifs" || type == "smb3"; }

// Takes in what isSmb() and isOfDesktop() accept; the prefix "nfs" also covers "nfs4".
bool Mount::isNetwork() const {
  return isSmb() || type.starts_with("nfs") || type == "fuse.sshfs" || isOfDesktop() || type == "ceph" || type == "afs";
}

bool Mount::isOfDesktop() const { return type == "fuse.gvfsd-fuse"; }

bool Mount::isOptical() const { return type == "iso9660" || type == "udf"; }

bool Mount::isMemory() const { return type == "tmpfs" || type == "ramfs"; }

bool Mount::isRemovable(const std::string& devices) const {
  if (!source.starts_with("/dev/")) return false;
  // Desktops mount there what the user has plugged in or opened.
  if (pathBelow(folder, "/media") || pathBelow(folder, "/run/media")) return true;
  // A name such as "/dev/mapper/backup" is a link to "/dev/dm-0", and the tree of devices knows
  // only "dm-0". When the source can't be resolved, its own last name is tried.
  const auto device = realPath(joinPath(devices, fileName(realPath(source).value_or(source))));
  return device && comesAndGoes(*device);
}

std::string Mount::label(const std::string& labels) const { return nameOfDevice(*this, labels); }

std::string Mount::uuid(const std::string& uuids) const { return nameOfDevice(*this, uuids); }

// The result is a view into the argument and must not outlive it. In "nas:/a@b" the sign comes
// after the colon and belongs to the folder, so the source stays whole.
std::string_view withoutUser(std::string_view source) {
  const size_t at = source.find('@');
  const size_t colon = source.find(':');
  const bool isWholePath = colon != source.npos && colon == source.find(":/");
  return isWholePath && at < colon ? source.substr(at + 1) : source;
}

std::string sourceOfDesktop(std::string_view folderName) {
  const std::string_view kind = folderName.substr(0, folderName.find(':'));
  std::map<std::string, std::string> items;
  // The bound keeps substr within the name when there is no colon, which leaves no items.
  // Splitting precedes decoding, so an escaped comma stays in its value.
  for (const auto part : std::views::split(folderName.substr(std::min(kind.size() + 1, folderName.size())), ',')) {
    const std::string_view item(part.begin(), part.end());
    const size_t equals = std::min(item.find('='), item.size());
    items[std::string(item.substr(0, equals))] = unescaped(item.substr(std::min(equals + 1, item.size())), kOfDesktops);
  }
  // Asking the map for a missing item gives an empty one, so missing and empty are refused alike.
  if (kind == "sftp" && !items["host"].empty()) return items["host"] + ":/";
  const bool isShare = kind == "smb-share" && !items["server"].empty() && !items["share"].empty();
  return isShare ? "//" + items["server"] + '/' + items["share"] : std::string();
}

std::vector<Mount> sharesOfDesktop(const Mount& mount) {
  std::vector<Mount> shares;
  if (!mount.isOfDesktop()) return shares;
  for (const std::string& name : listFolder(mount.folder).value_or(std::vector<std::string>())) {
    const std::string source = sourceOfDesktop(name);
    if (!source.empty()) {
      // The form of the source tells the kind: "//nas/photos" becomes "cifs", "nas:/" becomes
      // "fuse.sshfs". The entries thus count as network mounts, but no longer as the desktop's
      // own.
      shares.push_back({source, joinPath(mount.folder, name), source.starts_with('/') ? "cifs" : "fuse.sshfs"});
    }
  }
  return shares;
}

// Compares text only, so both paths should be absolute and free of "..". "/a/b" below "/a" gives
// "/b", while "/ab" is outside. The folder "/" shrinks to nothing, and so holds every absolute
// path.
std::optional<std::string_view> pathBelow(std::string_view path, std::string_view folder) {
  if (folder.ends_with('/')) folder.remove_suffix(1);
  if (!path.starts_with(folder)) return std::nullopt;
  path.remove_prefix(folder.size());
  if (!path.empty() && !path.starts_with('/')) return std::nullopt;
  return path;
}

std::vector<Mount> mounts(const char* table) {
  std::vector<Mount> all;
  std::istringstream lines(readFile(table).value_or(""));
  for (std::string line; std::getline(lines, line);) {
    if (auto mount = readMount(line)) all.push_back(std::move(*mount));
  }
  return all;
}

std::optional<Mount> mountOf(std::string_view path, const char* table) {
  std::optional<Mount> best;
  for (const Mount& mount : mounts(table)) {
    // Of two mounts on one folder the later hides the earlier.
    if (pathBelow(path, mount.folder) && (!best || mount.folder.size() >= best->folder.size())) best = mount;
  }
  return best;
}

// The kernel flags the open table with POLLPRI once it has changed, and polling takes note of the
// state, so a change is told once. The timeout 0 keeps the call from waiting.
bool MountWatch::hasChanged() {
  pollfd table{table_.descriptor(), POLLPRI, 0};
  return ::poll(&table, 1, 0) > 0 && (table.revents & POLLPRI);
}

std::vector<Share> sharedFolders(const std::string& configuration, const std::string& userShares) {
  std::vector<Share> shares;
  readShares(configuration, "", shares);
  for (const std::string& name : listFolder(userShares).value_or(std::vector<std::string>())) {
    // Files of user shares can do without a section, so the file's name serves as the share's name
    // until one appears.
    readShares(joinPath(userShares, name), name, shares);
  }
  return shares;
}

}  // namespace platform
