#include "plugins/sdk/store/read_only_asset.h"

#include "interfaces/assets/file_asset_access.h"

HRESULT CReadOnlyAsset::GetName(CXString* name) {
  *name = description_.name;
  return S_OK;
}

HRESULT CReadOnlyAsset::GetMacTypeCreator(CXString* type, CXString* creator) {
  *type = description_.macType;
  *creator = description_.macCreator;
  return S_OK;
}

HRESULT CReadOnlyAsset::GetExtension(CXString* extension) {
  const std::u16string_view name = description_.name.view();
  const size_t dot = name.rfind(u'.');
  *extension = dot == name.npos ? CXString() : CXString(name.substr(dot + 1));
  return S_OK;
}

HRESULT CReadOnlyAsset::GetDates(uint32_t* created, uint32_t* modified) {
  *created = description_.created;
  *modified = description_.modified;
  return S_OK;
}

HRESULT CReadOnlyAsset::OpenDataStream(StreamMode mode, IDataStream** stream) {
  return mode == StreamMode::kRead ? openData().handOut(stream) : E_FAIL;
}

HRESULT CReadOnlyAsset::OpenForkStream(StreamMode mode, IDataStream** stream) {
  return mode == StreamMode::kRead ? openFork().handOut(stream) : E_FAIL;
}

HRESULT CReadOnlyAsset::IsSameAsset(IAssetAccess* other, bool* same) {
  *same = isSameObject(this, other);
  return S_OK;
}

HRESULT CReadOnlyAsset::GetContainer(IAssetAccess** container) {
  *container = nullptr;
  return S_FALSE;
}

HRESULT CMemberAsset::GetMemberKey(CLSID* store, CXString* key) {
  *store = store_;
  *key = key_;
  return S_OK;
}

HRESULT CMemberAsset::IsSameAsset(IAssetAccess* other, bool* same) {
  if (memberKeyOf(other, store_) != key_) {
    *same = false;
    return S_OK;
  }
  CInterfacePtr<IAssetAccess> otherContainer;
  const auto member = queryInterface<IAssetAccessInAsset>(other);
  if (FAILED(member->GetContainerAsset(otherContainer.out()))) return E_FAIL;
  return container_->IsSameAsset(otherContainer, same);
}

CInterfacePtr<IAssetAccess> unwrapped(IAssetAccess* asset) {
  if (const auto file = queryInterface<IWinFileAssetAccess>(asset)) return file.as<IAssetAccess>();
  if (const auto member = queryInterface<IMemberAsset>(asset)) return member.as<IAssetAccess>();
  return asset;
}

std::optional<CXString> memberKeyOf(IAssetAccess* asset, const CLSID& store) {
  const auto member = queryInterface<IMemberAsset>(asset);
  CLSID owner;
  CXString key;
  if (!member || FAILED(member->GetMemberKey(&owner, &key)) || owner != store) return std::nullopt;
  return key;
}
