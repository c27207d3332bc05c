#include "platform/system/copy_draft.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>

#include "platform/system/errno_keeper.h"
#include "platform/system/file_system.h"
#include "platform/system/path_at.h"

namespace platform {
namespace {

/// Where the file system knows no locks, nobody is kept out.
bool lockOrIgnore(File& file) { return file.tryLock(FileLock::kExclusive) || errno != EWOULDBLOCK; }

bool isAt(const std::string& path, const File& file) {
  const PathAt at(path);
  struct stat named {};
  struct stat open {};
  return ::fstat(file.descriptor(), &open) == 0 &&
         ::fstatat(at.folder(), at.name(), &named, AT_SYMLINK_NOFOLLOW) == 0 && named.st_dev == open.st_dev &&
         named.st_ino == open.st_ino;
}

/// Not told by `isAt` where a file system numbers its files anew.
bool hasNoName(const File& file) {
  struct stat open {};
  return ::fstat(file.descriptor(), &open) == 0 && open.st_nlink == 0;
}

/// `removeFile` would refuse one that this process has locked.
bool unlinkLocked(const std::string& path) {
  const PathAt at(path);
  return ::unlinkat(at.folder(), at.name(), 0) == 0;
}

enum class Leftover { kRemoved, kRemains, kIsInUse };

/// Only with a lock is it certain that the draft's owner has gone.
Leftover removeLeftover(const std::string& path) {
  File old = File::open(path, FileAccess::kRead);
  if (!old) return errno == ENOENT ? Leftover::kIsInUse : Leftover::kRemains;
  if (!old.tryLock(FileLock::kExclusive)) return errno == EWOULDBLOCK ? Leftover::kIsInUse : Leftover::kRemains;
  if (!isAt(path, old)) return hasNoName(old) ? Leftover::kIsInUse : Leftover::kRemains;
  return unlinkLocked(path) ? Leftover::kRemoved : Leftover::kRemains;
}

bool isEmptyFile(const std::string& path) {
  const auto status = fileStatus(path, Links::kKeep);
  return status && status->kind == FileKind::kRegular && status->size == 0;
}

}  // namespace

std::string CopyDraft::pathFor(const std::string& target) {
  constexpr std::string_view kPrefix = ".incomplete-";
  // Of a long name the end, which tells numbered copies apart.
  std::string_view name = fileName(target);
  if (name.size() > NAME_MAX - kPrefix.size()) name.remove_prefix(name.size() - (NAME_MAX - kPrefix.size()));
  return joinPath(parentPath(target), std::string(kPrefix) + std::string(name));
}

CopyDraft::CopyDraft(const std::string& target) {
  const std::string path = pathFor(realPath(target).value_or(target));
  const PathAt at(path);
  // A leftover is never written to, since it may belong to somebody else.
  const auto create = [&] {
    file_ = File(::openat(at.folder(), at.name(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
    return static_cast<bool>(file_);
  };
  if (!create()) {
    const Leftover leftover = errno == EEXIST ? removeLeftover(path) : Leftover::kRemains;
    hadLeftover_ = leftover == Leftover::kRemoved;
    isInUse_ = leftover == Leftover::kIsInUse || (hadLeftover_ && !create() && errno == EEXIST);
    if (!file_) return;
  }
  const bool isLocked = lockOrIgnore(file_);
  if (isLocked && isAt(path, file_)) {
    path_ = path;
  } else {
    isInUse_ = !isLocked || hasNoName(file_);  // Somebody has taken it for a leftover.
    file_ = {};
  }
}

CopyDraft& CopyDraft::operator=(CopyDraft&& other) noexcept {
  CopyDraft previous(std::move(*this));
  path_ = std::exchange(other.path_, {});
  file_ = std::move(other.file_);
  hadLeftover_ = other.hadLeftover_;
  isInUse_ = other.isInUse_;
  return *this;
}

CopyDraft::~CopyDraft() {
  const ErrnoKeeper keeper;
  if (*this) unlinkLocked(path_);
  file_ = {};
}

std::optional<CopyDraft> CopyDraft::reserve(const std::string& target) {
  const bool taken = !isMissing(target, Links::kKeep);
  if (taken && errno != EEXIST) return std::nullopt;
  if (taken && !(isEmptyFile(target) && exists(pathFor(target)))) {
    errno = EEXIST;
    return std::nullopt;
  }
  CopyDraft draft(target);
  if (draft.isInUse_) {
    errno = taken ? EEXIST : EBUSY;
    return std::nullopt;
  }
  if (taken && draft && draft.hadLeftover_ && isEmptyFile(target)) removeFile(target);
  if (!File::open(target, FileAccess::kWrite, FileCreation::kCreateNew)) return std::nullopt;
  return draft;
}

void CopyDraft::release() {
  path_.clear();
  file_ = {};
}

}  // namespace platform
