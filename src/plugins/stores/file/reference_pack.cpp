#include "plugins/stores/file/reference_pack.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/file/path.h"
#include "base/security/md5.h"
#include "platform/media/recording_moment.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/store/document_origin.h"

using namespace reference_key;

namespace {

/// The outermost share comes first.
Pack listSharesOf(const std::string& path, Shares shares) {
  std::erase_if(shares, [&](const auto& share) { return !platform::pathBelow(path, share.folder); });
  if (shares.empty()) return {};
  const auto outermost = std::ranges::min_element(shares, {}, [](const auto& share) { return share.folder.size(); });
  std::rotate(shares.begin(), outermost, outermost + 1);

  Pack list = Pack::list();
  for (const platform::Share& share : shares) {
    Pack item = Pack::record();
    item.putString(kShareName, CXString(share.name).view());
    item.putString(kShareFolder, CXString(share.folder == "/" ? "" : share.folder).view());
    list.appendPack(item);
  }
  return list;
}

CXString readPath(PackView pack, FourCC key) {
  std::u16string path = pack.getString(key).value_or(u"");
  if (!path.starts_with(u'/')) std::ranges::replace(path, u'\\', u'/');
  return path;
}

FourCC keyOf(MediumKind kind) {
  if (kind == MediumKind::kCard) return kVolumeUUID;
  return kind == MediumKind::kDisk ? kDiskNumber : kDriveName;
}

MediumKind kindIn(PackView pack) {
  if (pack.has(kDiskNumber)) return MediumKind::kDisk;
  return pack.has(kDriveName) ? MediumKind::kDrive : MediumKind::kCard;
}

CXString pathBelowRoot(const CXString& localPath, const CXString& volumeRoot) {
  return localPath.view().substr(localPath.startsWith(volumeRoot) ? volumeRoot.length() : 0);
}

/// 0 for a file without one.
int64_t digestOf(const std::string& moment) {
  return moment.empty() ? 0 : loadValue<int64_t>(md5Of(bytesOf(moment)).data(), ByteOrder::kBig);
}

}  // namespace

bool isRemovable(DriveType type) { return type == DriveType::kRemovable || type == DriveType::kOptical; }

std::string placeOnMedium(const Volume& medium, const std::string& realPath) {
  std::string place = medium.pathOnMedium(realPath);
  return place.empty() ? "/" : place;
}

FileOnMedium describeOnMedium(const std::string& path, const VolumeTable& volumes, NamedDisks disks) {
  const auto isNamed = [&](const Volume& volume) {
    return isRemovable(volume.type) || disks != NamedDisks::kRemovable;
  };
  if (std::ranges::none_of(volumes.volumes, isNamed)) return {};
  const std::string real = platform::realPath(path).value_or(path);
  const Volume& volume = volumes.diskOf(real);
  const auto file = isNamed(volume) ? platform::fileStatus(path) : std::nullopt;
  // Whatever comes into a folder or leaves it, the disk tells which one it is.
  const bool isFolderOnDisk = file && file->kind == platform::FileKind::kFolder && disks == NamedDisks::kAll &&
                              volume.type == DriveType::kFixed;
  if (!file || (file->kind != platform::FileKind::kRegular && !isFolderOnDisk)) return {};
  const bool isOfOneComputer = volume.type != DriveType::kFixed || disks == NamedDisks::kAllOfOneComputer;
  const MediumKind kind = isRemovable(volume.type) ? MediumKind::kCard
                          : isOfOneComputer        ? MediumKind::kDrive
                                                   : MediumKind::kDisk;
  return {volume.uuid, placeOnMedium(volume, real), file->modified.seconds, static_cast<int64_t>(file->size), kind};
}

std::string timeOfContents(const std::string& path) {
  const auto file = platform::fileStatus(path);
  if (!file || file->kind != platform::FileKind::kRegular) return {};
  return std::to_string(file->modified.seconds) + ' ' + std::to_string(file->modified.nanoseconds) + ' ';
}

Pack BuildReferencePack(const std::string& path, const VolumeTable& volumes, NamedDisks disks,
                        const FileReference* former) {
  const Volume& volume = volumes.volumeOf(path);
  const auto networkName = path.starts_with("//") ? CXString(path) : volumes.LocalPathToUNCPath(path);
  const PathParts parts = networkName ? cruSplitPath_Unicode(*networkName) : PathParts();
  const auto type = static_cast<uint8_t>(networkName ? DriveType::kRemote : volume.type);
  const Pack shares = listSharesOf(path, volumes.shares);
  const FileOnMedium onMedium = describeOnMedium(path, volumes, disks);

  const CXString root = volume.root == "/" ? "" : volume.root;
  const std::string diskRoot =
      platform::isFolder(path) ? volumes.diskOf(platform::realPath(path).value_or(path)).root : "/";
  const std::string moment = onMedium.isNoted() ? media::photoMomentOf(path) : std::string();
  const std::string recorded = onMedium.isNoted() && moment.empty() ? media::recordingMomentOf(path) : std::string();
  // A catalog's folders are known by it when they have moved.
  const bool isFolder = disks != NamedDisks::kRemovable && platform::isFolder(path);
  const std::string identity = onMedium.isNoted() || isFolder ? platform::lastingIdentityOnDisk(path) : std::string();
  // Whoever writes into the file meanwhile gives it another time.
  std::string contents = onMedium.isNoted() ? timeOfContents(path) : std::string();
  // Programs that write tags into songs and photos may keep the time.
  const bool isOnlyMoved = former && former->localPath != CXString(path) && !identity.empty() &&
                           platform::takesLongToMark(path, onMedium.size) && former->identity == identity &&
                           former->onMedium.size == onMedium.size && !contents.empty() &&
                           former->contents.starts_with(contents);
  if (isOnlyMoved) {
    contents = former->contents;
  } else if (!contents.empty()) {
    contents += platform::contentsOnDisk(path);
  }
  const bool isPlainPath = onMedium.path == pathBelowRoot(path, root);

  Pack pack = Pack::record();
  const auto putText = [&](FourCC key, const CXString& text) {
    return text.isEmpty() || pack.putString(key, text.view());
  };
  const bool built =
      pack.putBytes(kDriveType, {&type, 1}) && putText(kLocalPath, path) &&
      putText(kNetworkName, networkName.value_or("")) && putText(kServer, parts.server) &&
      putText(kVolumeLabel, networkName ? parts.share : volume.label) && (!shares || pack.putPack(kShares, shares)) &&
      putText(kVolumeRoot, root) && putText(kDiskRoot, diskRoot == "/" ? "" : diskRoot) &&
      putText(keyOf(onMedium.kind), onMedium.uuid) && (isPlainPath || putText(kPathOnMedium, onMedium.path)) &&
      (!onMedium.isNoted() ||
       (pack.putInt64(kFileModified, onMedium.modified) && pack.putInt64(kFileSize, onMedium.size) &&
        pack.putInt64(kMoment, digestOf(moment)) && (moment.empty() || pack.putBytes(kTaken, bytesOf(moment))) &&
        (recorded.empty() || pack.putBytes(kRecorded, bytesOf(recorded))) &&
        (!mayTellOrigin(path) || pack.putBytes(kOrigin, bytesOf(documentOriginOf(path)))))) &&
      (identity.empty() || pack.putBytes(kIdentity, bytesOf(identity))) &&
      (contents.empty() || pack.putBytes(kContents, bytesOf(contents)));
  return built ? std::move(pack) : Pack();
}

Pack withOwnersPlace(PackView former, PackView present) {
  const FileReference known(former);
  const FileReference file(present);
  const bool isOwners = known.isOfOwner();
  if (file.driveType != DriveType::kRemote || file.isOfOwner() || (!isOwners && known.ownersPath.isEmpty())) return {};
  const auto nameOf = [](const CXString& server) {
    return CXString(server.view().substr(0, server.view().find(u'.')));
  };
  const CXString shareName = cruSplitPath_Unicode(file.networkName).share;
  const bool isSameServer = file.networkName.isEmpty()
                                ? known.onMedium.uuid == file.onMedium.uuid
                                : nameOf(known.server).equals(nameOf(file.server), kCompareIgnoreCase);
  std::string folder;
  for (const PackItem& share : former[kShares]) {
    const CXString name(share.value.getString(kShareName).value_or(u""));
    if (isSameServer && name.equals(shareName, kCompareIgnoreCase)) {
      folder = nativePath(readPath(share.value, kShareFolder));
    }
  }
  if (folder.empty()) {
    // The folder may have been shared since, or be reached by another name or address of its computer. Who moves the
    // file to a server has another one there.
    const std::string path = nativePath(isOwners ? known.localPath : known.ownersPath);
    const std::string below = file.pathOnShare(shareName);
    const std::string_view number = std::string_view(known.identity).substr(0, known.identity.find(' ') + 1);
    const bool isBelowFolder = !below.empty() && path != below && path.ends_with(below);
    if (!isBelowFolder || number.empty() || !file.identity.starts_with(number)) return {};
    folder = path.substr(0, path.size() - below.size());
  }
  const CXString& disk = isOwners ? known.onMedium.uuid : known.ownersDisk;
  Pack completed = Pack::copyOf(present);
  const bool isKept = completed.putPack(kShares, listSharesOf(folder, {{shareName.toUtf8(), folder}})) &&
                      (disk.isEmpty() || completed.putString(kOwnersDisk, disk.view()));
  return isKept ? std::move(completed) : Pack();
}

std::string FileReference::pathOnShare(const CXString& share) const {
  const bool isNamed = !networkName.isEmpty();
  const std::string root = nativePath(isNamed ? CXString(u"//" + server + u'/' + share) : volumeRoot);
  const std::string path = nativePath(isNamed ? networkName : localPath);
  return std::string(platform::pathBelow(path, root).value_or(""));
}

bool FileReference::isOnFixedDisk() const {
  // Others note where they have mounted the share. Former versions may not have done so.
  const bool isOfPresentVersion = onMedium.kind != MediumKind::kCard || !identity.empty();
  const bool isShared = driveType == DriveType::kRemote && !networkName.isEmpty() && volumeRoot.isEmpty() &&
                        localPath != networkName && isOfPresentVersion;
  return driveType == DriveType::kFixed || isShared;
}

bool FileReference::isOfOwner() const {
  return isOnFixedDisk() || (onMedium.isNoted() && onMedium.kind == MediumKind::kCard);
}

bool FileReference::isOfMoment(const std::string& present, media::Clocks clocks) const {
  return digestOf(present) == moment.value_or(0) || media::areOfOneMoment(taken, present, clocks);
}

std::optional<bool> FileReference::isOfRecording(const std::string& path, media::Clocks clocks) const {
  const std::string present = recorded.empty() ? std::string() : media::recordingMomentOf(path);
  return present.empty() ? std::nullopt : std::optional(media::areOfOneMoment(recorded, present, clocks));
}

FileReference::FileReference(PackView pack)
    : driveType(static_cast<DriveType>(pack[kDriveType].as<uint8_t>().value_or(0))),
      localPath(readPath(pack, kLocalPath)),
      networkName(readPath(pack, kNetworkName)),
      server(pack.getString(kServer).value_or(u"")),
      volumeLabel(pack.getString(kVolumeLabel).value_or(u"")),
      volumeRoot(readPath(pack, kVolumeRoot)),
      diskRoot(readPath(pack, kDiskRoot)),
      onMedium{pack.getString(keyOf(kindIn(pack))).value_or(u""), pack.getString(kPathOnMedium).value_or(u""),
               pack.getInt64(kFileModified).value_or(0), pack.getInt64(kFileSize).value_or(FileOnMedium::kUnknownSize),
               kindIn(pack)},
      moment(pack.getInt64(kMoment)),
      taken(pack[kTaken].data().begin(), pack[kTaken].data().end()),
      recorded(pack[kRecorded].data().begin(), pack[kRecorded].data().end()),
      origin(pack[kOrigin].data().begin(), pack[kOrigin].data().end()),
      identity(pack[kIdentity].data().begin(), pack[kIdentity].data().end()),
      contents(pack[kContents].data().begin(), pack[kContents].data().end()),
      ownersDisk(pack.getString(kOwnersDisk).value_or(u"")),
      inAssetsFolder(pack.getBool(kInAssetsFolder).value_or(false)) {
  nameShare();
  if (pack.has(kFileModified) && onMedium.path.isEmpty()) onMedium.path = pathBelowRoot(localPath, volumeRoot);
  const size_t afterSeconds = contents.find(' ') + 1;
  const std::string_view mark = std::string_view(contents).substr(contents.find(' ', afterSeconds) + 1);
  if (!platform::tellsAllContents(mark, nativePath(localPath))) formerContents = std::exchange(contents, {});
  // Without a label, the share's folders would be looked for on any volume.
  if (volumeLabel.isEmpty() && !networkName.isEmpty()) volumeLabel = cruSplitPath_Unicode(networkName).share;
  for (const PackItem& share : pack[kShares]) {
    const CXString folder = readPath(share.value, kShareFolder);
    const CXString name(share.value.getString(kShareName).value_or(u""));
    if (folder.startsWith("/") && !platform::pathBelow(nativePath(localPath), nativePath(folder))) {
      if (const std::string below = pathOnShare(name); !below.empty()) ownersPath = folder + CXString(below);
    } else if (folder.length() <= localPath.length()) {
      otherNetworkNames.push_back(u"//" + server + u'/' + name + localPath.view().substr(folder.length()));
    }
  }
}

/// Former versions knew a share also by who had logged on to it, or only by the desktop's folder for it.
void FileReference::nameShare() {
  if (driveType != DriveType::kRemote || !networkName.isEmpty()) return;
  onMedium.uuid = platform::withoutUser(onMedium.uuid.toUtf8());
  const std::string below = volumeRoot.isEmpty() ? "" : nativePath(pathBelowRoot(localPath, volumeRoot));
  const std::string folder = below.substr(0, below.find('/', 1));
  const std::string source = platform::sourceOfDesktop(platform::fileName(folder));
  if (source.empty()) return;
  if (source.starts_with("//")) {
    networkName = source + below.substr(folder.size());
    const PathParts parts = cruSplitPath_Unicode(networkName);
    server = parts.server;
    volumeLabel = parts.share;
  }
  volumeRoot += folder;
  if (!onMedium.uuid.isEmpty()) onMedium.uuid = source;
  onMedium.path = pathBelowRoot(onMedium.path, folder);
}

std::vector<CXString> FileReference::namesOnVolume() const {
  std::u16string_view path = networkName.isEmpty() ? localPath.view() : networkName.view();
  size_t leading = path.starts_with(u"//") ? 2 : path.starts_with(u'/') ? 0 : 1;  // Server and share, or a drive.
  if (path.starts_with(volumeRoot.view())) path.remove_prefix(volumeRoot.view().size());

  std::vector<CXString> names;
  for (const auto part : std::views::split(path, u'/')) {
    if (part.empty()) continue;
    if (leading > 0) {
      --leading;
    } else {
      names.emplace_back(std::u16string_view(part.begin(), part.end()));
    }
  }
  return names;
}
