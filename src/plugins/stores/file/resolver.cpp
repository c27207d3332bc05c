#include "plugins/stores/file/resolver.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <map>
#include <mutex>
#include <utility>

#include "base/file/path.h"
#include "platform/gui/composed_text.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "plugins/stores/file/name_mapping.h"

namespace {

using Path = std::optional<std::string>;

constexpr int64_t kCoarsestTime = 2;  // FAT counts in steps of two seconds.

/// Where cameras write. They name their files anew from 1 on once a card is empty, and edit none.
bool isFolderOfCamera(const CXString& pathOnMedium) {
  constexpr std::u16string_view kFolders[] = {u"/DCIM/", u"/PRIVATE/AVCHD/", u"/PRIVATE/M4ROOT/"};
  return std::ranges::any_of(kFolders, [&](std::u16string_view folder) {
    return CXString(pathOnMedium.view().substr(0, folder.size())).equals(folder, kCompareIgnoreCase);
  });
}

/// For references of former versions, which note only the time of the file. Until a photo is edited, that is when it
/// was taken.
bool wasTakenAt(const std::string& path, int64_t time) {
  constexpr int64_t kSlowestCamera = 5;  // Seconds, until it has written the file.
  std::tm taken{.tm_isdst = -1};
  return ::strptime(media::photoMomentOf(path).c_str(), "%Y:%m:%d %H:%M:%S", &taken) &&
         platform::isOtherTimeZone(std::abs(std::mktime(&taken) - time), kSlowestCamera);
}

/// Whether a folder only holds the place for a disk that is away.
bool isBareMountPoint(const FileReference& reference, const VolumeTable& volumes, const std::string& folder) {
  const std::string root = nativePath(reference.diskRoot.isEmpty() ? reference.volumeRoot : reference.diskRoot);
  if (root.empty() || !platform::pathBelow(platform::realPath(folder).value_or(folder), root) ||
      std::ranges::count(volumes.volumes, root, &Volume::root) > 0 ||
      std::ranges::count(volumes.fixedDisks, root, &Volume::root) > 0) {
    return false;
  }
  const auto names = platform::listFolder(folder);
  return names && names->empty();
}

/// Desktops show network shares as folders of one mount, but only while they are open.
bool isOnClosedShare(const FileReference& reference, const VolumeTable& volumes) {
  const auto desktop = std::ranges::find(volumes.volumes, "gvfsd-fuse", &Volume::uuid);
  if (desktop == volumes.volumes.end() || volumes.UNCPathToLocalPath(reference.networkName)) return false;
  const CXString& drive = reference.onMedium.uuid;
  const bool isThere = reference.onMedium.isNoted() && drive == desktop->uuid;
  if (!isThere && !drive.isEmpty() && std::ranges::count(volumes.volumes, drive, &Volume::uuid) > 0) return false;
  const std::string path =
      isThere ? desktop->root + nativePath(reference.onMedium.path) : nativePath(reference.localPath);
  const auto below = platform::pathBelow(path, desktop->root);
  return below && platform::isMissing(desktop->root + std::string(below->substr(0, below->find('/', 1))));
}

/// Whether a share's folder is only the place for the file's disk, which isn't mounted: empty, and unchanged since the
/// file has come. Whoever takes the last letter out of a scanner's folder changes that.
bool lacksDisk(const FileReference& reference, const std::string& folder) {
  std::error_code missing;
  if (!std::filesystem::is_empty(folder, missing)) return static_cast<bool>(missing);
  const auto status = platform::fileStatus(folder);
  const auto born = platform::birthIn(reference.identity);
  return !status || status->modified.seconds < born.value_or(reference.onMedium.modified);
}

/// The place of a file that others have cataloged on a share, on the disk that this computer has shared until then.
Path placeOnOwnersDisk(const FileReference& reference, const VolumeTable& volumes) {
  if (reference.ownersDisk.isEmpty() || reference.ownersPath.isEmpty() ||
      volumes.UNCPathToLocalPath(reference.networkName)) {
    return std::nullopt;
  }
  std::string path = nativePath(reference.ownersPath);
  // The file may have gone, but not its disk.
  const std::string folder = platform::parentPath(path);
  const bool isThere = volumes.diskOf(platform::realPath(folder).value_or(folder)).uuid == reference.ownersDisk;
  return isThere ? Path(std::move(path)) : std::nullopt;
}

/// People who work on the computer that shares a disk, and others who reach it over the network, know it by its share.
/// That doesn't tell which card is in a drive, nor on its own computer whether another disk has got the place.
bool hasItsShareHere(const FileReference& reference, const VolumeTable& volumes) {
  const auto path =
      reference.onMedium.kind == MediumKind::kCard ? std::nullopt : volumes.UNCPathToLocalPath(reference.networkName);
  if (!path) return false;
  const Volume& disk = volumes.diskOf(*path);
  Path share;
  if (disk.type == DriveType::kRemote) share = disk.root;
  if (disk.type == DriveType::kFixed) share = volumes.UNCPathToLocalPath(reference.onMedium.uuid);
  return share && !lacksDisk(reference, *share);
}

/// Whether another disk has the folder now, as that of a new computer, or of the next one that a synchronised catalog
/// is used on. An empty one may be where the disk was mounted.
bool hasItsFolderHere(const FileReference& reference) {
  if (reference.onMedium.kind != MediumKind::kDrive || !reference.isOnFixedDisk()) return false;
  std::error_code missing;
  return !std::filesystem::is_empty(platform::parentPath(nativePath(reference.localPath)), missing) && !missing;
}

/// Whether the real path is on the very disk that held the file, and leads to its place there.
bool isOwnPlace(const FileOnMedium& known, const VolumeTable& volumes, const std::string& real) {
  const Volume& disk = volumes.diskOf(real);
  return disk.uuid == known.uuid && placeOnMedium(disk, real) == known.path;
}

/// Whether the path leads through a share to the disk of the computer that has cataloged the file there, and shares it.
bool isOwnPlaceOnShare(const FileReference& reference, const VolumeTable& volumes, const std::string& path) {
  return reference.isOnFixedDisk() && !reference.networkName.isEmpty() &&
         volumes.UNCPathToLocalPath(reference.networkName) == path;
}

/// Empty files don't tell.
bool holdsSame(const FileReference& reference, const std::string& path) {
  const bool isFormer = !reference.formerContents.empty();
  const std::string& known = isFormer ? reference.formerContents : reference.contents;
  if (reference.onMedium.size <= 0 || known.empty()) return false;
  const std::string present = isFormer ? platform::formerContentsOnDisk(path) : platform::contentsOnDisk(path);
  return !present.empty() && known.ends_with(' ' + present);
}

/// Whether the file that lies there is the one that the reference means. Names and numbers of cards don't tell, and
/// what has another time may have been edited or be another photo. In doubt it is another one, which then gets a record
/// too.
bool mayBeFile(const FileReference& reference, const VolumeTable& volumes, const std::string& path) {
  const FileOnMedium& known = reference.onMedium;
  const auto status = platform::fileStatus(path);
  if (!status || (status->kind == platform::FileKind::kFolder && isBareMountPoint(reference, volumes, path))) {
    return false;
  }
  if (!known.isNoted()) return true;
  const int64_t secondsApart = std::abs(status->modified.seconds - known.modified);
  const bool hasSameSize = known.size == FileOnMedium::kUnknownSize || std::cmp_equal(status->size, known.size);
  if (secondsApart <= kCoarsestTime && hasSameSize) return true;

  const std::string real = platform::realPath(path).value_or(path);
  const bool isOnShare = volumes.diskOf(real).type == DriveType::kRemote;
  const bool isOwn = isOwnPlace(known, volumes, real) ||
                     ((isOnShare || known.kind == MediumKind::kDisk) && isOwnPlaceOnShare(reference, volumes, path));
  if (isOwn && known.kind != MediumKind::kCard) return true;
  // Of a card's files, another disk has only copies, and most copies keep the time. Photos on a backup may be edited. A
  // share does not tell which disk it shows.
  const bool isTaken = reference.moment.value_or(0) != 0;
  if (!isOwn && !isOnShare && known.kind == MediumKind::kCard && !isTaken) return holdsSame(reference, path);
  if (const auto isOfRecording = reference.isOfRecording(path)) return *isOfRecording;
  // Some programs drop the moment when they save, but whole drives are only copied.
  const std::string moment = isTaken || (reference.moment && !isOwn) ? media::photoMomentOf(path) : std::string();
  if (!moment.empty() || (isTaken && !isOwn)) return reference.isOfMoment(moment);
  if (known.kind != MediumKind::kCard) return isOnShare || known.kind == MediumKind::kDrive;
  if (!reference.moment && wasTakenAt(path, known.modified)) return true;
  const bool isFromCamera = isDeviceOnCable(nativePath(reference.volumeRoot)) || isFolderOfCamera(known.path);
  return !isFromCamera || (hasSameSize && platform::isOtherTimeZone(secondsApart, kCoarsestTime));
}

/// The path, or else the one whose names differ from it only in having their accents apart, or not.
Path inPresentForm(const std::string& path) {
  if (platform::exists(path)) return path;
  const std::string_view name = platform::fileName(path);
  if (name.empty() || std::ranges::all_of(path, [](char unit) { return (unit & 0x80) == 0; })) return std::nullopt;
  const Path folder = inPresentForm(platform::parentPath(path));
  if (!folder) return std::nullopt;
  const std::u16string composed = gui::composedText(CXString(name));
  std::u16string apart;
  for (const char16_t character : composed) apart += gui::partsOf(character);
  for (const CXString& form : {CXString(name), CXString(composed), CXString(apart)}) {
    if (std::string found = platform::joinPath(*folder, nativePath(form)); platform::exists(found)) return found;
  }
  return std::nullopt;
}

/// The reference's file, if it lies there.
Path fileAt(const FileReference& reference, const VolumeTable& volumes, const std::string& path) {
  Path present = inPresentForm(path);
  return present && mayBeFile(reference, volumes, *present) ? present : std::nullopt;
}

Path ResolveByCandidates(const FileReference& reference, const VolumeTable& volumes, bool labelCheck) {
  const Path onShare =
      reference.networkName.isEmpty() ? std::nullopt : volumes.UNCPathToLocalPath(reference.networkName);
  std::vector<Path> candidates{onShare};

  // The local path of a file on another machine's share means nothing here, unless its owner has got another machine.
  const bool isLocal =
      reference.localPath != reference.networkName &&
      (reference.server.isEmpty() || fsuIsThisComputer(reference.server) || (!onShare && reference.isOfOwner()));
  const bool mayBeOtherDisc = labelCheck && reference.driveType == DriveType::kOptical;
  if (isLocal && !mayBeOtherDisc && reference.localPath.startsWith("/")) {
    candidates.push_back(nativePath(reference.localPath));
  }

  for (const CXString& name : reference.otherNetworkNames) candidates.push_back(volumes.UNCPathToLocalPath(name));
  for (const Path& path : candidates) {
    if (auto found = path ? fileAt(reference, volumes, *path) : std::nullopt) return found;
  }
  return std::nullopt;
}

/// The volume shows the names in that form.
std::string MapPathNames(std::string path, std::vector<CXString> names, NameForm form) {
  NameMapper mapper(form);
  for (size_t i = names.size(); i-- > 0;) names[i] = mapper.MapName(names[i], i + 1 == names.size());
  for (const CXString& name : names) path = platform::joinPath(path, nativePath(name));
  return path;
}

/// The reference holds the names in that form.
Path findByListing(std::string path, const std::vector<CXString>& names, NameForm form) {
  for (const CXString& name : names) {
    NameMapper mapper(form);
    const auto listed = platform::listFolder(path).value_or(std::vector<std::string>());
    const auto match = std::ranges::find_if(
        listed, [&](const std::string& entry) { return mapper.MapName(entry, &name == &names.back()) == name; });
    if (match == listed.end()) return std::nullopt;
    path = platform::joinPath(path, *match);
  }
  return path;
}

Path FindPathOnDrive(const Volume& volume, const std::vector<CXString>& names, NameForm form) {
  if (auto mapped = inPresentForm(MapPathNames(volume.root, names, form))) return mapped;
  return form == NameForm::kUnchanged ? std::nullopt : findByListing(volume.root, names, form);
}

bool labelsMatch(const CXString& shown, const CXString& stored, NameForm form) {
  const auto mapped = [&](const CXString& label) { return NameMapper(form).MapName(label, false); };
  return shown.equals(stored, kCompareIgnoreCase) || mapped(shown).equals(stored, kCompareIgnoreCase) ||
         shown.equals(mapped(stored), kCompareIgnoreCase);
}

/// Some references name a volume by the folder in which it was mounted.
bool isNamed(const Volume& volume, const CXString& name, NameForm form) {
  return labelsMatch(volume.label, name, form) || labelsMatch(platform::fileName(volume.root), name, form);
}

/// Where the file's place on its own medium is now, under whatever label that is mounted, and maybe more than once.
std::vector<std::string> placesOnOwnMedium(const FileReference& reference, const VolumeTable& volumes) {
  const FileOnMedium& known = reference.onMedium;
  const std::string onMedium = nativePath(known.path);
  std::vector<std::string> places;
  // The path of a reference from elsewhere may lead out of the volume.
  if (known.uuid.isEmpty() || platform::absolutePath(onMedium) != onMedium) return places;
  for (const auto* const disks : {&volumes.volumes, &volumes.fixedDisks}) {
    for (const Volume& volume : *disks) {
      const auto below = platform::pathBelow(onMedium, volume.shownFolder);
      if (known.uuid != volume.uuid || !below) continue;
      std::string path = volume.root;
      if (*below != "/") path = (path == "/" ? "" : path) + std::string(*below);
      // Another volume may be mounted over this one.
      if (&volumes.diskOf(path) == &volume) places.push_back(std::move(path));
    }
  }
  return places;
}

/// Whether an unchanged copy of the file lies there, or the file itself.
bool isUnchangedAt(const FileReference& reference, const std::string& path) {
  const FileOnMedium& known = reference.onMedium;
  const auto status = platform::fileStatus(path);
  return status && status->kind == platform::FileKind::kRegular && std::cmp_equal(status->size, known.size) &&
         (std::abs(status->modified.seconds - known.modified) <= kCoarsestTime || holdsSame(reference, path));
}

/// For a place where another file may have the same name, so that the file itself has to tell.
bool isPlainlyFile(const FileReference& reference, const VolumeTable& volumes, const std::string& path) {
  const bool isTaken = reference.moment.value_or(0) != 0;
  return isUnchangedAt(reference, path) || (isTaken && mayBeFile(reference, volumes, path));
}

/// Whether the folder around the path has unchanged copies of most that lies beside the file on its own disk. Who
/// begins anew there copies a form or a logo. Of many, some tell for all.
bool hasCopiesOfNeighbours(const std::string& path, const std::string& own) {
  constexpr int kMostCompared = 100;
  int all = 0;
  int copied = 0;
  std::error_code error;
  std::filesystem::directory_iterator entry(platform::parentPath(own), error);
  for (; !error && entry != std::filesystem::directory_iterator() && all < kMostCompared; entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    const auto original = platform::fileStatus(entry->path().string());
    const bool isNeighbour = name != platform::fileName(own) && original &&
                             original->kind == platform::FileKind::kRegular && original->size > 0;
    if (!isNeighbour) continue;
    ++all;
    const auto copy = platform::fileStatus(platform::joinPath(platform::parentPath(path), name));
    const bool isCopy = copy && !original->isSameFile(*copy) && original->size == copy->size &&
                        std::abs(original->modified.seconds - copy->modified.seconds) <= kCoarsestTime;
    if (isCopy) ++copied;
  }
  return 2 * copied > all;
}

/// A bigger disk gets the place of the former one, which people leave connected, or use for backups. What they have
/// edited on the bigger one is known by its moment, or else by what lies beside it. A backup has former versions.
bool isOnDisksSuccessor(const FileReference& reference, const std::string& path, const std::string& own) {
  if (reference.onMedium.kind == MediumKind::kCard || !reference.isOnFixedDisk()) return false;
  if (isUnchangedAt(reference, path)) return true;
  const auto status = platform::fileStatus(path);
  const bool mayBeEdited = status && status->kind == platform::FileKind::kRegular &&
                           status->modified.seconds + kCoarsestTime >= reference.onMedium.modified;
  if (!mayBeEdited || reference.isOfRecording(path) == false) return false;
  const bool isTaken = reference.moment.value_or(0) != 0;
  return isTaken ? reference.isOfMoment(media::photoMomentOf(path)) : hasCopiesOfNeighbours(path, own);
}

/// Others have cataloged the file on the share of this computer, which doesn't share it any more. Or its owner has got
/// another computer.
Path findOnOwnersDisk(const FileReference& reference, const VolumeTable& volumes) {
  if (const Path place = placeOnOwnersDisk(reference, volumes)) return fileAt(reference, volumes, *place);
  if (reference.ownersPath.isEmpty() || volumes.UNCPathToLocalPath(reference.networkName)) return std::nullopt;
  const std::string path = nativePath(reference.ownersPath);
  return isPlainlyFile(reference, volumes, path) ? Path(path) : std::nullopt;
}

/// A network drive gets another name or address, or a new one takes its place, and is mounted where it was. Another
/// office's drive may be mounted there too. Elsewhere, a share of the same name is often a backup, or the one that a
/// colleague goes on reaching by its former name.
Path findOnRenamedShare(const FileReference& reference, const VolumeTable& volumes) {
  const std::string path = nativePath(reference.localPath);
  if (reference.driveType != DriveType::kRemote || !path.starts_with('/') ||
      volumes.diskOf(path).type != DriveType::kRemote) {
    return std::nullopt;
  }
  const bool isItself = !reference.identity.empty() && platform::lastingIdentityOnDisk(path) == reference.identity;
  return isItself || isPlainlyFile(reference, volumes, path) ? Path(path) : std::nullopt;
}

/// Of what lies on a share that nobody has named for it. Where the server is away, as on a journey, each question would
/// take many seconds, so it is left alone for a while.
std::optional<platform::FileStatus> askShare(const Volume& share, const std::string& path) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::minutes kPause{1};
  static std::mutex lock;
  static std::map<std::string, Clock::time_point> silentSince;
  {
    const std::scoped_lock guard(lock);
    const auto silent = silentSince.find(share.root);
    if (silent != silentSince.end() && Clock::now() - silent->second < kPause) return std::nullopt;
  }
  const auto status = platform::fileStatus(path);
  if (!status && !platform::meansMissing(errno) && errno != EACCES) {
    const std::scoped_lock guard(lock);
    silentSince[share.root] = Clock::now();
  }
  return status;
}

/// Somebody may have shared the folder since, whose computer knew the file only by its path. Its number on that disk
/// tells it from copies. Drives without network names don't count: nothing would lead the owner back from there.
Path findOnNewShare(const FileReference& reference, const VolumeTable& volumes) {
  const FileOnMedium& known = reference.onMedium;
  const std::string local = nativePath(reference.localPath);
  const std::string number = reference.identity.substr(0, reference.identity.find(' '));
  if (!reference.isOfOwner() || number.empty() || platform::absolutePath(local) != local) return std::nullopt;
  for (const Volume& volume : volumes.volumes) {
    if (volume.networkName.empty()) continue;
    for (size_t slash = local.find('/', 1); slash != local.npos; slash = local.find('/', slash + 1)) {
      std::string path = volume.root + local.substr(slash);
      const auto status = askShare(volume, path);
      if (status && std::to_string(status->inode) == number && std::cmp_equal(status->size, known.size) &&
          status->modified.seconds == known.modified) {
        return path;
      }
    }
  }
  return std::nullopt;
}

Path findAmong(const FileReference& reference, const VolumeTable& volumes, const std::vector<std::string>& places) {
  // The user may have chosen one of them, or a link.
  const std::string chosen = nativePath(reference.localPath);
  const auto real = places.empty() ? std::nullopt : platform::realPath(chosen);
  const bool isOwn = real && isOwnPlace(reference.onMedium, volumes, *real);
  if (real && (isOwn ? mayBeFile(reference, volumes, chosen) : isOnDisksSuccessor(reference, chosen, places.front()))) {
    return chosen;
  }
  for (const std::string& place : places) {
    if (auto found = fileAt(reference, volumes, place)) return found;
  }
  return std::nullopt;
}

Path ResolveByVolumeSearch(const FileReference& reference, const VolumeTable& volumes) {
  const std::vector<CXString> names = reference.namesOnVolume();
  if (std::ranges::count(names, CXString("..")) > 0 || (names.empty() && reference.volumeLabel.isEmpty())) {
    return std::nullopt;
  }
  for (const NameForm form : std::span(kAllNameForms).first(reference.driveType == DriveType::kOptical ? 5 : 1)) {
    for (const Volume& volume : volumes.volumes) {
      if (reference.driveType != DriveType::kUnknown && volume.type != reference.driveType) continue;
      if (!reference.volumeLabel.isEmpty() && !isNamed(volume, reference.volumeLabel, form)) continue;
      if (auto path = FindPathOnDrive(volume, names, form); path && mayBeFile(reference, volumes, *path)) return path;
    }
  }
  return std::nullopt;
}

}  // namespace

Path ResolveReference(const FileReference& reference, const VolumeTable& volumes, bool labelCheck) {
  const std::vector<std::string> places = placesOnOwnMedium(reference, volumes);
  if (auto own = findAmong(reference, volumes, places)) return own;
  // A backup on another medium goes on having what was renamed or deleted. Fixed disks take each other's places.
  if (!places.empty() && reference.onMedium.kind == MediumKind::kCard) return std::nullopt;
  if (auto stored = ResolveByCandidates(reference, volumes, labelCheck)) return stored;
  if (auto found = ResolveByVolumeSearch(reference, volumes)) return found;
  if (!places.empty()) return std::nullopt;
  if (auto own = findOnOwnersDisk(reference, volumes)) return own;
  if (auto renamed = findOnRenamedShare(reference, volumes)) return renamed;
  return findOnNewShare(reference, volumes);
}

std::string placeOnMedium(const FileReference& reference, const VolumeTable& volumes) {
  std::vector<std::string> places = placesOnOwnMedium(reference, volumes);
  if (places.empty() && !reference.networkName.isEmpty()) {
    if (auto place = volumes.UNCPathToLocalPath(reference.networkName)) places.push_back(std::move(*place));
  }
  if (places.empty() && hasItsFolderHere(reference)) return nativePath(reference.localPath);
  if (places.empty()) return placeOnOwnersDisk(reference, volumes).value_or("");
  if (reference.onMedium.kind != MediumKind::kCard && reference.driveType != DriveType::kRemote) return {};
  std::string former = nativePath(reference.localPath);
  const std::string real = platform::realPath(former).value_or(former);
  const CXString& medium = reference.onMedium.uuid;
  return !medium.isEmpty() && volumes.diskOf(real).uuid == medium ? former : places.front();
}

bool isDiskInComputer(const FileReference& reference, const VolumeTable& volumes) {
  return !placesOnOwnMedium(reference, volumes).empty();
}

bool isDiskHere(const FileReference& reference, const VolumeTable& volumes) {
  return isDiskInComputer(reference, volumes) || hasItsShareHere(reference, volumes) ||
         placeOnOwnersDisk(reference, volumes);
}

bool needsRemovableMedium(const FileReference& reference, const VolumeTable& volumes) {
  return isRemovable(reference.driveType) && (reference.onMedium.uuid.isEmpty() || isDiskAway(reference, volumes));
}

bool isDiskAway(const FileReference& reference, const VolumeTable& volumes) {
  if (isOnClosedShare(reference, volumes)) return true;
  // Drives of programs, as cloud storage and encrypted folders are, go by this computer's number. That of a disk may
  // belong to several parts of it, which are mounted apart.
  if (!reference.onMedium.uuid.isEmpty()) {
    return !isDiskHere(reference, volumes) && !hasItsFolderHere(reference);
  }
  if (reference.driveType == DriveType::kRemote && !reference.networkName.isEmpty()) {
    return !volumes.UNCPathToLocalPath(reference.networkName);
  }
  // Another system's programs knew sticks and discs by letters.
  if (isRemovable(reference.driveType) && !reference.localPath.startsWith("/")) return true;
  const std::string root = nativePath(reference.diskRoot.isEmpty() ? reference.volumeRoot : reference.diskRoot);
  const std::string folder = platform::parentPath(nativePath(reference.localPath));
  const bool isShown = std::ranges::count(volumes.volumes, root, &Volume::root) > 0 ||
                       std::ranges::count(volumes.fixedDisks, root, &Volume::root) > 0;
  // The disk may have become a folder of another one.
  return !root.empty() && platform::pathBelow(folder, root) && !isShown &&
         (!platform::isFolder(folder) || isBareMountPoint(reference, volumes, folder));
}
