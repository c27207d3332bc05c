#include "engine/collection/common_collection.h"

#include "engine/catalog/common_database.h"

using storage::guarded;

CInterfacePtr<CCommonDatabase> CCommonCollection::holdCatalog() {
  {
    const std::scoped_lock guard(catalogLock_);
    if (catalog_ && catalog_->tryAddRef()) return CInterfacePtr<CCommonDatabase>::adopt(catalog_);
  }
  reportError(CollectionError::kClosed);
  return nullptr;
}

bool CCommonCollection::isClosed() {
  const std::scoped_lock guard(catalogLock_);
  return catalog_ == nullptr;
}

HRESULT CCommonCollection::access(const std::function<void()>& work) {
  const CInterfacePtr<CCommonDatabase> catalog = holdCatalog();
  std::vector<Announcement> announcements;
  bool succeeded = catalog && catalog->reading([&] {
    const std::scoped_lock guard(lock_);
    if (!catalog_) return reportError(CollectionError::kClosed);
    const bool worked = SUCCEEDED(guarded(work));
    const bool finished = SUCCEEDED(guarded([&] { finishChange(); }));
    announcements.swap(outbox_);
    return worked && finished;
  });
  for (const Announcement& announcement : announcements) succeeded &= announcement();
  return toResult(succeeded);
}

HRESULT CCommonCollection::react(const std::function<void()>& work) { return isClosed() ? S_OK : access(work); }

void CCommonCollection::announceSortField(int32_t field, bool sorted) {
  const auto event = sorted ? &INotifyCollectionSorting::fieldsSorted : &INotifyCollectionSorting::fieldsUnsorted;
  post([=, this] { return updateSource_.broadcast(event, &field, 1); });
}

std::vector<CCommonCollection::Registration> CCommonCollection::detach() {
  const std::scoped_lock guard(lock_);
  {
    const std::scoped_lock catalogGuard(catalogLock_);
    catalog_ = nullptr;
  }
  releaseContents();
  return std::exchange(registrations_, {});
}

HRESULT CCommonCollection::close() {
  for (const auto& [source, listener] : detach()) source->removeListener(listener);
  return S_OK;
}

HRESULT CCommonCollection::hasClosed() {
  detach();
  return toResult(updateSource_.broadcast(&INotifyClosing::hasClosed));
}

HRESULT CCommonCollection::addListener(const IID& iid, IUnknown* listener) {
  return toResult(updateSource_.addListener(iid, listener));
}

HRESULT CCommonCollection::removeListener(IUnknown* listener) {
  return toResult(updateSource_.removeListener(listener));
}

HRESULT CCommonCollection::checkRecordA(int32_t recordID) {
  return access([&] { storage::check(holds(recordID) || reportError(CollectionError::kNotInCollection, recordID)); });
}
