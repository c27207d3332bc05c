/*
 * Reaches files and folders by path through the system's `*at` calls, with a `PathAt` splitting
 * each path into a folder and a name. Questions come down to `fileStatus`, and `isMissing` reads
 * the `errno` that it leaves, so nothing may change that in between. Removal is built in layers:
 * `removeTree` asks for the kind without following links, lists a folder, and hands what it finds
 * to `removeFile` or `removeEmptyFolder`.
 */
#include "platform/system/file_system.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <algorithm>
#include <memory>

#include "platform/system/errno_keeper.h"
#include "platform/system/path_at.h"

namespace platform {
namespace {

FileKind kindOf(mode_t mode) {
  if (S_ISREG(mode)) return FileKind::kRegular;
  if (S_ISDIR(mode)) return FileKind::kFolder;
  return S_ISLNK(mode) ? FileKind::kLink : FileKind::kOther;
}

Timestamp toTimestamp(const statx_timestamp& time) { return {time.tv_sec, time.tv_nsec}; }

// For UTIME_OMIT the kernel leaves that time alone and ignores the seconds beside it.
timespec toTimespec(std::optional<Timestamp> time) {
  return time ? timespec{time->seconds, time->nanoseconds} : timespec{0, UTIME_OMIT};
}

File openWith(const std::string& path, int flags) {
  const PathAt at(path);
  return File(::openat(at.folder(), at.name(), flags | O_CLOEXEC));
}

bool makeFolder(const std::string& path, uint32_t permissions) {
  const PathAt at(path);
  return ::mkdirat(at.folder(), at.name(), permissions) == 0;
}

bool unlinkWith(const std::string& path, int flags) {
  const PathAt at(path);
  return ::unlinkat(at.folder(), at.name(), flags) == 0;
}

}  // namespace

std::optional<FileStatus> fileStatus(const std::string& path, Links links) {
  const PathAt at(path);
  const int flags = links == Links::kKeep ? AT_SYMLINK_NOFOLLOW : 0;
  struct statx status {};
  if (::statx(at.folder(), at.name(), flags, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) return std::nullopt;
  // A birth time of second 0 counts as unknown even if the mask claims it.
  const bool hasBirthTime = (status.stx_mask & STATX_BTIME) && status.stx_btime.tv_sec != 0;
  // ALLPERMS drops the file type but keeps the set-ID and sticky bits: mode 0100644 becomes 0644.
  return FileStatus{.kind = kindOf(status.stx_mode),
                    .size = status.stx_size,
                    .permissions = static_cast<uint32_t>(status.stx_mode & ALLPERMS),
                    .device = makedev(status.stx_dev_major, status.stx_dev_minor),
                    .inode = status.stx_ino,
                    .created = toTimestamp(hasBirthTime ? status.stx_btime : status.stx_mtime),
                    .modified = toTimestamp(status.stx_mtime),
                    .accessed = toTimestamp(status.stx_atime),
                    .changed = toTimestamp(status.stx_ctime)};
}

// No file can have a name that is too long.
bool meansMissing(int reason) { return reason == ENOENT || reason == ENOTDIR || reason == ENAMETOOLONG; }

bool isMissing(const std::string& path, Links links) {
  // After a failed lookup ENOENT gives true, but EACCES gives false, so that a folder nobody may
  // search is not taken for a free place.
  return fileStatus(path, links) ? failWith(EEXIST) : meansMissing(errno);
}

bool exists(const std::string& path) { return fileStatus(path).has_value(); }

bool isFolder(const std::string& path) {
  const auto status = fileStatus(path);
  return status && status->kind == FileKind::kFolder;
}

std::optional<std::vector<FolderEntry>> listEntries(const std::string& path) {
  File folder = openWith(path, O_RDONLY | O_DIRECTORY);
  if (!folder) return std::nullopt;
  // The stream takes over the descriptor only on success. Until then `folder` closes it;
  // afterwards `closedir` does, and without the release below it would be closed twice.
  const std::unique_ptr<DIR, int (*)(DIR*)> stream(::fdopendir(folder.descriptor()), ::closedir);
  if (!stream) return std::nullopt;
  folder.release();

  std::vector<FolderEntry> entries;
  while (true) {
    // A null from `readdir` means the end or a failure, and only `errno` tells which. It is
    // cleared in each round because `fileStatus` below may have left a value there.
    errno = 0;
    const dirent* entry = ::readdir(stream.get());
    if (!entry) break;
    const std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    // The type in the entry saves a lookup for each name, but some file systems give none. The
    // lookup then keeps links, so that a link to a folder is no folder either way.
    const auto isFolder = [&] {
      if (entry->d_type != DT_UNKNOWN) return entry->d_type == DT_DIR;
      const auto status = fileStatus(joinPath(path, name), Links::kKeep);
      return status && status->kind == FileKind::kFolder;
    };
    entries.emplace_back(std::string(name), entry->d_ino, isFolder());
  }
  // A list that broke off is dropped whole, so that no caller takes a part of the folder for all
  // of it.
  if (errno != 0) return std::nullopt;
  return entries;
}

std::optional<std::vector<std::string>> listFolder(const std::string& path) {
  auto entries = listEntries(path);
  if (!entries) return std::nullopt;
  std::vector<std::string> names;
  for (FolderEntry& entry : *entries) names.push_back(std::move(entry.name));
  std::ranges::sort(names);
  return names;
}

std::optional<uint64_t> freeSpace(const std::string& path) {
  // O_PATH needs no permission to read the file itself.
  const File file = openWith(path, O_PATH);
  struct statvfs volume {};
  if (!file || ::fstatvfs(file.descriptor(), &volume) != 0) return std::nullopt;
  // Blocks are counted in units of `f_frsize`, not `f_bsize`: 1000 blocks of 4096 give 4,096,000
  // bytes. `f_bavail` leaves out what is reserved for root.
  return uint64_t{volume.f_bavail} * volume.f_frsize;
}

// The process's umask still takes bits away: under 022 the folder gets 0755.
bool createFolder(const std::string& path) { return makeFolder(path, ACCESSPERMS); }

bool createFolders(const std::string& path, uint32_t permissions) {
  if (path.empty()) return failWith(ENOENT);
  if (isFolder(path)) return true;
  const std::string parent = parentPath(path);
  // Climbs until a folder exists: for "/x/y/z" with only "/x" there, "/x/y" is made first. A path
  // that is its own parent ends the climb.
  if (parent != path && !createFolders(parent, permissions)) return false;
  // Another process may have made the folder since the check above; that counts as success unless
  // something else has the name.
  return makeFolder(path, permissions) || (errno == EEXIST && isFolder(path));
}

bool removeFile(const std::string& path) {
  const auto status = fileStatus(path, Links::kKeep);
  // Links are not asked about, since unlinking one leaves its target alone. If the lookup failed,
  // `unlinkWith` still tries and leaves its own reason.
  if (status && status->kind == FileKind::kRegular && isFileHeld(path)) return failWith(EBUSY);
  return unlinkWith(path, 0);
}

bool removeEmptyFolder(const std::string& path) { return unlinkWith(path, AT_REMOVEDIR); }

bool removeTree(const std::string& path) {
  // With a closing slash the system would follow a link.
  if (path.size() > 1 && path.ends_with('/')) return removeTree(path.substr(0, path.size() - 1));
  // A link to a folder is seen as a link here and goes to `removeFile`, so nothing behind it is
  // touched.
  const auto status = fileStatus(path, Links::kKeep);
  if (!status) return false;
  if (status->kind != FileKind::kFolder) return removeFile(path);
  const auto names = listFolder(path);
  const auto removeEntry = [&](const std::string& name) { return removeTree(joinPath(path, name)); };
  // The folder goes last, as it must be empty by then. With "a", "b" and "c" inside and "b" held,
  // "a" is gone, "c" stays, and the call fails with EBUSY.
  return names && std::ranges::all_of(*names, removeEntry) && removeEmptyFolder(path);
}

bool setFileTimes(const std::string& path, std::optional<Timestamp> modified, std::optional<Timestamp> accessed) {
  const PathAt at(path);
  // The system wants the access time first, the reverse of this function's parameters.
  const timespec times[] = {toTimespec(accessed), toTimespec(modified)};
  return ::utimensat(at.folder(), at.name(), times, 0) == 0;
}

bool setPermissions(const std::string& path, uint32_t permissions) {
  const PathAt at(path);
  return ::fchmodat(at.folder(), at.name(), permissions, 0) == 0;
}

bool syncFolder(const std::string& path) {
  // Syncing a file need not store its entry in the folder, so the folder is synced itself.
  File folder = openWith(path, O_RDONLY | O_DIRECTORY);
  return folder && folder.sync();
}

}  // namespace platform
