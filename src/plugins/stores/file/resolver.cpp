#include "plugins/stores/file/resolver.h"

#include <algorithm>
#include <cstdlib>

#include "base/file/path.h"
#include "platform/system/file_system.h"
#include "plugins/stores/file/name_mapping.h"

namespace {

using Path = std::optional<std::string>;

/// Whether a file lies there that may be the reference's. On another medium only a copy is, and copies keep the time. A
/// share does not tell which medium it shows.
bool mayBeFile(const FileReference& reference, const VolumeTable& volumes, const std::string& path) {
  constexpr int64_t kCoarsestTime = 2;  // FAT counts in steps of two seconds.
  const auto status = platform::fileStatus(path);
  if (!status || reference.onMedium.uuid.isEmpty()) return status.has_value();
  return volumes.volumeOf(platform::realPath(path).value_or(path)).type == DriveType::kRemote ||
         std::abs(status->modified.seconds - reference.onMedium.modified) <= kCoarsestTime;
}

Path ResolveByCandidates(const FileReference& reference, const VolumeTable& volumes, bool labelCheck) {
  std::vector<Path> candidates;
  if (!reference.networkName.isEmpty()) candidates.push_back(volumes.UNCPathToLocalPath(reference.networkName));

  // The local path of a file on another machine's share means nothing here.
  const bool isLocal =
      reference.localPath != reference.networkName &&
      (reference.server.isEmpty() || reference.server.equals(GetLocalComputerName(), kCompareIgnoreCase));
  const bool mayBeOtherDisc = labelCheck && reference.driveType == DriveType::kOptical;
  if (isLocal && !mayBeOtherDisc && reference.localPath.startsWith("/")) {
    candidates.push_back(nativePath(reference.localPath));
  }

  for (const CXString& name : reference.otherNetworkNames) candidates.push_back(volumes.UNCPathToLocalPath(name));
  const auto found =
      std::ranges::find_if(candidates, [&](const Path& path) { return path && mayBeFile(reference, volumes, *path); });
  return found == candidates.end() ? std::nullopt : *found;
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
  if (std::string mapped = MapPathNames(volume.root, names, form); platform::exists(mapped)) return mapped;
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

/// On the very medium that held the file, wherever and under whatever label it is mounted.
Path findOnOwnMedium(const FileReference& reference, const VolumeTable& volumes) {
  const std::string onMedium = nativePath(reference.onMedium.path);
  // The path of a reference from elsewhere may lead out of the volume.
  if (reference.onMedium.uuid.isEmpty() || platform::absolutePath(onMedium) != onMedium) return std::nullopt;
  for (const Volume& volume : volumes.volumes) {
    const auto below = platform::pathBelow(onMedium, volume.shownFolder);
    if (reference.onMedium.uuid != volume.uuid || !below) continue;
    std::string path = volume.root + std::string(*below);
    // Another volume may be mounted over this one.
    if (platform::exists(path) && &volumes.volumeOf(path) == &volume) return path;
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
  if (const auto own = findOnOwnMedium(reference, volumes)) {
    // The user may have chosen a link.
    std::string chosen = nativePath(reference.localPath);
    return chosen != *own && platform::realPath(chosen) == own ? chosen : *own;
  }
  const Path stored = ResolveByCandidates(reference, volumes, labelCheck);
  return stored ? stored : ResolveByVolumeSearch(reference, volumes);
}

bool liesOnRemovableMedium(const FileReference& reference) { return isRemovable(reference.driveType); }
