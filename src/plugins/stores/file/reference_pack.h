// The saved form of a file reference. References made on Windows hold their paths in that system's syntax.
#pragma once

#include "base/pack/pack.h"
#include "platform/media/photo_moment.h"
#include "plugins/sdk/mac/volume_table.h"

namespace reference_key {

inline constexpr FourCC kDriveType = "DTyp"_fcc;
inline constexpr FourCC kLocalPath = "LocP"_fcc;
inline constexpr FourCC kNetworkName = "UNCP"_fcc;
inline constexpr FourCC kServer = "WSrv"_fcc;
inline constexpr FourCC kVolumeLabel = "VlLb"_fcc;
inline constexpr FourCC kVolumeRoot = "VlRt"_fcc;    ///< Where the volume was mounted, unless it is the root.
inline constexpr FourCC kDiskRoot = "DkRt"_fcc;      ///< The same of the disk that holds a folder, even a fixed one.
inline constexpr FourCC kVolumeUUID = "VUID"_fcc;    ///< Of the removable medium that holds the file.
inline constexpr FourCC kDiskNumber = "FDsk"_fcc;    ///< The same of a fixed disk, in catalogs for several computers.
inline constexpr FourCC kDriveName = "DrNm"_fcc;     ///< The same of a fixed disk otherwise, or a drive's network name.
inline constexpr FourCC kFileModified = "FMod"_fcc;  ///< Seconds since 1970, for a file on one of the three.
inline constexpr FourCC kFileSize = "FSiz"_fcc;      ///< Of the same file.
inline constexpr FourCC kMoment = "Momt"_fcc;        ///< Of a photo on one of them. 0 for a file without one.
inline constexpr FourCC kTaken = "Takn"_fcc;         ///< The same in full, where the photo has one.
inline constexpr FourCC kRecorded = "Rcdd"_fcc;      ///< That of a sound, where a recorder has written one.
inline constexpr FourCC kOrigin = "Orig"_fcc;        ///< How a document was begun. Empty where it doesn't tell.
inline constexpr FourCC kIdentity = "Idty"_fcc;      ///< Of the same file on its disk, where that tells.
inline constexpr FourCC kContents = "Cont"_fcc;      ///< What it held, behind the time at which that was written.
inline constexpr FourCC kHasGone = "Gone"_fcc;       ///< Since a run that has not met the file any more.
inline constexpr FourCC kPathOnMedium = "MPth"_fcc;  ///< Unless it is the local path below the volume's root.
inline constexpr FourCC kShares = "WShs"_fcc;
inline constexpr FourCC kShareName = "WShN"_fcc;
inline constexpr FourCC kShareFolder = "WShP"_fcc;
inline constexpr FourCC kOwnersDisk = "OwnD"_fcc;  ///< Of a file on a share, in the computer that shares it.
inline constexpr FourCC kInAssetsFolder = "IsSA"_fcc;

}  // namespace reference_key

bool isRemovable(DriveType type);

/// Which disks a reference names.
enum class NamedDisks {
  kRemovable,
  kAllOfOneComputer,
  kAll,  ///< In a catalog for several computers.
};

enum class MediumKind {
  kCard,   ///< Removable, and used again and again.
  kDisk,   ///< Fixed. Other computers have other files at the same path.
  kDrive,  ///< What has a file's place on another such drive is likely to be that file: servers and disks get new
           ///< names.
};

/// Cameras give every card the same label and the same names, so these alone don't tell whose file it is. All values
/// are empty for folders, and for files on disks that are not named.
struct FileOnMedium {
  bool operator==(const FileOnMedium&) const = default;
  bool isNoted() const { return !path.isEmpty(); }
  static constexpr int64_t kUnknownSize = -1;  ///< In references of former versions.

  CXString uuid;  ///< Cards may have the same, or none.
  /// From the medium's own root, which is "/". Links, shares and mounts of a part of the medium lead to the file by
  /// other paths.
  CXString path;
  int64_t modified = 0;
  int64_t size = kUnknownSize;  ///< Cameras without a clock give all their files the same time.
  MediumKind kind = MediumKind::kCard;
};
FileOnMedium describeOnMedium(const std::string& path, const VolumeTable& volumes, NamedDisks disks);
/// As in a `FileOnMedium`.
std::string placeOnMedium(const Volume& medium, const std::string& realPath);

/// The time of the file's present contents. Empty where there is none.
std::string timeOfContents(const std::string& path);

struct FileReference;

/// The path may be a network name. A large file that was only moved since the former reference was made isn't read
/// again, as folders of scans take long.
Pack BuildReferencePack(const std::string& path, const VolumeTable& volumes, NamedDisks disks = NamedDisks::kRemovable,
                        const FileReference* former = nullptr);

/// The present reference to a file on a share, with the place on the computer that has the file, as the former
/// reference tells it. Empty where it doesn't, and for any other file.
Pack withOwnersPlace(PackView former, PackView present);

/// A reference pack read for use on this machine: every path has forward slashes.
struct FileReference {
  explicit FileReference(PackView pack);

  /// The folders and the file below the volume's root, or below the share.
  std::vector<CXString> namesOnVolume() const;

  /// Whether a fixed disk of the computer that has made the reference held the file. That may share it, and then has
  /// noted it as others see it.
  bool isOnFixedDisk() const;

  /// Whether that computer has made it which had the disk, fixed or not, and not one that has mounted a share.
  bool isOfOwner() const;

  /// From the root of the share of that name, or of a drive without a network name. Empty on any other share.
  std::string pathOnShare(const CXString& share) const;

  /// Whether the photo of this moment may be the one that the reference means, or an edited version of it.
  bool isOfMoment(const std::string& present, media::Clocks clocks = media::Clocks::kAgree) const;

  /// Whether a recorder has made both sounds, and at one moment. Nothing where that can't be told.
  std::optional<bool> isOfRecording(const std::string& path, media::Clocks clocks = media::Clocks::kAgree) const;

  DriveType driveType = DriveType::kUnknown;
  CXString localPath;
  CXString networkName;
  CXString server;
  CXString volumeLabel;
  CXString volumeRoot;
  CXString diskRoot;
  FileOnMedium onMedium;
  std::optional<int64_t> moment;            ///< A digest. Nothing where nobody has looked for one.
  std::string taken;                        ///< The moment itself. Former versions kept only the digest.
  std::string recorded;                     ///< When a recorder made the sound. Empty in those of former versions.
  std::string origin;                       ///< How a document was begun. Empty in those of former versions.
  std::string identity;                     ///< Of the file on its disk. Empty in those of former versions.
  std::string contents;                     ///< Of the file, behind the time at which that was written.
  std::string formerContents;               ///< The same where a former version has read too little for that.
  std::vector<CXString> otherNetworkNames;  ///< Through each share that held the file.
  CXString ownersDisk;                      ///< Of a file on a share: the disk that the computer has it on.
  CXString ownersPath;                      ///< Where that computer had it.
  bool inAssetsFolder = false;

 private:
  void nameShare();
};
