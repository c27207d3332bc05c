/*
 * Turns the `errno` of a failed file operation into a reported error. `failFileOperation` must be
 * called before anything else changes `errno`; a stale handle is told apart first, and codes
 * without a match give the caller's fallback.
 */
#include "base/file/file_error.h"

#include <cerrno>

#include "base/file/path.h"
#include "platform/system/file_system.h"

namespace {

Error errorFor(int reason, Error fallback, const CXString& path) {
  switch (reason) {
    case ENOENT:
      // If the parent folder is there, only the file is missing; otherwise the path itself is
      // wrong.
      return platform::isFolder(platform::parentPath(nativePath(path))) ? Error::kFileNotFound : Error::kPathNotFound;
    case ENOTDIR:
      return Error::kPathNotFound;
    case EMFILE:
    case ENFILE:
      return Error::kTooManyOpenFiles;
    case EACCES:
    case EPERM:
      return Error::kFileAccessDenied;
    case EEXIST:
      return Error::kFileExists;
    case EROFS:
      return Error::kVolumeLocked;
    case ENOSPC:
    case EDQUOT:
      return Error::kDiskFull;
    default:
      return fallback;
  }
}

}  // namespace

bool failFileOperation(Error fallback, const CXString& path) {
  const ErrorParameter parameter = path.isEmpty() ? ErrorParameter() : ErrorParameter(path);
  if (errno == ESTALE) return fail(FileError::kHasChanged, parameter);
  return fail(errorFor(errno, fallback, path), parameter);
}
