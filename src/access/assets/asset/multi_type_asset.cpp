#include "access/assets/asset/multi_type_asset.h"

#include "access/assets/asset/mac_codes.h"
#include "base/error/error.h"
#include "platform/com/answer.h"

namespace {

constexpr uint32_t kMacCodeLength = 4;

}  // namespace

HRESULT CMultiTypeAsset::GetMacTypeCreator(CXString* type, CXString* creator) {
  if (type_.isEmpty()) {
    const bool told = SUCCEEDED(inner_->GetMacTypeCreator(&type_, &creator_));
    if (!told || type_.length() != kMacCodeLength) type_.clear();
    if (!told || creator_.length() != kMacCodeLength) creator_.clear();
    assets::completeMacCodes(inner_, type_, creator_);
  }
  answer(type, type_);
  return answer(creator, creator_);
}

bool CMultiTypeAsset::askAccesses(const IID& iid, void** object) {
  const auto answers = [&](IAssetAccess* access) { return access && SUCCEEDED(access->QueryInterface(iid, object)); };
  if (answers(inner_)) {
    // The caller can now reach the data behind this wrapper's back.
    shared_.reset();
    return true;
  }
  return (source_.get() != inner_.get() && answers(source_)) || std::ranges::any_of(copies_, answers);
}

HRESULT CMultiTypeAsset::QueryAs(const IID& iid, void** object) {
  const auto nested = inner_.as<IMultiTypeAsset>();
  if ((nested && SUCCEEDED(nested->QueryAs(iid, object))) || askAccesses(iid, object)) return S_OK;

  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> copy;
  const HRESULT result = stores_ ? stores_->CreateTemporaryCopy(inner_, iid, copy.out()) : E_FAIL;
  if (FAILED(result)) return result;
  copies_.push_back(copy);
  return copy->QueryInterface(iid, object);
}

HRESULT CMultiTypeAsset::forwardQuery(const IID& iid, void** object) {
  return SUCCEEDED(QueryAs(iid, object)) ? S_OK : E_NOINTERFACE;
}

HRESULT CMultiTypeAsset::GetFileAccess(IAssetAccess** file, CXString* path) {
  const auto nested = inner_.as<IMultiTypeAsset>();
  if (nested && SUCCEEDED(nested->GetFileAccess(file, path))) return S_OK;

  CInterfacePtr<IWinFileAssetAccess> found;
  if (FAILED(QueryAs(IWinFileAssetAccess::kIID, found.outVoid())) || FAILED(found->GetPath(path))) return E_FAIL;
  return found.as<IAssetAccess>().handOut(file);
}

void CMultiTypeAsset::finalRelease() {
  const ErrorSilencer silence;
  shared_.reset();
  for (const auto& copy : copies_) copy->Delete();
}
