// What a collection tells, passed on to its clients. The notices of categories go to the one client that wants them
// there, if there is such a one.
#include "access/collections/remote/collection_protocol.h"
#include "access/collections/remote/collection_server.h"
#include "access/remote/category_protocol.h"
#include "base/values/pack_access.h"

namespace message = category_message;
namespace notice = collection_notice;
namespace key = collection_key;

template <class... Items>
HRESULT CCollectionServer::broadcast(int32_t code, const Items&... items) {
  const auto pack = packs::record(items...);
  if (pack) clients_.broadcast(code, pack);
  return toResult(pack != nullptr);
}

template <class Send>
HRESULT CCollectionServer::sendCounted(const Send& send) {
  const auto collection = served();
  const auto readCount = [&](int32_t* count) { return collection ? collection->getCount(count) : S_OK; };
  return countedNotices_.send(readCount, send);
}

HRESULT CCollectionServer::broadcastWithCount(int32_t code, int32_t recordID, int32_t position) {
  return sendCounted([&](int32_t count) {
    return broadcast(code, key::kRecordID, recordID, key::kIndex, position, key::kCount, count);
  });
}

HRESULT CCollectionServer::hasClosed() {
  clients_.broadcast(notice::kClosed, nullptr);
  close();
  return S_OK;
}

HRESULT CCollectionServer::recordAdded(int32_t recordID, int32_t position) {
  return broadcastWithCount(notice::kRecordAdded, recordID, position);
}

HRESULT CCollectionServer::recordDeleted(int32_t recordID, int32_t position) {
  return broadcastWithCount(notice::kRecordDeleted, recordID, position);
}

HRESULT CCollectionServer::recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) {
  return broadcast(notice::kRecordUpdated, key::kRecordID, recordID, key::kOldIndex, oldPosition, key::kNewIndex,
                   newPosition, key::kMoved, moved);
}

HRESULT CCollectionServer::collectionChanged(int32_t) {
  return sendCounted([&](int32_t count) { return broadcast(notice::kChanged, key::kCount, count); });
}

HRESULT CCollectionServer::fieldsSorted(const int32_t* fieldIDs, int32_t count) {
  return count > 0 ? broadcast(notice::kFieldsSorted, key::kFields, std::span(fieldIDs, count)) : S_OK;
}

HRESULT CCollectionServer::fieldsUnsorted(const int32_t* fieldIDs, int32_t count) {
  return count > 0 ? broadcast(notice::kFieldsUnsorted, key::kFields, std::span(fieldIDs, count)) : S_OK;
}

// ---- Categories

template <class... Items>
HRESULT CCollectionServer::tellOfCategories(int32_t code, const Items&... items) {
  const auto pack = packs::record(items...);
  if (!pack) return E_FAIL;
  const ErrorSilencer clientMayHaveGone;
  if (context_.ownerTarget) {
    context_.ownerTarget->post(code, pack);
  } else {
    clients_.broadcast(code, pack);
  }
  return S_OK;
}

HRESULT CCollectionServer::categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) {
  return tellOfCategories(message::kAdd, category_key::kParentID, parentID, category_key::kID, id, category_key::kType,
                          type, category_key::kName, name);
}

HRESULT CCollectionServer::relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id,
                                                const CXString& name) {
  return tellOfCategories(message::kAddRelated, category_key::kParentID, parentID, category_key::kOriginalID,
                          originalID, category_key::kID, id, category_key::kName, name);
}

HRESULT CCollectionServer::categoryDeleted(int32_t id) {
  return tellOfCategories(message::kDelete, category_key::kID, id);
}

HRESULT CCollectionServer::categoryChangedParent(int32_t id, int32_t parentID) {
  return tellOfCategories(message::kMove, category_key::kID, id, category_key::kParentID, parentID);
}

HRESULT CCollectionServer::categoryChangedType(int32_t id, CategoryType type) {
  return tellOfCategories(message::kTypeChanged, category_key::kID, id, category_key::kType, type);
}

HRESULT CCollectionServer::categoryChangedToRelated(int32_t id, int32_t originalID) {
  return tellOfCategories(message::kMakeRelated, category_key::kID, id, category_key::kOriginalID, originalID);
}

HRESULT CCollectionServer::categoryRenamed(int32_t id, const CXString& name) {
  return tellOfCategories(message::kRename, category_key::kID, id, category_key::kName, name);
}

HRESULT CCollectionServer::categoryTreeReset() {
  if (choosing_ == this) return S_OK;
  const ErrorSilencer clientMayHaveGone;
  if (context_.ownerTarget) {
    context_.ownerTarget->post(message::kTreeReset, nullptr);
  } else {
    clients_.broadcast(message::kTreeReset, nullptr);
  }
  return S_OK;
}
