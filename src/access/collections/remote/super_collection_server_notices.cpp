// What a multi-catalog collection tells, passed on to its client.
#include "access/collections/remote/row_packs.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "access/collections/remote/super_collection_server.h"
#include "base/values/pack_access.h"

namespace notice = super_notice;
namespace key = super_key;

// Sends a notice that leaves the rows alone. The pack opens with the catalog's ID, and the items
// follow as keys and values in turn, so fieldAdded(3, 12) packs kCatalog 3 and kNoticeField 12. It
// takes no lock, so these notices keep no fixed order against those of broadcastWithRows.
template <class... Items>
HRESULT CSuperCollectionServer::broadcast(int32_t code, int32_t catalogID, const Items&... items) {
  const auto pack = packs::record(key::kCatalog, catalogID, items...);
  if (pack) clients_.broadcast(code, pack);
  // Without a pack nothing has been sent, and the caller gets a failure.
  return toResult(pack != nullptr);
}

template <class... Items>
HRESULT CSuperCollectionServer::broadcastWithRows(int32_t code, int32_t catalogID, const Items&... items) {
  // Held from the question to the sending. Otherwise two threads could overtake each other, and
  // changes up to a later state would go out before those that lead to it.
  const std::scoped_lock inOrder(rowNoticesLock_);
  RowChanges changes;
  // Each batch begins where the one before it ended: if this answer ends in state B, the next
  // question starts from B, so no change is told twice.
  collection_->getRowChanges(toldState_, &changes);
  toldState_ = changes.state;
  const auto pack = packs::record(key::kCatalog, catalogID, items...);
  // Notice and row changes share one pack, so they arrive together or not at all.
  if (!pack || !putRowChanges(pack, changes)) return E_FAIL;
  clients_.broadcast(code, pack);
  return S_OK;
}

// ---- Items

HRESULT CSuperCollectionServer::recordAdded(int32_t catalogID, int32_t recordID, int32_t position) {
  // While positions are not told, the notice is dropped as a success. toldState_ stays where it
  // was, so the next notice with rows also covers what changed until then.
  if (!collection_->tellsPositions()) return S_OK;
  return broadcastWithRows(notice::kItemAdded, catalogID, key::kNoticeRecord, recordID, key::kNoticeIndex, position);
}

HRESULT CSuperCollectionServer::recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition,
                                              int32_t newPosition, bool moved) {
  if (!collection_->tellsPositions()) return S_OK;
  // The positions and the flag are passed on as they were told. Nothing here derives moved from
  // the two positions.
  return broadcastWithRows(notice::kItemUpdated, catalogID, key::kNoticeRecord, recordID, key::kOldIndex, oldPosition,
                           key::kNewIndex, newPosition, key::kMoved, moved);
}

HRESULT CSuperCollectionServer::recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) {
  if (!collection_->tellsPositions()) return S_OK;
  return broadcastWithRows(notice::kItemDeleted, catalogID, key::kNoticeRecord, recordID, key::kNoticeIndex, position);
}

// Both arguments are ignored: the notice speaks for all catalogs, and the packed changes say what
// became of the rows. It goes out even while positions are not told.
HRESULT CSuperCollectionServer::collectionChanged(int32_t, int32_t) {
  return broadcastWithRows(notice::kItemsChanged, kAllCatalogs);
}

// ---- Tables and fields

HRESULT CSuperCollectionServer::recordAdded(int32_t catalogID, int32_t recordID) {
  // The overloads without a position concern a catalog's tables, not the rows, so they skip the
  // check for positions and leave toldState_ alone.
  return broadcast(notice::kRecordAdded, catalogID, key::kNoticeRecord, recordID);
}

HRESULT CSuperCollectionServer::recordUpdated(int32_t catalogID, int32_t recordID) {
  return broadcast(notice::kRecordUpdated, catalogID, key::kNoticeRecord, recordID);
}

HRESULT CSuperCollectionServer::recordDeleted(int32_t catalogID, int32_t recordID) {
  return broadcast(notice::kRecordDeleted, catalogID, key::kNoticeRecord, recordID);
}

HRESULT CSuperCollectionServer::fieldAdded(int32_t catalogID, int32_t field) {
  return broadcast(notice::kFieldAdded, catalogID, key::kNoticeField, field);
}

HRESULT CSuperCollectionServer::fieldUpdated(int32_t catalogID, int32_t field) {
  return broadcast(notice::kFieldUpdated, catalogID, key::kNoticeField, field);
}

HRESULT CSuperCollectionServer::fieldDeleted(int32_t catalogID, int32_t field) {
  return broadcast(notice::kFieldDeleted, catalogID, key::kNoticeField, field);
}

// ---- Catalogs

HRESULT CSuperCollectionServer::hasClosed(int32_t catalogID) { return broadcast(notice::kCatalogClosed, catalogID); }

HRESULT CSuperCollectionServer::nameChanged(int32_t catalogID, const CXString& name) {
  return broadcast(notice::kNameChanged, catalogID, key::kName, name);
}

// Tells only that the password has changed; the new one is neither passed in nor sent.
HRESULT CSuperCollectionServer::writeAccessPasswordChanged(int32_t catalogID) {
  return broadcast(notice::kPasswordChanged, catalogID);
}

HRESULT CSuperCollectionServer::catalogPropertiesChanged(int32_t catalogID) {
  return broadcast(notice::kPropertiesChanged, catalogID);
}

HRESULT CSuperCollectionServer::isDamaged(int32_t catalogID) { return broadcast(notice::kIsDamaged, catalogID); }

HRESULT CSuperCollectionServer::userPermsChanged(int32_t catalogID) {
  return broadcast(notice::kUserPermissionsChanged, catalogID);
}

HRESULT CSuperCollectionServer::accessibleHasChanged(int32_t catalogID, bool accessible) {
  return broadcast(notice::kAccessibleChanged, catalogID, key::kAccessible, accessible);
}
