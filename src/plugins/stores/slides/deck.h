// A presentation as its slides share it. It may lie anywhere, and LibreOffice needs a file, so a temporary copy is made
// when there is none. It lives as long as any of the slides.
#pragma once

#include <memory>
#include <mutex>

#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/store/asset_file.h"

/// Whether it is a presentation file, and neither a slide of one nor a presentation that was opened through this store.
bool IsPresentationAsset(IAssetAccess* asset);
/// Null for an asset that is neither.
CInterfacePtr<IPowerPointAssetAccess> slideBehind(IAssetAccess* asset);

/// Safe to call from any thread.
class Deck {
 public:
  Deck(IAssetStoreMgr* stores, IAssetAccess* asset);

  IAssetAccess* asset() const { return asset_; }
  IAssetStoreMgr* stores() const { return stores_; }

  /// Nothing, with an error, when there is no file and no copy can be made.
  std::optional<CXString> path();
  /// Reports a presentation that cannot be changed, or not without a loss.
  bool mayChange() const;
  /// To be called after each change of the file. A copy takes the presentation's place; if that fails, it is kept and
  /// the error names it.
  bool writeBack();

 private:
  const CInterfacePtr<IAssetStoreMgr> stores_;
  const CInterfacePtr<IAssetAccess> asset_;
  std::mutex lock_;
  AssetFile file_;
};
