/*
 * Answers questions about the asset types of file-like stores, and turns saved or live members
 * into references. Both reference calls lean on the derived store's newReference: it makes the
 * object, and the caller's `reference` is set only after that object has loaded its record or the
 * member has told its container.
 */
#include "plugins/sdk/store/store_module.h"

#include <algorithm>

#include "interfaces/assets/file_asset_access.h"

namespace file_asset_type {
namespace {

/// The second one is in no use any more, but catalogs may name it.
constexpr GUID kTypes[] = {kFileAssetType, "00000065-0066-0000-0000-000000000000"_guid};

}  // namespace

HRESULT GetCount(int32_t* count) {
  *count = std::size(kTypes);
  return S_OK;
}

HRESULT GetID(int32_t index, GUID* type) {
  // The table has two entries, so 0 and 1 pass; 2 gets E_FAIL and leaves `type` as it was.
  if (index < 0 || index >= std::ssize(kTypes)) return E_FAIL;
  *type = kTypes[index];
  return S_OK;
}

HRESULT GetName(const GUID& type, CXString* name, CXString* description) {
  if (std::ranges::count(kTypes, type) == 0) return E_FAIL;
  *name = plug_in::string(plug_in::kFileTypeString);
  *description = plug_in::string(plug_in::kFileTypeDescriptionString);
  return S_OK;
}

}  // namespace file_asset_type

HRESULT CStoreModule::CanAcceptDrop(IUnknown*, bool* accepted) {
  *accepted = false;
  return S_OK;
}

HRESULT CContainerStoreModule::GetFieldString(CXString* text) {
  *text = u"$Categories";
  return S_OK;
}

HRESULT CContainerStoreModule::NewAssetRef(IDataStream* saved, IAssetRef** reference) {
  const auto loaded = newReference(nullptr);
  return loaded && SUCCEEDED(loaded->LoadFromPack(saved)) ? loaded.handOut(reference) : E_FAIL;
}

HRESULT CContainerStoreModule::CreateAssetRefInAsset(IAssetAccess* asset, IAssetRef** reference,
                                                     IAssetAccess** container) {
  const auto member = queryInterface<IAssetAccessInAsset>(asset);
  const auto made = member ? newReference(asset) : nullptr;
  // `made` is null whenever `member` is, so testing it first keeps a null `member` from being
  // called.
  if (!made || FAILED(member->GetContainerAsset(container))) return E_NOTIMPL;
  return made.handOut(reference);
}
