#include "access/remote/category_proxy.h"

#include "access/access_error.h"
#include "access/remote/category_protocol.h"
#include "base/values/pack_access.h"

namespace message = category_message;
namespace key = category_key;

namespace remote {

HRESULT CategoryProxy::exportCategories(IPack** tree) {
  return tree ? askForCategories(message::kExport, nullptr, tree) : fail(AccessError::kNullResult);
}

HRESULT CategoryProxy::create(int32_t code, IPack* request, int32_t* id) {
  CInterfacePtr<IPack> reply;
  if (!request || FAILED(askForCategories(code, request, reply.out()))) return E_FAIL;
  return toResult(!id || packs::read(reply, key::kID, id));
}

HRESULT CategoryProxy::createCategory(int32_t parentID, const CXString& name, int32_t* id) {
  return create(message::kAdd, packs::record(key::kParentID, parentID, key::kName, name), id);
}

HRESULT CategoryProxy::createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) {
  const auto request = packs::record(key::kParentID, parentID, key::kOriginalID, originalID, key::kName, name);
  return create(message::kAddRelated, request, id);
}

HRESULT CategoryProxy::createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID,
                                              const CXString& name, int32_t* id) {
  const auto request = packs::record(key::kParentID, parentID, key::kVolumeID, volumeID, key::kDirectoryID, directoryID,
                                     key::kName, name);
  return create(message::kAddNumbered, request, id);
}

HRESULT CategoryProxy::createFolderCategory(int32_t parentID, const CXString& path, const CXString& name, int32_t* id) {
  return create(message::kAddFolder, packs::record(key::kParentID, parentID, key::kPath, path, key::kName, name), id);
}

HRESULT CategoryProxy::createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) {
  return create(message::kAddURI, packs::record(key::kParentID, parentID, key::kURI, uri, key::kName, name), id);
}

HRESULT CategoryProxy::deleteCategory(int32_t id) {
  return askForCategories(message::kDelete, packs::record(key::kID, id), nullptr);
}

HRESULT CategoryProxy::moveCategory(int32_t id, int32_t parentID) {
  return askForCategories(message::kMove, packs::record(key::kID, id, key::kParentID, parentID), nullptr);
}

HRESULT CategoryProxy::makeOrdinaryCategory(int32_t id) {
  return askForCategories(message::kMakeOrdinary, packs::record(key::kID, id), nullptr);
}

HRESULT CategoryProxy::makeRelatedCategory(int32_t id, int32_t originalID) {
  return askForCategories(message::kMakeRelated, packs::record(key::kID, id, key::kOriginalID, originalID), nullptr);
}

HRESULT CategoryProxy::makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) {
  const auto request = packs::record(key::kID, id, key::kVolumeID, volumeID, key::kDirectoryID, directoryID);
  return askForCategories(message::kMakeNumbered, request, nullptr);
}

HRESULT CategoryProxy::makeFolderCategory(int32_t id, const CXString& path) {
  return askForCategories(message::kMakeFolder, packs::record(key::kID, id, key::kPath, path), nullptr);
}

HRESULT CategoryProxy::makeURICategory(int32_t id, const CXString& uri) {
  return askForCategories(message::kMakeURI, packs::record(key::kID, id, key::kURI, uri), nullptr);
}

HRESULT CategoryProxy::renameCategory(int32_t id, const CXString& name) {
  return askForCategories(message::kRename, packs::record(key::kID, id, key::kName, name), nullptr);
}

}  // namespace remote
