// Makes the members of ZIP archives assets. The parts of a document that is packed as an archive are not listed; stores
// that know such documents reach them through IODFAssetStore.
#pragma once

#include "plugins/sdk/store/store_module.h"
#include "plugins/stores/zip/zip_asset.h"

class CZipArchiveStore final : public ComDerived<CContainerStoreModule, IODFAssetStore> {
 public:
  CZipArchiveStore();

  HRESULT Initialize(IUnknown* host, IOptions* options) override;
  HRESULT HasSetup() override { return S_OK; }
  HRESULT Setup(bool* changed) override { return setUpZipStore(options(), changed); }

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;
  HRESULT GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) override;

  HRESULT GetContentMember(IAssetAccess* package, IAssetAccess** member) override;
  HRESULT GetStylesMember(IAssetAccess* package, IAssetAccess** member) override;
  HRESULT GetMetaMember(IAssetAccess* package, IAssetAccess** member) override;
  HRESULT GetManifestMember(IAssetAccess* package, IAssetAccess** member) override;
  HRESULT GetThumbnailMember(IAssetAccess* package, IAssetAccess** member) override;
  HRESULT GetPackageMember(IAssetAccess* package, const CXString& name, IAssetAccess** member) override;
  HRESULT GetPackageParser(IAssetAccess* package, IAssetParser** parser) override;

 private:
  CInterfacePtr<IAssetRef> newReference(IAssetAccess* asset) override;
  ZipStoreContext context() const { return {passwords_, kZipStoreOptions.load(options())}; }

  const std::shared_ptr<ZipPasswords> passwords_ = std::make_shared<ZipPasswords>();
};
