// What the stub tells. The window is reset first, so that listeners read the new items.
#include "access/collections/remote/read_ahead.h"
#include "access/collections/remote/row_packs.h"
#include "access/collections/remote/super_collection_client.h"
#include "access/collections/remote/super_collection_protocol.h"

namespace notice = super_notice;
namespace key = super_key;

// ---- To the listeners

HRESULT CSuperCollectionClient::recordAdded(int32_t catalogID, int32_t recordID, int32_t position) {
  // Listeners get the position in the merged collection. handleItemNotice moves the window before
  // it calls this, so a listener may ask for items at once.
  recordListeners_.notify(&INotifySuperCollectionRecords::recordAdded, catalogID, recordID, position);
  return S_OK;
}

HRESULT CSuperCollectionClient::recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition,
                                              int32_t newPosition, bool moved) {
  recordListeners_.notify(&INotifySuperCollectionRecords::recordUpdated, catalogID, recordID, oldPosition, newPosition,
                          moved);
  return S_OK;
}

HRESULT CSuperCollectionClient::recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) {
  recordListeners_.notify(&INotifySuperCollectionRecords::recordDeleted, catalogID, recordID, position);
  return S_OK;
}

HRESULT CSuperCollectionClient::collectionChanged(int32_t catalogID, int32_t count) {
  recordListeners_.notify(&INotifySuperCollectionRecords::collectionChanged, catalogID, count);
  return S_OK;
}

HRESULT CSuperCollectionClient::fieldAdded(int32_t catalogID, int32_t field) {
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldAdded, catalogID, field);
  return S_OK;
}

HRESULT CSuperCollectionClient::fieldUpdated(int32_t catalogID, int32_t field) {
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldUpdated, catalogID, field);
  return S_OK;
}

HRESULT CSuperCollectionClient::fieldDeleted(int32_t catalogID, int32_t field) {
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldDeleted, catalogID, field);
  return S_OK;
}

HRESULT CSuperCollectionClient::accessibleHasChanged(int32_t catalogID, bool accessible) {
  propertyListeners_.notify(&INotifyDBPropertiesSC::accessibleHasChanged, catalogID, accessible);
  return S_OK;
}

// ---- From the stub

HRESULT CSuperCollectionClient::handleMessage(IUserInfo*, int32_t code, IPack* pack, ITarget*, IPack**,
                                              IMessageSink**) {
  // Nothing in these handlers clears hasEnded_ again, so after the end even well-formed notices
  // are turned away here.
  if (hasEnded_) return kSinkClosed;
  // This message is handled before the catalog ID is read, since it concerns the whole connection.
  // Items and fields are dropped before hasClosed runs, so that a listener does not find stale
  // ones. Unlike kCatalogClosed, it leaves the members in place.
  if (code == kMessagePeerGone) {
    hasEnded_ = true;
    forgetItems();
    fields_.drop();
    for (const tCollectionRec& member : members()) hasClosed(member.catalogID);
    return S_OK;
  }
  int32_t catalogID = 0;
  // All other messages must name a catalog, even those whose code is unknown and would otherwise
  // be ignored.
  if (!packs::read(pack, key::kCatalog, &catalogID)) return E_FAIL;
  switch (code) {
    case notice::kItemAdded:
    case notice::kItemUpdated:
    case notice::kItemDeleted:
    case notice::kItemsChanged:
      return handleItemNotice(code, catalogID, pack);
    default:
      return handleCatalogNotice(code, catalogID, pack);
  }
}

// Works in three steps: read the pack, bring the window and sorting up to date, then tell the
// listeners. An added item has only `to`, a deleted one only `from`, and an updated one both; the
// unused side stays kNowhere.
HRESULT CSuperCollectionClient::handleItemNotice(int32_t code, int32_t catalogID, IPack* pack) {
  int32_t recordID = 0;
  int32_t from = RowStep::kNowhere;
  int32_t to = RowStep::kNowhere;
  bool moved = false;
  const bool isWhole = code == notice::kItemsChanged ? packs::has(pack, key::kCount)
                       : code == notice::kItemUpdated
                           ? packs::read(pack, key::kNoticeRecord, &recordID, key::kOldIndex, &from, key::kNewIndex,
                                         &to, key::kMoved, &moved)
                           : packs::read(pack, key::kNoticeRecord, &recordID, key::kNoticeIndex,
                                         code == notice::kItemAdded ? &to : &from);
  // An incomplete notice fails here, before the window or the sorting has been touched.
  if (!isWhole) return E_FAIL;

  const auto count = packs::find<int32_t>(pack, key::kCount);
  // When the pack carries row changes, their state decides together with the positions. A
  // kItemsChanged notice has both positions at kNowhere, so it drops the sorting and moves the
  // window only if the state differs from the window's.
  if (const auto changes = findRowChanges(pack)) {
    tellsStates_ = true;
    if (from != to || changes->state != window_.state()) {
      sorting_.drop();
      window_.follow(*changes);
    }
  } else if (code == notice::kItemsChanged || from != to) {
    sorting_.drop();
    // An update does not alter the number of items, so the window's own count is passed on instead
    // of one from the pack.
    window_.follow(code == notice::kItemsChanged ? std::nullopt : std::optional(RowStep{from, to}),
                   code == notice::kItemUpdated ? window_.count() : count);
  }

  switch (code) {
    case notice::kItemsChanged:
      // While changes_ is not 0 the listeners are not told, but the window has already followed
      // the change above.
      return changes_ == 0 ? collectionChanged(catalogID, *count) : S_OK;
    case notice::kItemUpdated:
      return recordUpdated(catalogID, recordID, from, to, moved);
    case notice::kItemAdded:
      return recordAdded(catalogID, recordID, to);
    default:
      return recordDeleted(catalogID, recordID, from);
  }
}

HRESULT CSuperCollectionClient::handleCatalogNotice(int32_t code, int32_t catalogID, IPack* pack) {
  int32_t id = 0;
  CXString name;
  bool accessible = false;
  // Reads the ID under idKey and calls the event through the interface that the member pointer
  // belongs to. That picks the two-argument recordAdded rather than the one above with a position.
  // Without an ID the result is E_FAIL.
  const auto relay = [&]<class Listener>(FourCC idKey, HRESULT (Listener::*event)(int32_t, int32_t)) {
    return packs::read(pack, idKey, &id) ? (static_cast<Listener*>(this)->*event)(catalogID, id) : E_FAIL;
  };
  const auto relayChange = [&](auto event) {
    // Read-ahead copies go before the relay, so that a listener that reads the record again does
    // not get the old one. They are found by record ID alone, whatever the catalog.
    if (const auto record = packs::get<int32_t>(pack, key::kNoticeRecord)) ReadAhead::forgetEverywhere(*record);
    return relay(key::kNoticeRecord, event);
  };
  const auto relayField = [&](auto event) {
    // Dropped before the ID is read, so even a notice without a field ID makes the field
    // descriptions be fetched anew.
    fields_.drop();
    sorting_.drop();  // The field may have been the one that they are sorted by.
    return relay(key::kNoticeField, event);
  };
  switch (code) {
    case notice::kCatalogClosed:
      // A catalog that is not a member fails here and costs nothing. Otherwise it is gone from the
      // members before hasClosed tells of it.
      if (!removeMember(catalogID)) return E_FAIL;
      forgetItems();
      fields_.drop();
      return hasClosed(catalogID);
    case notice::kNameChanged:
      return packs::read(pack, key::kName, &name) ? nameChanged(catalogID, name) : E_FAIL;
    case notice::kPasswordChanged:
      return writeAccessPasswordChanged(catalogID);
    case notice::kPropertiesChanged:
      return catalogPropertiesChanged(catalogID);
    case notice::kIsDamaged:
      return isDamaged(catalogID);
    case notice::kUserPermissionsChanged:
      // What was read ahead under the old permissions may no longer match what the user may see,
      // so all of it goes before the listeners hear.
      ReadAhead::forgetAllEverywhere();
      return userPermsChanged(catalogID);
    case notice::kAccessibleChanged:
      return packs::read(pack, key::kAccessible, &accessible) ? accessibleHasChanged(catalogID, accessible) : E_FAIL;
    case notice::kRecordAdded:
      return relay(key::kNoticeRecord, &INotifyTableRecordsSC::recordAdded);
    case notice::kRecordUpdated:
      return relayChange(&INotifyTableRecordsSC::recordUpdated);
    case notice::kRecordDeleted:
      return relayChange(&INotifyTableRecordsSC::recordDeleted);
    case notice::kFieldAdded:
      return relayField(&INotifyTableLayoutSC::fieldAdded);
    case notice::kFieldUpdated:
      return relayField(&INotifyTableLayoutSC::fieldUpdated);
    case notice::kFieldDeleted:
      return relayField(&INotifyTableLayoutSC::fieldDeleted);
    // A code without a case counts as handled, not as a failure.
    default:
      return S_OK;
  }
}
