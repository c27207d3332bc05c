// What a catalog keeps of a slide: its id, and its place at the time. The presentation has a reference of its own.
#pragma once

#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "plugins/sdk/store/pack_reference.h"

class CPowerPointAssetRef final : public CPackReference {
 public:
  explicit CPowerPointAssetRef(IAssetStoreMgr* stores, std::optional<CSlide> slide = {});

  HRESULT SaveToPack(IDataStream* stream) override;
  HRESULT LoadFromPack(IDataStream* stream) override;
  HRESULT GetDisplayName(CXString* kind, CXString* location) override;
  /// Finds the slide by its id, wherever it has moved to.
  HRESULT Resolve(uint32_t flags, IAssetAccess* presentation, IAssetAccess** slide) override;

 private:
  bool isReference(PackView record) const override;
  std::optional<CXString> location() const override;

  const CInterfacePtr<IAssetStoreMgr> stores_;
};
