// Questions about files and folders, and operations on them by name.
//
// Paths are native byte strings of any length. Failures leave their reason in `errno`. A file that
// somebody holds locked (an open catalog) is never deleted or overwritten: that fails with EBUSY.
// No state.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/copy_draft.h"

namespace platform {

enum class FileKind { kRegular, kFolder, kLink, kOther };
enum class Links { kFollow, kKeep };
enum class Existing { kKeep, kReplace };

struct Timestamp {
  int64_t seconds = 0;  ///< Since 1 January 1970 UTC.
  uint32_t nanoseconds = 0;

  bool operator==(const Timestamp&) const = default;
};

struct FileStatus {
  FileKind kind = FileKind::kOther;
  uint64_t size = 0;
  uint32_t permissions = 0;
  uint64_t device = 0;
  uint64_t inode = 0;
  Timestamp created;  ///< The birth time, else the modification time.
  Timestamp modified;
  Timestamp accessed;
  Timestamp changed;  ///< Of the content or the attributes; nobody can set it.

  bool isSameFile(const FileStatus& other) const { return device == other.device && inode == other.inode; }
  /// Whether nothing has been done to the file between the two.
  bool isSameState(const FileStatus& other) const {
    return isSameFile(other) && size == other.size && modified == other.modified && changed == other.changed;
  }
};

std::optional<FileStatus> fileStatus(const std::string& path, Links links = Links::kFollow);
/// Whether an `errno` value says that there is no such file. Any other says only that nobody can tell now: disks and
/// network folders fail for a moment, and programs run out of open files.
bool meansMissing(int reason);
/// Whether something may be written in its place. If not, `errno` is EEXIST, or the reason why nobody can tell. With
/// `Links::kKeep` a link that leads nowhere counts as a file.
bool isMissing(const std::string& path, Links links = Links::kFollow);
/// These two are also false when nobody can tell.
bool exists(const std::string& path);
bool isFolder(const std::string& path);
/// The names in a folder, without "." and "..", sorted by bytes.
std::optional<std::vector<std::string>> listFolder(const std::string& path);
struct FolderEntry {
  std::string name;
  uint64_t inode;
  bool isFolder;  ///< And no link to one.
};
/// The same with what else the folder tells, in any order.
std::optional<std::vector<FolderEntry>> listEntries(const std::string& path);
/// The bytes that this user may still write on the path's volume.
std::optional<uint64_t> freeSpace(const std::string& path);

bool createFolder(const std::string& path);
/// Creates the folder and those above it; true when it is there afterwards.
bool createFolders(const std::string& path, uint32_t permissions = 0777);
bool removeFile(const std::string& path);
bool removeEmptyFolder(const std::string& path);
/// Removes a file or a folder with all in it, up to the first failure. Links are not followed.
bool removeTree(const std::string& path);
/// Copies content, permissions, times and user attributes. The target appears whole or not at all. `draft` is that of a
/// reserved target.
bool copyFile(const std::string& source, const std::string& target, Existing existing, CopyDraft draft = {});
/// Renames a file or folder; across volumes it is copied and then removed.
bool movePath(const std::string& source, const std::string& target, Existing existing);
/// An absent time stays as it is.
bool setFileTimes(const std::string& path, std::optional<Timestamp> modified, std::optional<Timestamp> accessed);
bool setPermissions(const std::string& path, uint32_t permissions);
/// Makes the creation, renaming or removal of the folder's entries durable.
bool syncFolder(const std::string& path);

// ---- Paths
std::string joinPath(std::string_view folder, std::string_view name);
/// "/" for "/x" and "." for a bare name.
std::string parentPath(std::string_view path);
std::string_view fileName(std::string_view path);
/// Absolute, without ".", ".." and doubled or trailing slashes. Links are not looked at.
std::string absolutePath(std::string_view path);
/// The existing file's path with all links resolved.
std::optional<std::string> realPath(const std::string& path);
std::optional<std::string> currentFolder();

}  // namespace platform
