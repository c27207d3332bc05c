// Passing the engine's notifications on. The caches are dropped first, so that listeners read the new state.
#include "access/collections/collection_local.h"

HRESULT CCollectionLocal::addListener(const IID& iid, IUnknown* listener) {
  return toResult(listeners_.addListener(iid, listener));
}

HRESULT CCollectionLocal::removeListener(IUnknown* listener) { return toResult(listeners_.removeListener(listener)); }

HRESULT CCollectionLocal::hasClosed() {
  dropContent();
  return listeners_.relay(&INotifyClosing::hasClosed);
}

HRESULT CCollectionLocal::recordAdded(int32_t recordID, int32_t position) {
  return announceContent(kUnknown, &INotifyCollectionRecords::recordAdded, recordID, position);
}

HRESULT CCollectionLocal::recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) {
  dropIDCache();
  return listeners_.relay(&INotifyCollectionRecords::recordUpdated, recordID, oldPosition, newPosition, moved);
}

HRESULT CCollectionLocal::recordDeleted(int32_t recordID, int32_t position) {
  return announceContent(kUnknown, &INotifyCollectionRecords::recordDeleted, recordID, position);
}

HRESULT CCollectionLocal::collectionChanged(int32_t count) {
  return announceContent(kUnknown, &INotifyCollectionRecords::collectionChanged, count);
}

HRESULT CCollectionLocal::fieldsSorted(const int32_t* fieldIDs, int32_t count) {
  return listeners_.relay(&INotifyCollectionSorting::fieldsSorted, fieldIDs, count);
}

HRESULT CCollectionLocal::fieldsUnsorted(const int32_t* fieldIDs, int32_t count) {
  return listeners_.relay(&INotifyCollectionSorting::fieldsUnsorted, fieldIDs, count);
}

HRESULT CCollectionLocal::categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) {
  return listeners_.relay(&INotifyDBCategories::categoryAdded, parentID, id, type, name);
}

HRESULT CCollectionLocal::relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) {
  return listeners_.relay(&INotifyDBCategories::relatedCategoryAdded, parentID, originalID, id, name);
}

HRESULT CCollectionLocal::categoryDeleted(int32_t id) {
  return listeners_.relay(&INotifyDBCategories::categoryDeleted, id);
}

HRESULT CCollectionLocal::categoryChangedParent(int32_t id, int32_t parentID) {
  return listeners_.relay(&INotifyDBCategories::categoryChangedParent, id, parentID);
}

HRESULT CCollectionLocal::categoryChangedType(int32_t id, CategoryType type) {
  return listeners_.relay(&INotifyDBCategories::categoryChangedType, id, type);
}

HRESULT CCollectionLocal::categoryChangedToRelated(int32_t id, int32_t originalID) {
  return listeners_.relay(&INotifyDBCategories::categoryChangedToRelated, id, originalID);
}

HRESULT CCollectionLocal::categoryRenamed(int32_t id, const CXString& name) {
  return listeners_.relay(&INotifyDBCategories::categoryRenamed, id, name);
}

HRESULT CCollectionLocal::categoryTreeReset() { return listeners_.relay(&INotifyDBCategories::categoryTreeReset); }
