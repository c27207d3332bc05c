// How a backup is known: by the name of its file, as it is a whole catalog.
#pragma once

#include "interfaces/values/file_ref.h"

inline constexpr char16_t kBackupExtension[] = u"bak";

/// `file` may be null.
inline bool isBackup(IFileRef* file) {
  CXString path;
  return file && SUCCEEDED(file->getPath(&path)) &&
         path.endsWith(CXString(u".") + kBackupExtension, kCompareIgnoreCase);
}
