/*
 * Renames through PathAt pairs, so long paths work, after settling what happens to an existing
 * target.
 */
#include "platform/system/rename.h"

#include <fcntl.h>

#include <cstdio>

#include "platform/system/errno_keeper.h"
#include "platform/system/path_at.h"

namespace platform {

bool renamePath(const std::string& source, const std::string& target, Existing existing) {
  const PathAt from(source);
  const PathAt to(target);
  if (existing == Existing::kKeep) {
    // The kernel checks and renames in one step, so no target can appear in between.
    if (::renameat2(from.folder(), from.name(), to.folder(), to.name(), RENAME_NOREPLACE) == 0) return true;
    // Network file systems do not know the flag.
    if (errno != EINVAL && errno != ENOSYS) return false;
    // The plain rename below would replace a target.
    if (!isMissing(target, Links::kKeep)) return false;
  } else if (isFileHeld(target)) {
    return failWith(EBUSY);
  }
  return ::renameat(from.folder(), from.name(), to.folder(), to.name()) == 0;
}

}  // namespace platform
