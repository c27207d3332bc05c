// What a catalog keeps of a slide: its id, its place at the time, and digests of all slides' texts. The presentation
// has a reference of its own.
#pragma once

#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/outdated_reference.h"
#include "interfaces/assets/placed_reference.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "plugins/sdk/store/pack_reference.h"

class CPowerPointAssetRef final : public ComDerived<CPackReference, IOutdatedReference, IPlacedReference> {
 public:
  explicit CPowerPointAssetRef(IAssetStoreMgr* stores);
  CPowerPointAssetRef(IAssetStoreMgr* stores, CSlide slide, IAssetAccess* presentation);

  HRESULT SaveToPack(IDataStream* stream) override;
  HRESULT LoadFromPack(IDataStream* stream) override;
  HRESULT GetDisplayName(CXString* kind, CXString* location) override;
  /// Finds the slide wherever it has moved to.
  HRESULT Resolve(uint32_t flags, IAssetAccess* presentation, IAssetAccess** slide) override;
  bool IsOutdated(IAssetAccess* slide) override;
  bool NoteGone() override;

 private:
  bool isReference(PackView record) const override;
  std::optional<CXString> location() const override;

  const CInterfacePtr<IAssetStoreMgr> stores_;
};
