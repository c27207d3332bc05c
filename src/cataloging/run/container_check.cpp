#include "cataloging/run/container_check.h"

#include "base/file/path.h"
#include "cataloging/run/sub_asset_links.h"
#include "operations/selection/asset_files.h"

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
      containerFile_ = fileOf(container);
      known_.clear();
    }
    if (const auto found = known_.find(*outer); found != known_.end()) return found->second;
    const auto file = containerFile_ ? files_.find(*outer) : files_.end();
    if (file != files_.end() && areOther(file->second, *containerFile_)) return false;
  }
  const auto former = accessOf(loadAsset(env_, *outer));
  const bool same = isSameAsset(former, container);
  const auto file = fileOf(former);
  const std::scoped_lock guard(lock_);
  if (isSameObject(container_, container)) known_.emplace(*outer, same);
  if (file) files_.insert_or_assign(*outer, *file);
  return same;
}

std::optional<ContainerCheck::File> ContainerCheck::fileOf(IAssetAccess* asset) {
  const auto path = asset ? localFilePath(asset) : std::nullopt;
  const auto status = path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
  return status ? std::optional(File{*path, *status}) : std::nullopt;
}

/// Some disks give a file another number under each spelling.
bool ContainerCheck::areOther(const File& a, const File& b) {
  return !a.status.isSameFile(b.status) && !a.path.equals(b.path, kCompareIgnoreCase);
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
