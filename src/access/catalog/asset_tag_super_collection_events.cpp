// Passing changes on. Counts, selection and sorting follow first, so that listeners find them in step.
#include "access/catalog/asset_tag_super_collection.h"
#include "access/catalog/catalog_object_error.h"

// Passes what the wrapped collection and its catalogs report on to the registered listeners, after
// bringing the object's own state up to date. Events about records in the collection make it read
// the rows again, while events about the record tables touch at most the total count. Changes of
// the whole collection go through resync, which does nothing while the flag set here is off.
HRESULT CAssetTagSuperCollection::setSendCollectionChanged(bool send, bool* previous) {
  const bool before = sendCollectionChanged_.exchange(send);
  if (previous) *previous = before;
  return S_OK;
}

// ---- The collection

HRESULT CAssetTagSuperCollection::recordAdded(int32_t catalogID, int32_t recordID, int32_t position) {
  // A listener that adds the record itself would hear of it again.
  const tRecordRec record{catalogID, recordID};
  // The exchange sets the mark and tests it in one atomic step. A nested call for the same record
  // finds its own mark and returns, leaving it for the outer call to clear.
  if (beingAdded_.exchange(record) == record) return S_OK;

  followRecords();
  recordListeners_.notify(&INotifySuperCollectionRecords::recordAdded, catalogID, recordID, position);
  beingAdded_ = kNoRecord;
  return S_OK;
}

HRESULT CAssetTagSuperCollection::recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition,
                                                int32_t newPosition, bool moved) {
  // The rows are read afresh here; the two positions are only handed on to the listeners.
  followRecords();
  recordListeners_.notify(&INotifySuperCollectionRecords::recordUpdated, catalogID, recordID, oldPosition, newPosition,
                          moved);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) {
  followRecords();
  recordListeners_.notify(&INotifySuperCollectionRecords::recordDeleted, catalogID, recordID, position);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::collectionChanged(int32_t catalogID, int32_t count) {
  resync(catalogID, count);
  return S_OK;
}

void CAssetTagSuperCollection::resync(int32_t catalogID, int32_t count) {
  if (!sendCollectionChanged_) return;
  // Rows come before sorting, because reconcileSorting compares rowCount() with the user's limit.
  followRecords();
  reconcileSorting();
  recordListeners_.notify(&INotifySuperCollectionRecords::collectionChanged, catalogID, count);
}

HRESULT CAssetTagSuperCollection::hasClosed(int32_t catalogID) {
  // Keeps the object alive should a listener give up its last other reference during the
  // notifications.
  const CInterfacePtr<CAssetTagSuperCollection> self(this);
  const ErrorSilencer silencer;
  // If either step fails, both counts drop to zero, yet the listeners still hear of the closing.
  const bool isCounted = readTotalCount() && followRecords();
  if (!isCounted) {
    totalCount_ = 0;
    resetRows(0);
  }
  closingListeners_.notify(&INotifyClosingSC::hasClosed, catalogID);
  resync(catalogID, rowCount());
  return toResult(isCounted);
}

// ---- The record tables

HRESULT CAssetTagSuperCollection::recordAdded(int32_t catalogID, int32_t recordID) {
  // Without a position the event concerns a catalog's table, so the total changes and the rows
  // don't.
  ++totalCount_;
  tableListeners_.notify(&INotifyTableRecordsSC::recordAdded, catalogID, recordID);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::recordUpdated(int32_t catalogID, int32_t recordID) {
  tableListeners_.notify(&INotifyTableRecordsSC::recordUpdated, catalogID, recordID);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::recordDeleted(int32_t catalogID, int32_t recordID) {
  --totalCount_;
  tableListeners_.notify(&INotifyTableRecordsSC::recordDeleted, catalogID, recordID);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::fieldAdded(int32_t catalogID, int32_t field) {
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldAdded, catalogID, field);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::fieldUpdated(int32_t catalogID, int32_t field) {
  // Done first, so that a listener asking for the sorting no longer gets a field that has gone.
  dropSortFieldIfGone();
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldUpdated, catalogID, field);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::fieldDeleted(int32_t catalogID, int32_t field) {
  dropSortFieldIfGone();
  layoutListeners_.notify(&INotifyTableLayoutSC::fieldDeleted, catalogID, field);
  return S_OK;
}

// ---- The catalogs

HRESULT CAssetTagSuperCollection::accessibleHasChanged(int32_t /*catalogID*/, bool /*accessible*/) {
  return fail(CatalogObjectError::kNotRelayed);
}
