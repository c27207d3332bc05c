#include "engine/tables/abstract_update_source.h"

#include <mutex>

#include "base/product/product_info.h"
#include "base/thread/asker_scope.h"
#include "engine/tables/table_error.h"

namespace {

CInterfacePtr<IUnknown> interfaceOf(IUnknown* listener, const IID& iid) {
  CInterfacePtr<IUnknown> found;
  if (listener) listener->QueryInterface(iid, found.outVoid());
  return found;
}

}  // namespace

CAbstractUpdateSource::CAbstractUpdateSource(std::initializer_list<IID> offeredInterfaces) {
  for (const IID& iid : offeredInterfaces) listeners_.addIndex(iid);
}

bool CAbstractUpdateSource::addListener(const IID& iid, IUnknown* listener) {
  const bool fits = interfaceOf(listener, iid) != nullptr;
  std::unique_lock guard(lock_);
  const bool offered = listeners_.hasIndex(iid);
  if (offered && fits) listeners_.append(iid, listener);
  guard.unlock();
  if (!offered) return fail(TableError::kNotificationNotOffered);
  return fits || reportError(TableError::kBadArgument);
}

bool CAbstractUpdateSource::removeListener(IUnknown* listener) {
  CInterfacePtr<IUnknown> releasedAfterTheLock;
  const std::scoped_lock guard(lock_);
  releasedAfterTheLock = listeners_.remove(listener);
  return true;
}

std::shared_ptr<const CIndexedInterfaceList::List> CAbstractUpdateSource::listenersOf(const IID& iid) const {
  const std::shared_lock guard(lock_);
  return listeners_.getList(iid);
}

bool CAbstractUpdateSource::callEach(const CIndexedInterfaceList::List& listeners, const IID& iid,
                                     const std::function<void(void*)>& call) {
  // What has changed must reach the others also when the client that changed it has gone.
  const AskerScope theyAreToldInAnyCase(nullptr);
  for (const auto& listener : listeners) {
    const CInterfacePtr<IUnknown> target = interfaceOf(listener, iid);
    if (!target) return fail(TableError::kMissingInterface);
    // On a server the listeners work for other clients, whose troubles are not those of the client that wrote.
    const ErrorSilencer mode(productInfo().isCatalogServer() ? uerMode::kSilent : uerGetMode());
    call(target.get());
  }
  return true;
}
