#include "services/databases/served_records.h"

#include "base/error/error.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/network/same_peer.h"

CInterfacePtr<ITarget2> targetOf(IAssetTagCollection* records) {
  const ErrorSilencer mayBeClosed;
  CInterfacePtr<IUnknown> wrapped;
  CInterfacePtr<IUnknown> target;
  const auto wrapper = queryInterface<IGetBaseObject>(records);
  if (!wrapper || FAILED(wrapper->getBaseObject(wrapped.out()))) return nullptr;
  const auto proxy = wrapped.as<IGetBaseObject>();
  if (!proxy || FAILED(proxy->getBaseObject(target.out()))) return nullptr;
  return target.as<ITarget2>();
}

bool areOfOneServer(IAssetTagCollection* records, IAssetTagCollection* others) {
  const auto target = targetOf(records);
  const auto other = targetOf(others);
  if (!target || !other) return !target && !other;
  const auto peers = target.as<ISamePeer>();
  bool same = false;
  return !peers || (SUCCEEDED(peers->hasPeerOf(other, &same)) && same);
}
