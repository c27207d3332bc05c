// The functions of file_system.h that copy and move.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <tuple>

#include "platform/system/atomic_file.h"
#include "platform/system/errno_keeper.h"
#include "platform/system/file_attributes.h"
#include "platform/system/file_system.h"
#include "platform/system/path_at.h"
#include "platform/system/rename.h"
#include "platform/system/temporary.h"

namespace platform {
namespace {

// Passing null offsets makes the kernel use and advance both files' own positions, so the loop
// takes over exactly where the kernel stopped.
bool copyContent(File& source, File& target) {
  // The kernel copies what it can, sharing blocks where the volume allows; the loop does the rest.
  constexpr size_t kKernelChunk = size_t{1} << 30;
  // An error ends this loop just as the end of the file does. It is not reported here: the reads
  // and writes below finish the job or meet the lasting fault themselves.
  while (::copy_file_range(source.descriptor(), nullptr, target.descriptor(), nullptr, kKernelChunk, 0) > 0) {
  }
  constexpr size_t kBufferSize = 128 * 1024;
  std::vector<char> buffer(kBufferSize);
  // `read` gives 0 only at the end of the file, which is success. An empty result means a read
  // error, ends the loop and leads to the false below.
  while (const auto count = source.read(buffer.data(), buffer.size())) {
    if (*count == 0) return true;
    if (!target.write(buffer.data(), *count)) return false;
  }
  return false;
}

/// The rights of a group mean little for another one. But a folder may hand its own group to all that it holds.
void copyGroup(const File& source, File& target, const std::string& folder) {
  struct stat status {};
  const auto ofFolder = fileStatus(folder);
  // In a folder with the set-group-ID bit the new file already has the folder's group, and keeps
  // it.
  if (::fstat(source.descriptor(), &status) == 0 && ofFolder && (ofFolder->permissions & S_ISGID) == 0) {
    // An owner of -1 leaves the owner alone. Only members of a group may give a file to it, so a
    // refusal is normal and ignored.
    std::ignore = ::fchown(target.descriptor(), static_cast<uid_t>(-1), status.st_gid);
  }
}

/// As far as the target's file system goes along.
void copyMetadata(const File& source, const FileStatus& status, File& target) {
  // Attributes go before the rights: once a read-only source has made the target read-only too,
  // its owner could no longer set "user." attributes.
  copyUserAttributes(source, target);
  copyAccessRights(source, target);
  const timespec times[] = {{status.accessed.seconds, status.accessed.nanoseconds},
                            {status.modified.seconds, status.modified.nanoseconds}};
  ::futimens(target.descriptor(), times);
}

// The link's text is copied as it stands, so a relative link is resolved from its new place.
// `readlinkat` writes no terminator; the zeros that fill the buffer provide it.
bool copyLink(const std::string& source, const std::string& target) {
  const PathAt from(source);
  const PathAt to(target);
  std::string content(PATH_MAX, '\0');
  return ::readlinkat(from.folder(), from.name(), content.data(), content.size()) >= 0 &&
         ::symlinkat(content.c_str(), to.folder(), to.name()) == 0;
}

// Runs after the folder has been filled, since a read-only source would otherwise lock the copy
// against its own entries. Rights of 0555 end up as 0755.
void copyFolderRights(const std::string& source, const std::string& target) {
  const auto open = [](const std::string& path) {
    const PathAt at(path);
    return File(::openat(at.folder(), at.name(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  };
  const File from = open(source);
  File to = open(target);
  if (from && to) copyAccessRights(from, to);
  // The owner needs to write to a folder to rename it.
  if (const auto status = fileStatus(target)) setPermissions(target, status->permissions | S_IRWXU);
}

// Links are recreated and not followed, so a link back to a parent folder cannot cause endless
// recursion.
bool copyTree(const std::string& source, const std::string& target) {
  const auto status = fileStatus(source, Links::kKeep);
  if (!status) return false;
  if (status->kind == FileKind::kLink) return copyLink(source, target);
  if (status->kind != FileKind::kFolder) {
    // A file under somebody's exclusive lock may be changing, so it fails the whole tree with
    // EBUSY.
    return isFileHeld(source) ? failWith(EBUSY) : copyFile(source, target, Existing::kKeep);
  }
  const auto names = listFolder(source);
  const auto copyEntry = [&](const std::string& name) {
    return copyTree(joinPath(source, name), joinPath(target, name));
  };
  // The first entry that fails stops the copy, and what was copied until then stays in `target`.
  if (!names || !createFolder(target) || !std::ranges::all_of(*names, copyEntry)) return false;
  copyFolderRights(source, target);
  // Comes last, because each entry created inside sets the folder's modification time anew.
  setFileTimes(target, status->modified, status->accessed);
  return true;
}

/// The source goes only after its whole copy is durably in place.
bool moveAcrossVolumes(const std::string& source, const std::string& target, Existing existing) {
  if (existing == Existing::kKeep && !isMissing(target, Links::kKeep)) return false;
  // Staging beside the target puts the copy on the target's volume, where the rename that failed
  // with EXDEV for the source can work. Nobody sees a half-copied tree under the final name.
  const TemporaryFolder staging(".folionix-", parentPath(target));
  if (!staging) return false;
  const std::string copy = joinPath(staging.path(), "copy");
  if (!copyTree(source, copy) || !renamePath(copy, target, existing)) return false;
  syncFolder(parentPath(target));
  // When this fails, the move reports failure although the target is complete, and the rest of the
  // source remains.
  return removeTree(source);
}

}  // namespace

// Whoever got the draft from `CopyDraft::reserve` cannot pass `kKeep`, since the empty file made
// there already takes the name.
bool copyFile(const std::string& source, const std::string& target, Existing existing, CopyDraft draft) {
  const auto status = fileStatus(source);
  File input = File::open(source, FileAccess::kRead);
  if (!status || !input) return false;
  if (existing == Existing::kKeep && !isMissing(target, Links::kKeep)) return false;
  // Compares the files and not the paths, so a hard link or a symbolic link to the source is
  // recognised too.
  if (const auto old = fileStatus(target); old && old->isSameFile(*status)) return failWith(EINVAL);

  if (!draft) draft = CopyDraft(target);
  AtomicFile output(target, FilePrivacy::kOwnerOnly, std::move(draft));
  if (!output || !copyContent(input, output.file())) return false;
  copyGroup(input, output.file(), parentPath(target));
  copyMetadata(input, *status, output.file());
  return existing == Existing::kKeep ? output.commitAsNew() : output.commit();
}

// Only EXDEV leads to copying. Any other reason for the failed rename is left in `errno` for the
// caller.
bool movePath(const std::string& source, const std::string& target, Existing existing) {
  if (renamePath(source, target, existing)) return true;
  return errno == EXDEV && moveAcrossVolumes(source, target, existing);
}

}  // namespace platform
