/*
 * Answers questions about a volume by passing its root path to the system; a number other than
 * kRoot has an empty path, which leads to the fallback answers.
 */
#include "framework/files/volume.h"

#include <sys/statvfs.h>

#include "base/file/path.h"
#include "framework/files/file_system.h"
#include "framework/graphics/icon.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"

void ZT_Volume::GetDisplayName(std::string& name) const {
  name = Root().empty() ? "" : CXString(kRootVolumeLabel).toUtf8();
}

ZT_Icon* ZT_Volume::GetIcon() const { return new ZT_Icon(ZT_FileSystem::GetSmallIcon_Win(ZT_FileSpec(Root(), true))); }

uint64_t ZT_Volume::GetVolumeSize() const {
  struct statvfs status {};
  // Blocks are counted in units of f_frsize, and widening first keeps the product in 64 bits. An
  // empty root makes statvfs fail, which gives 0.
  return statvfs(Root().c_str(), &status) == 0 ? uint64_t{status.f_blocks} * status.f_frsize : 0;
}

uint64_t ZT_Volume::GetVolumeFreeSpace() const { return Root().empty() ? 0 : platform::freeSpace(Root()).value_or(0); }

bool ZT_Volume::IsRemote() const {
  const auto mount = Root().empty() ? std::nullopt : platform::mountOf(Root());
  return mount && mount->isNetwork();
}

bool ZT_Volume::IsWriteable() const {
  const auto mount = Root().empty() ? std::nullopt : platform::mountOf(Root());
  // Only a mount known to be optical answers false; an unknown mount or an empty root counts as
  // writeable.
  return !mount || !mount->isOptical();
}
