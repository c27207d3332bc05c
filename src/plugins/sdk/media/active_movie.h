// The path of a movie or sound asset, for a player that opens files itself.
#pragma once

#include "interfaces/plugins/movie_object.h"
#include "platform/com/com_object.h"
#include "plugins/sdk/store/asset_file.h"

class CWMV_ActiveMovie final : public ComObject<IActiveMovie> {
 public:
  /// E_FAIL for an asset that is no file.
  static HRESULT Create(IAssetAccess* asset, void** object);

  /// False for an asset that is no file. The object keeps it, and with it a copy that was made of it.
  bool SetFile(IAssetAccess* asset);
  HRESULT GetPath(CXString* path) override;

 private:
  CInterfacePtr<IAssetAccess> asset_;
  AssetFile file_;
};
