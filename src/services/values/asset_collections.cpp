/*
 * Holds assets in order for callers that read them by index. CAssetCollection2 can also be
 * changed, and keeps for each asset a record and a flag that ties it to the one before. These
 * stand in three parallel vectors, which must grow and shrink together.
 */
#include "services/values/asset_collections.h"

namespace {

// The size is compared as a signed number, so a negative index is refused and not converted to a
// huge one.
bool holds(const auto& items, int32_t index) { return index >= 0 && index < std::ssize(items); }

HRESULT countOf(const auto& items, int32_t* count) {
  *count = static_cast<int32_t>(items.size());
  return S_OK;
}

HRESULT itemOf(const std::vector<CInterfacePtr<IAssetAccess>>& assets, int32_t index, IAssetAccess** asset) {
  return holds(assets, index) ? assets[index].handOut(asset) : E_FAIL;
}

}  // namespace

HRESULT CAssetCollection::GetCount(int32_t* count) { return countOf(assets_, count); }

HRESULT CAssetCollection::GetItem(int32_t index, IAssetAccess** asset) { return itemOf(assets_, index, asset); }

HRESULT CAssetCollection2::CreateInstance(IAssetAccessCollection2** collection) {
  return makeObject<CAssetCollection2>().handOut(collection);
}

HRESULT CAssetCollection2::GetCount(int32_t* count) { return countOf(assets_, count); }

HRESULT CAssetCollection2::GetItem(int32_t index, IAssetAccess** asset) { return itemOf(assets_, index, asset); }

HRESULT CAssetCollection2::Append(IAssetAccess* asset) {
  assets_.emplace_back(asset);
  belongs_.push_back(false);
  records_.emplace_back();
  return S_OK;
}

void CAssetCollection2::appendCompanion(IAssetAccess* asset) {
  Append(asset);
  // The first asset has none before it to belong to, so its flag stays false.
  belongs_.back() = assets_.size() > 1;
}

void CAssetCollection2::setRecord(IAssetInformation* record) {
  // Applies to the asset appended last, so one must have been appended before.
  records_.back() = CInterfacePtr<IAssetInformation>(record);
}

HRESULT CAssetCollection2::RemoveAt(int32_t index) {
  if (!holds(assets_, index)) return E_FAIL;
  // What belonged to the first of a family now comes first itself.
  if (!belongs_[index] && holds(assets_, index + 1)) belongs_[index + 1] = false;
  // The flag is passed on before this, while index + 1 still means the next asset. Removing the
  // first of three with the flags false, true, true leaves false, true.
  assets_.erase(assets_.begin() + index);
  belongs_.erase(belongs_.begin() + index);
  records_.erase(records_.begin() + index);
  return S_OK;
}

HRESULT CAssetCollection2::RemoveAll() {
  assets_.clear();
  belongs_.clear();
  records_.clear();
  return S_OK;
}

HRESULT CAssetCollection2::BelongsToPrevious(int32_t index, bool* belongs) {
  if (!holds(assets_, index)) return E_FAIL;
  *belongs = belongs_[index];
  return S_OK;
}

HRESULT CAssetCollection2::GetRecord(int32_t index, IAssetInformation** record) {
  return holds(records_, index) ? records_[index].handOut(record) : E_FAIL;
}
