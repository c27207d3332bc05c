// Passing changes on. Counts, selection and sorting follow first, so that listeners find them in step.
#include "access/catalog/asset_tag_super_collection.h"
#include "access/catalog/catalog_object_error.h"

HRESULT CAssetTagSuperCollection::setSendCollectionChanged(bool send, bool* previous) {
  const bool before = sendCollectionChanged_.exchange(send);
  if (previous) *previous = before;
  return S_OK;
}

// ---- The collection

void CAssetTagSuperCollection::settleRowCount() {
  if (hasSelectedRows()) return;
  if (const auto count = readCount()) matchRowCount(*count);
}

HRESULT CAssetTagSuperCollection::recordAdded(int32_t catalogID, int32_t recordID, int32_t position) {
  // A listener that adds the record itself would hear of it again.
  const tRecordRec record{catalogID, recordID};
  if (beingAdded_.exchange(record) == record) return S_OK;

  // Of two events at once the second may have been told first, and its row is then beyond the end.
  insertRow(std::min(position, rowCount()));
  settleRowCount();
  recordListeners_.notify(&INotifySuperCollectionRecords::recordAdded, catalogID, recordID, position);
  beingAdded_ = kNoRecord;
  return S_OK;
}

HRESULT CAssetTagSuperCollection::recordUpdated(int32_t catalogID, int32_t recordID, int32_t oldPosition,
                                                int32_t newPosition, bool moved) {
  moveRow(oldPosition, newPosition);
  recordListeners_.notify(&INotifySuperCollectionRecords::recordUpdated, catalogID, recordID, oldPosition, newPosition,
                          moved);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::recordDeleted(int32_t catalogID, int32_t recordID, int32_t position) {
  deleteRow(std::min(position, rowCount() - 1));
  settleRowCount();
  recordListeners_.notify(&INotifySuperCollectionRecords::recordDeleted, catalogID, recordID, position);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::collectionChanged(int32_t catalogID, int32_t count) {
  resync(catalogID, count);
  return S_OK;
}

void CAssetTagSuperCollection::resync(int32_t catalogID, int32_t count) {
  if (!sendCollectionChanged_) return;
  if (catalogID == kAllCatalogs) {
    resetRows(count);
  } else if (const auto current = readCount(); current && *current != rowCount()) {
    resetRows(*current);
  }
  reconcileSorting();
  recordListeners_.notify(&INotifySuperCollectionRecords::collectionChanged, catalogID, count);
}

HRESULT CAssetTagSuperCollection::hasClosed(int32_t catalogID) {
  const CInterfacePtr<CAssetTagSuperCollection> self(this);
  const ErrorSilencer silencer;
  const auto count = readTotalCount() ? readCount() : std::nullopt;
  if (!count) totalCount_ = 0;
  resetRows(count.value_or(0));
  closingListeners_.notify(&INotifyClosingSC::hasClosed, catalogID);
  resync(catalogID, count.value_or(0));
  return toResult(count.has_value());
}

// ---- The record tables

HRESULT CAssetTagSuperCollection::recordAdded(int32_t catalogID, int32_t recordID) {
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
