// What the OPI converter offers to the application beyond its conversions.
#pragma once

#include "interfaces/assets/asset_access.h"

struct IAsset;

/// Which of a picture's two files stands for it: a handling set's option, kept with the converter's.
inline constexpr GUID kOPIResolutionOption = "828BF80C-AA29-11D2-8E57-008048FDADA5"_guid;
enum class OPIResolution : int32_t { kLow = 0, kHigh = 1, kAsCataloged = 2 };

struct IOPIAssetProcessor : IUnknown {
  static constexpr IID kIID = "D97DF89A-6E80-451F-AF23-86AF6BC6B8FC"_guid;

  /// Finds the asset's counterpart from its stored path alone, so the asset itself need not be within reach.
  virtual HRESULT GetOPIFileOffline(IAsset* asset, const CXString& conversion, uint32_t flags,
                                    IAssetAccess** result) = 0;
};
