// What a catalog keeps of a picture in a document. The document's own reference comes from another store.
#pragma once

#include "interfaces/assets/outdated_reference.h"
#include "interfaces/assets/placed_reference.h"
#include "interfaces/assets/zip_assets.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/stores/opendocument/picture_asset.h"

class COpenDocumentAssetRef final : public ComDerived<CPackReference, IOutdatedReference, IPlacedReference> {
 public:
  /// An empty one.
  explicit COpenDocumentAssetRef(CInterfacePtr<IODFAssetStore> packages);
  COpenDocumentAssetRef(CInterfacePtr<IODFAssetStore> packages, IOpenDocumentAssetAccess& picture);

  /// Finds the picture wherever it has moved to.
  HRESULT Resolve(uint32_t flags, IAssetAccess* document, IAssetAccess** picture) override;
  bool IsOutdated(IAssetAccess* picture) override;
  bool NoteGone() override;

 private:
  bool isReference(PackView record) const override;
  std::optional<CXString> location() const override;

  const CInterfacePtr<IODFAssetStore> packages_;
};
