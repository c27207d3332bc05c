#include "access/manager/local_file_manager.h"

#include <cerrno>

#include "access/access_error.h"
#include "access/manager/catalog_list.h"
#include "access/manager/server_volumes.h"
#include "base/file/file_error.h"
#include "base/file/file_operations.h"
#include "base/file/path.h"
#include "base/values/pack_access.h"
#include "platform/system/file_system.h"

using namespace remote_file;

namespace {

constexpr int32_t kLastFolderNumber = 299999;

/// Reports a path that is not on the server's volumes.
std::optional<std::string> checkedPath(const CXString& path) {
  auto resolved = server_volumes::resolve(path);
  if (!resolved) fail(AccessError::kNotAllowed, path);
  return resolved;
}

std::optional<std::string> changeableFolder(const CXString& path) {
  // A link would be taken for the folder that it leads to.
  const auto status = platform::fileStatus(nativePath(path), platform::Links::kKeep);
  if (!status || status->kind != platform::FileKind::kFolder) {
    fail(AccessError::kBadArgument);
    return std::nullopt;
  }
  const auto folder = checkedPath(path);
  if (!folder) return std::nullopt;
  if (!server_volumes::isVolume(*folder) && !server_volumes::holdsCatalog(*folder)) return folder;
  fail(AccessError::kNotAllowed, path);
  return std::nullopt;
}

bool putFields(IPack* entry, const FileAttributeRecord& record, int32_t fields) {
  const auto wants = [&](Field field) { return (fields & field) != 0; };
  return (!wants(kWantAttributes) || packs::put(entry, kAttributes, record.attributes)) &&
         (!wants(kWantKinds) || packs::put(entry, kKinds, record.kind)) &&
         (!wants(kWantCreated) || packs::put(entry, kCreated, static_cast<double>(record.creationTime))) &&
         (!wants(kWantModified) || packs::put(entry, kModified, static_cast<double>(record.lastWriteTime))) &&
         (!wants(kWantAccessed) || packs::put(entry, kAccessed, static_cast<double>(record.lastAccessTime))) &&
         (!wants(kWantSize) || packs::put(entry, kSize, static_cast<double>(record.size)));
}

}  // namespace

HRESULT LocalFileManager::getPlatform(int32_t* platform) {
  *platform = kPosixPlatform;
  return S_OK;
}

HRESULT LocalFileManager::listFolder(const CXString& path, int32_t fields, int32_t kinds, const CXString& /*filter*/,
                                     IPack** entries) {
  *entries = nullptr;
  const auto folder = checkedPath(path);
  if (!folder) return E_FAIL;
  const auto names = platform::listFolder(*folder);
  if (!names) return toResult(failFileOperation(Error::kFileError, path));
  const auto list = newListPack();
  if (!list) return E_FAIL;
  for (const std::string& name : *names) {
    FileAttributeRecord record;
    // It may have gone meanwhile.
    if (!ofiGetFileAttributes(platform::joinPath(*folder, name), &record) || !(record.kind & kinds)) continue;
    const auto entry = packs::record(kName, CXString(name));
    if (!entry || !putFields(entry, record, fields) || FAILED(list->listAppendPack(entry))) return E_FAIL;
  }
  return list.handOut(entries);
}

HRESULT LocalFileManager::listVolumes(IPack** volumes) {
  *volumes = nullptr;
  const auto list = newListPack();
  if (!list) return E_FAIL;
  for (const server_volumes::Volume& volume : server_volumes::list()) {
    const auto entry = packs::record(kVolumePath, volume.path);
    if (!entry || (!volume.name.isEmpty() && !packs::put(entry, kVolumeName, volume.name)) ||
        (!volume.description.isEmpty() && !packs::put(entry, kVolumeDescription, volume.description)) ||
        FAILED(list->listAppendPack(entry))) {
      return E_FAIL;
    }
  }
  return list.handOut(volumes);
}

HRESULT LocalFileManager::getCurrentFolder(CXString* path) { return toResult(ofiGetCurrentFolder(path)); }

HRESULT LocalFileManager::createFolder(const CXString& path, int32_t kind, int32_t /*flags*/, CXString* created) {
  if (!(kind & kFolder)) return fail(AccessError::kBadArgument);
  const bool mayNumber = created && !created->isEmpty();
  const CXString wanted = mayNumber ? *created : path;
  const auto resolved = checkedPath(wanted);
  if (!resolved) return E_FAIL;

  CXString made = wanted;
  std::string target = *resolved;
  for (int32_t number = 2; !platform::createFolder(target); ++number) {
    if (!mayNumber || errno != EEXIST || number > kLastFolderNumber) {
      return toResult(failFileOperation(Error::kCannotChangeFile, made));
    }
    const std::string suffix = " (" + std::to_string(number) + ")";
    made = wanted + suffix;
    target = *resolved + suffix;
  }
  if (created) *created = made;
  return S_OK;
}

HRESULT LocalFileManager::deleteFolder(const CXString& path) {
  const auto folder = changeableFolder(path);
  return toResult(folder && (platform::removeTree(*folder) || failFileOperation(Error::kCannotChangeFile, path)));
}

HRESULT LocalFileManager::renameFolder(const CXString& path, const CXString& newPath) {
  const auto folder = changeableFolder(path);
  const auto target = folder ? checkedPath(newPath) : std::nullopt;
  return toResult(target && (platform::movePath(*folder, *target, platform::Existing::kKeep) ||
                             failFileOperation(Error::kCannotChangeFile, newPath)));
}

HRESULT LocalFileManager::getFileInfo(const CXString& path, IPack** information) {
  *information = nullptr;
  // Counted from where a new catalog of that path would lie.
  const auto resolved = checkedPath(catalogPath(path));
  FileAttributeRecord record;
  if (!resolved) return E_FAIL;
  if (!ofiGetFileAttributes(*resolved, &record)) {
    return toResult(failFileOperation(Error::kFileError, CXString(*resolved)));
  }
  return packs::record(kKinds, record.kind).handOut(information);
}
