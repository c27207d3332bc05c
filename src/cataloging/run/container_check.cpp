#include "cataloging/run/container_check.h"

#include "cataloging/run/sub_asset_links.h"

namespace cataloging {

bool ContainerCheck::mayReferTo(std::span<const uint8_t> reference, IAssetAccess* asset) {
  const auto member = queryInterface<IAssetAccessInAsset>(asset);
  CInterfacePtr<IAssetAccess> container;
  if (!member || FAILED(member->GetContainerAsset(container.out()))) return true;
  const auto outer = containerReference(reference);
  if (!outer) return true;
  {
    const std::scoped_lock guard(lock_);
    if (!isSameObject(container_, container)) {
      container_ = container;
      known_.clear();
    }
    if (const auto found = known_.find(*outer); found != known_.end()) return found->second;
  }
  const bool same = isSameAsset(accessOf(loadAsset(env_, *outer)), container);
  const std::scoped_lock guard(lock_);
  if (isSameObject(container_, container)) known_.emplace(*outer, same);
  return same;
}

std::shared_ptr<const RecordsByNumber> ContainerCheck::recordsIn(IAssetAccess* container) {
  const std::scoped_lock guard(lock_);
  return isSameObject(ofRecords_, container) ? records_ : nullptr;
}

void ContainerCheck::keepRecords(IAssetAccess* container, std::shared_ptr<const RecordsByNumber> records) {
  const std::scoped_lock guard(lock_);
  ofRecords_ = container;
  records_ = std::move(records);
}

}  // namespace cataloging
