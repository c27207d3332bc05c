#include "platform/system/atomic_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <tuple>

#include "platform/system/errno_keeper.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "platform/system/path_at.h"
#include "platform/system/rename.h"
#include "platform/system/unique_name.h"

namespace platform {
namespace {

constexpr uint32_t kOwnerOnly = 0600;
constexpr uint32_t kEverybody = 0666;

/// Renaming asks only for rights on the folder, so the file's own are checked here.
bool mayOverwrite(const std::string& path, const FileStatus& status) {
  if (status.kind != FileKind::kRegular) return failWith(status.kind == FileKind::kFolder ? EISDIR : EINVAL);
  const PathAt at(path);
  return ::faccessat(at.folder(), at.name(), W_OK, AT_EACCESS) == 0;
}

/// Fails when the old file can't be asked just now. One that may only be written to keeps nothing.
bool inheritMetadata(const std::string& path, File& successor, FilePrivacy privacy) {
  const File old = File::open(path, FileAccess::kRead);
  if (!old) return errno == EACCES || meansMissing(errno);
  struct stat status {};
  if (::fstat(old.descriptor(), &status) != 0) return false;
  copyUserAttributes(old, successor);
  // Only root may give a file away, but a member of its group may keep the group.
  if (::fchown(successor.descriptor(), status.st_uid, status.st_gid) != 0) {
    std::ignore = ::fchown(successor.descriptor(), static_cast<uid_t>(-1), status.st_gid);
  }
  if (privacy == FilePrivacy::kOwnerOnly) {
    ::fchmod(successor.descriptor(), status.st_mode & S_IRWXU);
  } else {
    copyAccessRights(old, successor);
    keepAccessOfFormerOwners(old, successor);
  }
  return true;
}

}  // namespace

std::optional<std::string> placeOf(const std::string& path) {
  if (auto place = realPath(path)) return place;
  if (!meansMissing(errno)) return std::nullopt;
  const auto status = fileStatus(path, Links::kKeep);
  if (status ? status->kind != FileKind::kLink : meansMissing(errno)) return path;
  if (status) errno = ENOENT;
  return std::nullopt;
}

AtomicFile::AtomicFile(const std::string& path, FilePrivacy privacy, CopyDraft draft)
    : path_(placeOf(path).value_or("")), draft_(std::move(draft)) {
  const auto old = path_.empty() ? std::nullopt : fileStatus(path_);
  if (path_.empty() || !(old ? mayOverwrite(path_, *old) : meansMissing(errno))) {
    fail();
    return;
  }
  if (draft_) {
    temporaryPath_ = draft_.path();
  } else {
    const uint32_t permissions = old || privacy == FilePrivacy::kOwnerOnly ? kOwnerOnly : kEverybody;
    file_ = createUniqueFile(parentPath(path_), ".folionix-", ".tmp", permissions, &temporaryPath_);
  }
  if (!file()) {
    fail();
    return;
  }
  if (privacy == FilePrivacy::kOwnerOnly) removeAccessList(file());
  if (old && !inheritMetadata(path_, file(), privacy)) fail();
}

AtomicFile::~AtomicFile() {
  const ErrnoKeeper keeper;
  file_ = {};
  if (!draft_ && !temporaryPath_.empty()) removeFile(temporaryPath_);
}

bool AtomicFile::write(const void* bytes, size_t count) {
  if (error_ != 0) return failWith(error_);
  return file().write(bytes, count) || fail();
}

bool AtomicFile::commit() { return finish(true); }

bool AtomicFile::commitAsNew() { return finish(false); }

bool AtomicFile::commitOver(const FileStatus& known) { return finish(true, &known); }

bool AtomicFile::finish(bool mayReplace, const FileStatus* known) {
  if (error_ != 0) return failWith(error_);
  // A draft stays locked until it has its name.
  if (!file().sync() || (!draft_ && !file_.close())) return fail();
  if (known) {
    // A program that goes on writing would do so into a file without a name.
    const bool isWritten = isOpenForWriting(path_);
    const auto current = fileStatus(path_);
    if (isWritten || !current || !current->isSameState(*known)) {
      errno = ESTALE;
      return fail();
    }
  }
  if (!renamePath(temporaryPath_, path_, mayReplace ? Existing::kReplace : Existing::kKeep)) return fail();
  temporaryPath_.clear();
  draft_.release();
  // The new file is in place by now, and some file systems cannot sync a folder.
  syncFolder(parentPath(path_));
  return true;
}

bool AtomicFile::fail() {
  error_ = errno != 0 ? errno : EIO;
  return false;
}

bool replaceFile(const std::string& path, std::string_view content, FilePrivacy privacy) {
  AtomicFile file(path, privacy);
  return file.write(content) && file.commit();
}

}  // namespace platform
