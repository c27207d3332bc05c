#include "java/peers/collection_peer.h"

#include "interfaces/notify/super_collection_events.h"
#include "java/peers.h"

namespace {

using Collection = CMultiCatalogCollection;

class OwnCollection final : public CCollectionPeer {
 public:
  explicit OwnCollection(Collection* collection) : CCollectionPeer("CollectionPeer"), collection_(collection) {}
  void reset() override { collection_->reset(); }

  bool getCollection(Collection** collection) override {
    return SUCCEEDED(CInterfacePtr(collection_).handOut(collection));
  }
  uint32_t hashCode() override { return collection_->hashCode(); }
  bool equals(CCollectionPeer* other) override {
    const auto own = dynamic_cast<OwnCollection*>(other);
    return own && collection_->equals(own->collection_.get());
  }

 private:
  const CRefPtr<Collection> collection_;
};

}  // namespace

jobject PeerClass<Collection>::newObject(JNIEnv* env, Collection* collection) {
  return newPeerObject<Class, CCollectionPeer>(env, makeObject<OwnCollection>(collection).get());
}

PeerRef<Collection> PeerClass<Collection>::find(PeerHandle handle) {
  const auto peer = findPeer<CCollectionPeer>(handle);
  Collection* collection = nullptr;
  return PeerRef<Collection>(peer && peer.get()->getCollection(&collection) ? collection : nullptr);
}

template <auto operation, class... Arguments>
bool CCollectionPeer::call(Arguments&&... arguments) {
  CRefPtr<Collection> collection;
  return getCollection(collection.out()) && (collection.get()->*operation)(std::forward<Arguments>(arguments)...);
}

bool CCollectionPeer::countRecords(int32_t* count) { return call<&Collection::countRecords>(count); }
bool CCollectionPeer::getRecordAt(int32_t index, tRecordRec* record) {
  return call<&Collection::getCatalogAndRecordID>(index, &record->catalogID, &record->recordID);
}
bool CCollectionPeer::indexOf(CRecord* record, int32_t* index) { return call<&Collection::indexOf>(record, index); }
bool CCollectionPeer::getRecordFieldValues(std::span<const GUID> fields, IPack** values) {
  CRefPtr<Collection> collection;
  return getCollection(collection.out()) && collection->getRecordFieldValues(fields, values);
}
bool CCollectionPeer::getRecordsOfCatalogAt(int32_t index, CRecords** records) {
  return call<&Collection::getRecords>(index, records);
}
bool CCollectionPeer::getRecordsByCatalogID(int32_t catalogID, CRecords** records) {
  return call<&Collection::getRecordsByCatalogID>(catalogID, records);
}

bool CCollectionPeer::addCatalogCollection(CCatalogCollection* added) {
  return call<&Collection::addCatalogCollection>(added, nullptr);
}
bool CCollectionPeer::removeCatalogCollection(CCatalogCollection* removed) {
  return call<&Collection::removeCatalogCollection>(removed);
}
bool CCollectionPeer::removeCatalogCollectionByCatalogID(int32_t catalogID) {
  return call<&Collection::removeCatalogCollectionByCatalogID>(catalogID);
}

bool CCollectionPeer::find(const CXString& text, uint32_t mode, int32_t* count) {
  return call<&Collection::find>(text, mode, count);
}
bool CCollectionPeer::findAll() { return call<&Collection::findAll>(); }
bool CCollectionPeer::findCategories(const CXString& text, uint32_t mode, int32_t* count) {
  return call<&Collection::findCategories>(text, mode, count);
}
bool CCollectionPeer::findAllCategories() { return call<&Collection::findAllCategories>(); }
bool CCollectionPeer::findMatchingRecords(const Collection::CategoriesByCatalog& categories, uint32_t mode,
                                          const int32_t* flags, int32_t* count) {
  return call<&Collection::findMatchingRecords>(categories, mode, flags, count);
}

bool CCollectionPeer::setSorting(const GUID& field) { return call<&Collection::setSorting>(field); }
bool CCollectionPeer::setFreesorted() { return call<&Collection::setFreesorted>(); }
bool CCollectionPeer::setSortDirection(SortDirection direction) {
  return call<&Collection::setSortDirection>(direction);
}
bool CCollectionPeer::setPreferredSorting(const GUID& field) { return call<&Collection::setPreferredSorting>(field); }
bool CCollectionPeer::setPreferredSortDirection(SortDirection direction) {
  return call<&Collection::setPreferredSortDirection>(direction);
}
bool CCollectionPeer::moveRecord(int32_t from, int32_t to) { return call<&Collection::moveRecord>(from, to); }

bool CCollectionPeer::exportRecords(const CXString& path, bool utf8) {
  return call<&Collection::exportRecords>(path, utf8);
}
bool CCollectionPeer::exportCategories(const CXString& path, bool utf8) {
  return call<&Collection::exportCategories>(path, utf8);
}
bool CCollectionPeer::importRecords(int32_t catalogID, const CXString& permissions, const CXString& path) {
  return call<&Collection::importRecords>(catalogID, permissions, path);
}
bool CCollectionPeer::importCategories(int32_t catalogID, const CXString& path) {
  return call<&Collection::importCategories>(catalogID, path);
}
bool CCollectionPeer::doAction(const CXString& action, CAsset* target, IAssetAccessCollection2* results) {
  return call<&Collection::doAction>(action, target, results);
}

bool CCollectionPeer::setRecordListener(INotifySuperCollectionRecords* listener) {
  return call<&Collection::setRecordListener>(listener);
}
bool CCollectionPeer::setCatalogListener(INotifyClosingSC* listener) {
  return call<&Collection::setCatalogListener>(listener);
}

bool CCollectionPeer::save(const CXString& path) { return call<&Collection::save>(path); }
bool CCollectionPeer::close() { return call<&Collection::close>(); }
