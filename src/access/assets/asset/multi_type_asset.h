// The wrapper in which the filters get an asset. It answers for any interface that the asset, its source or a
// temporary copy in another store has; the copies are deleted with it. One thread uses it at a time.
#pragma once

#include <vector>

#include "access/assets/asset/single_type_asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"

class CMultiTypeAsset final : public ComDerived<CSingleTypeAsset, IMultiTypeAsset> {
 public:
  /// `source` and `stores` may be null.
  CMultiTypeAsset(IAssetAccess* asset, IAssetAccess* source, IAssetStoreMgr* stores)
      : ComDerived(asset), source_(source), stores_(stores) {}

  /// Always four characters each.
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;

  HRESULT GetSourceAccess(IAssetAccess** source) override { return source_.handOut(source); }
  HRESULT GetFileAccess(IAssetAccess** file, CXString* path) override;
  HRESULT QueryAs(const IID& iid, void** object) override;

 private:
  IAssetAccess* behind() const override { return source_ ? source_ : inner_; }
  HRESULT forwardQuery(const IID& iid, void** object) override;
  void finalRelease() override;
  bool askAccesses(const IID& iid, void** object);

  const CInterfacePtr<IAssetAccess> source_;
  const CInterfacePtr<IAssetStoreMgr> stores_;
  std::vector<CInterfacePtr<IAssetAccess>> copies_;
  CXString type_;
  CXString creator_;
};
