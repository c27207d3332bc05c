// An asset that a processor or an action is making. Unless it is kept, it is deleted with this object, so a step that
// fails can simply return. One thread uses it.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/store/asset_replacement.h"

struct IAssetStoreMgr;

/// What a file will be called and what it will be.
struct TargetFile {
  CXString name;
  CXString extension;  ///< Without the dot; the name has it too.
  CXString macType{};
  CXString macCreator{};
};

class ResultAsset {
 public:
  /// Takes charge of an asset that was just made; null for a failure.
  explicit ResultAsset(CInterfacePtr<IAssetAccess> asset) : asset_(std::move(asset)) {}
  /// An empty file in a folder, under a free variant of its name. What is made of `source` is named as `NewNames` does:
  /// no XMP file there describes it, but for the source's own, and no name differs from its own in nothing but case.
  ResultAsset(IAssetStoreMgr* stores, IAssetAccess* folder, const TargetFile& file, IAssetAccess* source = nullptr);
  ResultAsset(ResultAsset&&) noexcept = default;
  ResultAsset& operator=(ResultAsset&&) = delete;
  /// Leaves a folder alone, which may have been there before.
  ~ResultAsset();

  explicit operator bool() const { return asset_ != nullptr; }
  IAssetAccess* get() const { return asset_; }
  IAssetAccess* operator->() const { return asset_; }

  /// Null when it cannot be written. The asset stays empty until it is kept, so nobody ever sees half of it.
  CInterfacePtr<IDataStream> openForWriting();

  /// For the caller to hold on to: the asset is finished. Null, with an error, when that fails.
  [[nodiscard]] CInterfacePtr<IAssetAccess> keep();

 private:
  CInterfacePtr<IAssetAccess> asset_;
  std::unique_ptr<AssetReplacement> content_;
  CInterfacePtr<IDataStream> stream_;  ///< Of the content.
};
