/*
 * Finds the volume that a path lies on and translates between local paths and network names, in
 * both directions. Drive type and volume information come from the mount under the resolved path.
 * Names are built from mount sources and from a list of shares, which the caller hands in or the
 * platform supplies. A canonical name prefers the server of a mounted SMB share over a share of
 * this machine.
 */
#include "base/file/volumes.h"

#include "base/file/path.h"
#include "base/system/host.h"
#include "platform/system/accounts.h"
#include "platform/system/file_system.h"

namespace {

bool isNetworkName(const CXString& path) { return path.view().starts_with(u"//"); }

std::optional<platform::Mount> mountOfExisting(const CXString& path) {
  // Links are resolved first, so a link counts for the volume of its target.
  const auto real = platform::realPath(nativePath(path));
  return real ? platform::mountOf(*real) : std::nullopt;
}

}  // namespace

CXString GetLocalComputerName() {
  const std::string host = platform::hostName();
  return host.substr(0, host.find('.'));
}

bool fsuIsThisComputer(const CXString& server) {
  const CXString name = server.view().substr(0, server.view().find(u'.'));
  // The name is compared without its domain, but the address whole, since a cut at its first dot
  // would destroy it.
  return name.equals(GetLocalComputerName(), kCompareIgnoreCase) || oneIsLocalAddress(server);
}

DriveType GetDriveType_Unicode(const CXString& path) {
  if (!platform::exists(nativePath(path))) return DriveType::kNoRoot;
  const auto mount = mountOfExisting(path);
  if (!mount) return DriveType::kUnknown;
  if (mount->isNetwork()) return DriveType::kRemote;
  if (mount->isOptical()) return DriveType::kOptical;
  if (mount->isMemory()) return DriveType::kMemory;
  return mount->isRemovable() ? DriveType::kRemovable : DriveType::kFixed;
}

bool GetVolumeInformation_Unicode(const CXString& path, VolumeInformation* information) {
  const auto mount = mountOfExisting(path);
  const auto status = platform::fileStatus(nativePath(path));
  if (!mount || !status) return false;
  *information = {
      .label = mount->folder == "/" ? CXString(kRootVolumeLabel) : CXString(platform::fileName(mount->folder)),
      .root = mount->folder,
      .fileSystem = mount->type,
      .serialNumber = static_cast<uint32_t>(status->device)};
  return true;
}

bool GetDiskFreeSpace_Unicode(const CXString& path, uint64_t* freeBytes) {
  const auto space = platform::freeSpace(nativePath(path));
  if (space) *freeBytes = *space;
  return space.has_value();
}

bool ofiGetUniversalName(const CXString& path, CXString* networkName) {
  if (isNetworkName(path)) {
    *networkName = path;
    return true;
  }
  const std::string absolute = platform::absolutePath(nativePath(path));
  const auto mount = platform::mountOf(absolute);
  if (!mount || !mount->isSmb()) return false;
  *networkName = CXString(mount->source) + *platform::pathBelow(absolute, mount->folder);
  return true;
}

bool fsuGetIndWinShare(const CXString& path, size_t index, CXString* shareName, CXString* shareFolder,
                       const Shares& shares) {
  const std::string native = nativePath(path);
  for (const platform::Share& share : shares) {
    // The index counts down only at shares that hold the path, as || stops early at the others.
    // With index 1 the first match lowers it to 0 and is skipped, and the second is returned.
    if (!platform::pathBelow(native, share.folder) || index-- > 0) continue;
    *shareName = share.name;
    *shareFolder = share.folder;
    return true;
  }
  return false;
}

bool fsuUNCToLocalPathUnicode(const CXString& networkName, CXString* localPath, const Shares& shares) {
  // With a share Docs at "/d", "//mac/Docs/a/f" becomes "/d/a/f". Empty folders or file add no
  // separator, so "//mac/Docs" gives "/d" itself.
  const PathParts parts = cruSplitPath_Unicode(networkName);
  if (!parts.isUNC || !fsuIsThisComputer(parts.server)) return false;
  for (const platform::Share& share : shares) {
    if (!parts.share.equals(share.name, kCompareIgnoreCase)) continue;
    *localPath = ofiAppendFileOrFolder(ofiAppendFileOrFolder(share.folder, parts.folders), parts.file);
    return true;
  }
  return false;
}

bool fsuUNCToLocalPath(const char* networkName, char* buffer, size_t size) {
  CXString localPath;
  return fsuUNCToLocalPathUnicode(networkName, &localPath) && localPath.getAsUTF8(buffer, size);
}

std::optional<CXString> ownNetworkName(const std::string& path, const Shares& shares) {
  const platform::Share* outermost = nullptr;
  for (const platform::Share& share : shares) {
    // Folders that hold the same path lie within each other, so the shortest is the outermost.
    // With "/a" shared as A and "/a/b" as B, "/a/b/f" is named "//mac/A/b/f". Of equal folders the
    // first listed stays.
    const bool isFurtherOut = !outermost || share.folder.size() < outermost->folder.size();
    if (isFurtherOut && platform::pathBelow(path, share.folder)) outermost = &share;
  }
  const CXString computer = GetLocalComputerName();
  if (!outermost || computer.isEmpty()) return std::nullopt;
  return u"//" + computer + u'/' + outermost->name + *platform::pathBelow(path, outermost->folder);
}

CXString fsuGetCanonicalPathname(const CXString& path, const Shares& shares) {
  if (CXString networkName; ofiGetUniversalName(path, &networkName)) return networkName;
  return ownNetworkName(nativePath(path), shares).value_or(path);
}

std::string nativeLocalPath(const CXString& path) {
  CXString localPath;
  // The default list of shares is fetched only when the call is made, so a local path costs no
  // query. A network name of another machine passes through as it stands.
  return nativePath(isNetworkName(path) && fsuUNCToLocalPathUnicode(path, &localPath) ? localPath : path);
}
