// Passing changes on. The selection follows first, so that listeners find it in step.
#include "access/catalog/asset_tag_collection.h"
#include "access/notify/listener_lists.h"

// Receives events from the collection, the record table, the catalog and the cataloging run, and
// forwards them to the listeners registered here. Record events of the collection first shift the
// selected rows and settle countValid_; the others pass straight through. Where an event has two
// lists, the plain one is served first and the one with the catalog ID second. addListener offers
// all eleven lists to listening::add together with the interface ID, so a new list has to be
// entered both there and in removeListener.
HRESULT CAssetTagCollection::addListener(const IID& iid, IUnknown* listener) {
  return listening::add(iid, listener, closingListeners_, recordListeners_, sortingListeners_, tableListeners_,
                        layoutListeners_, catalogingListeners_, recordListenersSC_, tableListenersSC_,
                        layoutListenersSC_, closingListenersSC_, propertyListenersSC_);
}

// A listener registered for several interfaces leaves all of them with one call. The answer is
// S_OK even if it was in no list.
HRESULT CAssetTagCollection::removeListener(IUnknown* listener) {
  removeListenerFrom(listener, closingListeners_, recordListeners_, sortingListeners_, tableListeners_,
                     layoutListeners_, catalogingListeners_, recordListenersSC_, tableListenersSC_, layoutListenersSC_,
                     closingListenersSC_, propertyListenersSC_);
  return S_OK;
}

// Only stores the ID and tells nobody. Events read it at the moment they are sent, so a new ID
// applies from the next notification on.
HRESULT CAssetTagCollection::setCatalogID(int32_t catalogID) {
  catalogID_ = catalogID;
  return S_OK;
}

// ---- The collection

HRESULT CAssetTagCollection::recordAdded(int32_t recordID, int32_t position) {
  // Rows at or behind the position move down by one: with row 2 selected, a record added at
  // position 1 makes row 3 the selected one.
  insertRow(position);
  // Cleared before the listeners run, so code called from a listener doesn't take the old count
  // for a valid one.
  countValid_ = false;
  recordListeners_.notify(&INotifyCollectionRecords::recordAdded, recordID, position);
  recordListenersSC_.notify(&INotifySuperCollectionRecords::recordAdded, catalogID_.load(), recordID, position);
  return S_OK;
}

HRESULT CAssetTagCollection::recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) {
  // Runs without looking at moved, also when both positions are equal. The count flag stays as it
  // is, since an update neither adds nor removes a record.
  moveRow(oldPosition, newPosition);
  recordListeners_.notify(&INotifyCollectionRecords::recordUpdated, recordID, oldPosition, newPosition, moved);
  recordListenersSC_.notify(&INotifySuperCollectionRecords::recordUpdated, catalogID_.load(), recordID, oldPosition,
                            newPosition, moved);
  return S_OK;
}

HRESULT CAssetTagCollection::recordDeleted(int32_t recordID, int32_t position) {
  // The position is the one the record had before it went, which is also what the listeners are
  // given.
  deleteRow(position);
  countValid_ = false;
  recordListeners_.notify(&INotifyCollectionRecords::recordDeleted, recordID, position);
  recordListenersSC_.notify(&INotifySuperCollectionRecords::recordDeleted, catalogID_.load(), recordID, position);
  return S_OK;
}

HRESULT CAssetTagCollection::collectionChanged(int32_t count) {
  // No single positions are known here, so the rows can't be shifted one by one and start afresh
  // with the new count.
  resetRows(count);
  // The count has just arrived with the event and is now the one the rows were set up with.
  countValid_ = true;
  recordListeners_.notify(&INotifyCollectionRecords::collectionChanged, count);
  recordListenersSC_.notify(&INotifySuperCollectionRecords::collectionChanged, catalogID_.load(), count);
  return S_OK;
}

// Sorting events go to the plain list alone. The array is handed on as it came, without a copy, so
// it has to stay valid until the last listener has returned.
HRESULT CAssetTagCollection::fieldsSorted(const int32_t* fieldIDs, int32_t count) {
  sortingListeners_.notify(&INotifyCollectionSorting::fieldsSorted, fieldIDs, count);
  return S_OK;
}

HRESULT CAssetTagCollection::fieldsUnsorted(const int32_t* fieldIDs, int32_t count) {
  sortingListeners_.notify(&INotifyCollectionSorting::fieldsUnsorted, fieldIDs, count);
  return S_OK;
}

HRESULT CAssetTagCollection::hasClosed() {
  // A listener may let go of this collection when it hears of the closing. Without this reference
  // the object could be destroyed during the first notification, and the second would then use a
  // dead list and catalog ID.
  const CInterfacePtr<CAssetTagCollection> self(this);
  closingListeners_.notify(&INotifyClosing::hasClosed);
  closingListenersSC_.notify(&INotifyClosingSC::hasClosed, catalogID_.load());
  return S_OK;
}

// ---- The record table

HRESULT CAssetTagCollection::recordAdded(int32_t id) {
  // Only the table has grown. A new record of the table gets a row here through the overload with
  // a position, so neither the selection nor countValid_ is touched.
  tableListeners_.notify(&INotifyTableRecords::recordAdded, id);
  tableListenersSC_.notify(&INotifyTableRecordsSC::recordAdded, catalogID_.load(), id);
  return S_OK;
}

HRESULT CAssetTagCollection::recordUpdated(int32_t id) {
  tableListeners_.notify(&INotifyTableRecords::recordUpdated, id);
  tableListenersSC_.notify(&INotifyTableRecordsSC::recordUpdated, catalogID_.load(), id);
  return S_OK;
}

// Removes no row. That is done by the overload with a position, which the collection calls for its
// own records.
HRESULT CAssetTagCollection::recordDeleted(int32_t id) {
  tableListeners_.notify(&INotifyTableRecords::recordDeleted, id);
  tableListenersSC_.notify(&INotifyTableRecordsSC::recordDeleted, catalogID_.load(), id);
  return S_OK;
}

// Goes out only with the catalog ID, as do the other two field events.
HRESULT CAssetTagCollection::fieldAdded(int32_t field) {
  layoutListenersSC_.notify(&INotifyTableLayoutSC::fieldAdded, catalogID_.load(), field);
  return S_OK;
}

HRESULT CAssetTagCollection::fieldUpdated(int32_t field) {
  layoutListenersSC_.notify(&INotifyTableLayoutSC::fieldUpdated, catalogID_.load(), field);
  return S_OK;
}

HRESULT CAssetTagCollection::fieldDeleted(int32_t field) {
  layoutListenersSC_.notify(&INotifyTableLayoutSC::fieldDeleted, catalogID_.load(), field);
  return S_OK;
}

// ---- The catalog

HRESULT CAssetTagCollection::nameChanged(const CXString& name) {
  propertyListenersSC_.notify(&INotifyDBPropertiesSC::nameChanged, catalogID_.load(), name);
  return S_OK;
}

HRESULT CAssetTagCollection::writeAccessPasswordChanged() {
  propertyListenersSC_.notify(&INotifyDBPropertiesSC::writeAccessPasswordChanged, catalogID_.load());
  return S_OK;
}

HRESULT CAssetTagCollection::catalogPropertiesChanged() {
  propertyListenersSC_.notify(&INotifyDBPropertiesSC::catalogPropertiesChanged, catalogID_.load());
  return S_OK;
}

// An event in spite of its name: it tells the listeners of damage and answers S_OK, which says
// nothing about the state of the catalog.
HRESULT CAssetTagCollection::isDamaged() {
  propertyListenersSC_.notify(&INotifyDBPropertiesSC::isDamaged, catalogID_.load());
  return S_OK;
}

HRESULT CAssetTagCollection::userPermsChanged() {
  propertyListenersSC_.notify(&INotifyDBPropertiesSC::userPermsChanged, catalogID_.load());
  return S_OK;
}

HRESULT CAssetTagCollection::accessibleHasChanged(bool accessible) {
  propertyListenersSC_.notify(&INotifyDBPropertiesSC::accessibleHasChanged, catalogID_.load(), accessible);
  return S_OK;
}

// ---- Cataloging

HRESULT CAssetTagCollection::assetAdded(const CXString& assetName, int32_t recordID) {
  // Sent without the catalog ID, so the record ID alone doesn't tell a listener which catalog it
  // belongs to.
  catalogingListeners_.notify(&ICatalogingProgress::assetAdded, assetName, recordID);
  return S_OK;
}

HRESULT CAssetTagCollection::assetUpdated(const CXString& assetName, int32_t recordID) {
  catalogingListeners_.notify(&ICatalogingProgress::assetUpdated, assetName, recordID);
  return S_OK;
}

// Carries only the name, as no record ID comes with an ignored asset; the same goes for a failed
// one.
HRESULT CAssetTagCollection::assetIgnored(const CXString& assetName) {
  catalogingListeners_.notify(&ICatalogingProgress::assetIgnored, assetName);
  return S_OK;
}

HRESULT CAssetTagCollection::assetFailed(const CXString& assetName, const CXString& message) {
  catalogingListeners_.notify(&ICatalogingProgress::assetFailed, assetName, message);
  return S_OK;
}
