#include "plugins/sdk/store/pack_reference.h"

#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/store/asset_helpers.h"

HRESULT CPackReference::GetStoreClassID(CLSID* store) {
  *store = store_;
  return S_OK;
}

HRESULT CPackReference::SaveToPack(IDataStream* stream) {
  return toResult(state_ && WritePackToStream(stream, state_));
}

HRESULT CPackReference::LoadFromPack(IDataStream* stream) {
  Pack loaded = ReadPackFromStream(stream);
  if (!loaded.view().isRecord() || !isReference(loaded)) return E_FAIL;
  state_ = std::move(loaded);
  return S_OK;
}

HRESULT CPackReference::GetDisplayName(CXString* kind, CXString* location) {
  const auto found = this->location();
  if (!found) return E_FAIL;
  *kind = plug_in::string(plug_in::kAssetKindString);
  *location = *found;
  return S_OK;
}
