#include "access/manager/remote_file_manager_client.h"

#include "access/manager/file_protocol.h"
#include "access/manager/requests.h"
#include "access/remote/remote_error.h"

using namespace file_key;
using remote::ask;

namespace {

HRESULT handOut(const remote::Answer& answer, IPack** pack) { return answer ? answer.pack.handOut(pack) : E_FAIL; }

}  // namespace

HRESULT CRemoteFileManagerClient::attachTarget(ITarget* target) {
  return target ? setTarget(target, 0) : fail(RemoteError::kAlreadyRegistered);
}

HRESULT CRemoteFileManagerClient::getPlatform(int32_t* platform) {
  return toResult(ask(*this, file_message::kGetPlatform).read(kPlatform, platform));
}

HRESULT CRemoteFileManagerClient::listFolder(const CXString& path, int32_t fields, int32_t kinds,
                                             const CXString& filter, IPack** entries) {
  if (!entries) return fail(AccessError::kNullResult);
  const auto request = packs::record(kPath, path, kFields, fields, kFlags, kinds, kFilter, filter);
  return handOut(ask(*this, file_message::kListFolder, request), entries);
}

HRESULT CRemoteFileManagerClient::listVolumes(IPack** volumes) {
  if (!volumes) return fail(AccessError::kNullResult);
  return handOut(ask(*this, file_message::kListVolumes), volumes);
}

HRESULT CRemoteFileManagerClient::getCurrentFolder(CXString* path) {
  return toResult(ask(*this, file_message::kGetCurrentFolder).read(kPath, path));
}

HRESULT CRemoteFileManagerClient::createFolder(const CXString& path, int32_t kind, int32_t flags, CXString* created) {
  const auto request =
      packs::record(kPath, path, kKind, kind, kFlags, flags, kNewPath, created ? *created : CXString());
  const auto answer = ask(*this, file_message::kCreateFolder, request);
  return toResult(created ? answer.read(kNewPath, created) : answer.succeeded);
}

HRESULT CRemoteFileManagerClient::deleteFolder(const CXString& path) {
  return toResult(ask(*this, file_message::kDeleteFolder, packs::record(kPath, path)).succeeded);
}

HRESULT CRemoteFileManagerClient::renameFolder(const CXString& path, const CXString& newPath) {
  return toResult(ask(*this, file_message::kRenameFolder, packs::record(kPath, path, kNewPath, newPath)).succeeded);
}

HRESULT CRemoteFileManagerClient::getFileInfo(const CXString& path, IPack** information) {
  if (!information) return fail(AccessError::kNullResult);
  return handOut(ask(*this, file_message::kGetFileInfo, packs::record(kPath, path)), information);
}
