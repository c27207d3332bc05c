// The lasting, store-independent name of an asset: the references that the stores have made for it and for each
// container around it. One thread uses it at a time.
#pragma once

#include <vector>

#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/options/options.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"

class CAssetObj final : public ComObject<IAsset, IAsset2, IAsset3, IAsset4, IAsset5, IAsset6> {
 public:
  CAssetObj(IAssetStoreMgr* stores, IOptions* options) : stores_(stores), options_(options) {}

  HRESULT SaveToStream(IDataStream* stream) override;
  HRESULT LoadFromStream(IDataStream* stream) override;
  HRESULT AddAssetRef(IAssetRef* reference) override;
  HRESULT GetLevelCount(int32_t* count) override;
  HRESULT GetRefCount(int32_t level, int32_t* count) override;
  HRESULT GetRef(int32_t level, int32_t index, IAssetRef** reference) override;
  HRESULT ToXMLNode(IDOMDocument* document, IDOMNode** node) override;
  HRESULT RefToXMLNode(int32_t level, int32_t index, IDOMDocument* document, IDOMNode** node) override;
  HRESULT FromXMLNode(IDOMNode* node) override;
  HRESULT ReplaceRefFromXMLNode(int32_t level, int32_t index, IDOMNode* node) override;
  HRESULT SaveToStreamUnderRecord(IUnknown* record, IDataStream* stream) override;
  HRESULT SaveToStreamUnder(IAsset* container, IDataStream* stream) override;
  HRESULT SetFromRecord(IAssetTag* record) override;

  // From and to an open asset: asset_resolution.cpp
  HRESULT SetFromAssetAccess(IAssetAccess* access) override { return SetFromAssetAccess2(access, true); }
  HRESULT SetFromAssetAccess2(IAssetAccess* access, bool mayAskServers) override;
  HRESULT GetAssetAccess(uint32_t flags, IAssetAccess** access) override;
  HRESULT GetAccessOnServer(IAssetAccess** access) override;
  HRESULT IsSameAsset(IAsset* other, int32_t mode, bool* same) override;

 private:
  /// Alternatives, any of which may open the level.
  using Level = std::vector<CInterfacePtr<IAssetRef>>;

  CInterfacePtr<IPack> buildPack() const;
  bool readLevels(IPack* pack);
  bool readReference(IPack* item, Level& level) const;
  bool saveUnder(IPack* container, IDataStream* stream) const;
  bool hasLevel(int32_t level) const { return level >= 0 && level < std::ssize(levels_); }

  CInterfacePtr<IAssetStore> storeOf(const CLSID& id) const;
  bool isStoreOn(const CLSID& id) const;
  bool isStoreOn(IAssetRef* reference) const;
  Level referencesOf(IAssetAccess* access, bool mayAskServers, CInterfacePtr<IAssetAccess>& container) const;
  bool mayTransfer() const;
  CInterfacePtr<IAssetAccess> resolveLevels(uint32_t flags, bool mayTransfer) const;
  CInterfacePtr<IAssetAccess> resolveLevel(const Level& level, uint32_t flags, IAssetAccess* container) const;
  void reportUnresolved(const Level& level) const;
  CInterfacePtr<IAssetAccess> fetchFromServer() const;

  const CInterfacePtr<IAssetStoreMgr> stores_;
  const CInterfacePtr<IOptions> options_;
  std::vector<Level> levels_;
  /// As it was read, so with the references of stores that only a server has.
  CInterfacePtr<IPack> pack_;
  CInterfacePtr<IAssetAccess> resolved_;
  CInterfacePtr<IAssetTag> record_;
};
