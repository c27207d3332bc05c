// What a list of assets knows of those that belong together.
#pragma once

#include "platform/com/unknown.h"

/// A collection without it holds single assets.
struct IAssetFamilies : IUnknown {
  static constexpr IID kIID = "1B414733-5D83-4E4B-9E5B-C9E8554EA6C0"_guid;

  /// Whether the asset belongs to the one before it, as an XMP file does to its picture.
  virtual HRESULT BelongsToPrevious(int32_t index, bool* belongs) = 0;
};
