// The face through which plug-ins report the assets that a document refers to.
#pragma once

#include <functional>

#include "cataloging/tag/tag_context.h"
#include "interfaces/catalog/referenced_assets.h"

class CAssetXRefField;

namespace cataloging {

class TagReferences final : public TagFace<IReferencedAssets> {
 public:
  using TagFace::TagFace;

  HRESULT AddAssets(IAssetAccessCollection* assets) override;
  HRESULT AddFromMetadata(IPack* assets) override;
  HRESULT AddAsset(IAssetAccess* asset) override;
  HRESULT AddReference(const CXString& name, std::span<const uint8_t> location, int32_t recordID) override;

 private:
  /// Stores the references only when `change` succeeds and leaves some.
  HRESULT edit(const std::function<bool(CAssetXRefField&)>& change);
  bool addByLookup(IAssetAccess* asset, CAssetXRefField& references);
  bool catalogsMissingAssets() const;
  std::optional<int32_t> catalogMissingAsset(IAssetAccess* asset);
};

}  // namespace cataloging
