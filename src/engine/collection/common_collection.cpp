#include "engine/collection/common_collection.h"

#include "base/util/scope_guard.h"
#include "engine/catalog/common_database.h"
#include "engine/storage/giving_way.h"

using storage::guarded;

CInterfacePtr<CCommonDatabase> CCommonCollection::findCatalog() {
  const std::scoped_lock guard(catalogLock_);
  return catalog_ && catalog_->tryAddRef() ? CInterfacePtr<CCommonDatabase>::adopt(catalog_) : nullptr;
}

CInterfacePtr<CCommonDatabase> CCommonCollection::holdCatalog() {
  CInterfacePtr<CCommonDatabase> catalog = findCatalog();
  if (!catalog) reportError(CollectionError::kClosed);
  return catalog;
}

// The collection may close on another thread at any moment before the locks are held.
HRESULT CCommonCollection::run(const std::function<void()>& work, bool (*whenClosed)()) {
  const CInterfacePtr<CCommonDatabase> catalog = findCatalog();
  if (!catalog) return toResult(whenClosed());
  std::vector<Announcement> announcements;
  bool succeeded = catalog->reading([&] {
    const std::scoped_lock guard(lock_);
    const ScopedValue depth(lockDepth_, lockDepth_ + 1);
    if (!catalog_) return whenClosed();
    catchUpIfNeeded();
    const bool worked = SUCCEEDED(guarded(work));
    const bool finished = SUCCEEDED(guarded([&] { finishChange(); }));
    announcements.swap(outbox_);
    return worked && finished;
  });
  for (const Announcement& announcement : announcements) succeeded &= announcement();
  return toResult(succeeded);
}

HRESULT CCommonCollection::access(const std::function<void()>& work) {
  return run(work, [] { return reportError(CollectionError::kClosed); });
}

// The table tells of a change after it has let others in, who may have begun to compact the catalog.
HRESULT CCommonCollection::react(const std::function<void()>& work) {
  bool isDone = false;
  const auto note = [&] {
    work();
    isDone = true;
  };
  const HRESULT result = run(note, [] { return true; });
  if (FAILED(result) && !isDone) hasMissedNews_ = true;
  return result;
}

void CCommonCollection::catchUpIfNeeded() {
  if (lockDepth_ > 1 || !hasMissedNews_.exchange(false)) return;
  const ErrorSilencer nextAccessTriesAgain;
  if (FAILED(guarded([&] { catchUp(); }))) hasMissedNews_ = true;
}

void CCommonCollection::withoutLock(const std::function<void()>& search, const std::function<void()>& prepare) const {
  if (lockDepth_ != 1) return search();
  {
    const storage::GivingWay givingWay(catalog_->container(), 1, {}, prepare);
    const ScopedValue depth(lockDepth_, 0);
    lock_.unlock();
    const ScopeGuard takeAgain([&] { lock_.lock(); });
    search();
  }
  storage::check(catalog_ || reportError(CollectionError::kClosed));
}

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
