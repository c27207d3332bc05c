#include "access/manager/remote_file_manager_server.h"

#include "access/manager/callers.h"
#include "access/manager/file_protocol.h"
#include "access/manager/local_file_manager.h"

using namespace file_key;

namespace {

/// What must be in the request; a missing item is reported as a bad argument.
template <class... Items>
bool require(IPack* request, Items... items) {
  const ErrorSilencer quiet;
  return packs::read(request, items...);
}

}  // namespace

CRemoteFileManagerServer::CRemoteFileManagerServer() { setBaseObject(makeObject<LocalFileManager>()); }

std::span<const CRemoteFileManagerServer::Message> CRemoteFileManagerServer::messages() const {
  using Self = CRemoteFileManagerServer;
  static constexpr Message kMessages[] = {
      {file_message::kGetPlatform, &Self::getPlatform, Takes::kNothing, kLoggedOn},
      {file_message::kListFolder, &Self::listFolder, Takes::kPack, kLoggedOn},
      {file_message::kListVolumes, &Self::listVolumes, Takes::kNothing, kLoggedOn},
      {file_message::kGetCurrentFolder, &Self::getCurrentFolder, Takes::kNothing, kLoggedOn},
      {file_message::kCreateFolder, &Self::createFolder, Takes::kPack, Right::kAdministrator},
      {file_message::kDeleteFolder, &Self::deleteFolder, Takes::kPack, Right::kAdministrator},
      {file_message::kRenameFolder, &Self::renameFolder, Takes::kPack, Right::kAdministrator},
      {file_message::kGetFileInfo, &Self::getFileInfo, Takes::kPack, kLoggedOn},
  };
  return kMessages;
}

bool CRemoteFileManagerServer::mayUse(Right right, const Request& request) {
  if (right != kLoggedOn) return Stub::mayUse(right, request);
  return !callers::isGuest(request.user) || reportError(AccessError::kNotAllowed);
}

HRESULT CRemoteFileManagerServer::getPlatform(const Request& request) {
  int32_t platform = 0;
  if (FAILED(request.object->getPlatform(&platform))) return E_FAIL;
  return packs::record(kPlatform, platform).handOut(request.reply);
}

HRESULT CRemoteFileManagerServer::listFolder(const Request& request) {
  CXString path;
  CXString filter;
  int32_t fields = 0;
  int32_t kinds = 0;
  if (!packs::read(request.pack, kPath, &path, kFields, &fields, kFlags, &kinds, kFilter, &filter)) return E_FAIL;
  return request.object->listFolder(path, fields, kinds, filter, request.reply);
}

HRESULT CRemoteFileManagerServer::listVolumes(const Request& request) {
  return request.object->listVolumes(request.reply);
}

HRESULT CRemoteFileManagerServer::getCurrentFolder(const Request& request) {
  CXString path;
  if (FAILED(request.object->getCurrentFolder(&path))) return E_FAIL;
  return packs::record(kPath, path).handOut(request.reply);
}

HRESULT CRemoteFileManagerServer::createFolder(const Request& request) {
  CXString path;
  CXString created;
  int32_t kind = 0;
  int32_t flags = 0;
  if (!require(request.pack, kPath, &path, kKind, &kind, kFlags, &flags, kNewPath, &created)) {
    return fail(AccessError::kBadArgument);
  }
  if (FAILED(request.object->createFolder(path, kind, flags, &created))) return E_FAIL;
  return packs::record(kNewPath, created).handOut(request.reply);
}

HRESULT CRemoteFileManagerServer::deleteFolder(const Request& request) {
  CXString path;
  if (!require(request.pack, kPath, &path)) return fail(AccessError::kBadArgument);
  return request.object->deleteFolder(path);
}

HRESULT CRemoteFileManagerServer::renameFolder(const Request& request) {
  CXString path;
  CXString newPath;
  if (!require(request.pack, kPath, &path, kNewPath, &newPath)) return fail(AccessError::kBadArgument);
  return request.object->renameFolder(path, newPath);
}

HRESULT CRemoteFileManagerServer::getFileInfo(const Request& request) {
  const auto path = packs::get<CXString>(request.pack, kPath);
  return path ? request.object->getFileInfo(*path, request.reply) : E_FAIL;
}
