// What a list of assets knows of them, beside the assets.
#pragma once

#include "platform/com/unknown.h"

struct IAssetInformation;

/// A collection without it holds single assets.
struct IAssetFamilies : IUnknown {
  static constexpr IID kIID = "1B414733-5D83-4E4B-9E5B-C9E8554EA6C0"_guid;

  /// Whether the asset belongs to the one before it, as an XMP file does to its picture.
  virtual HRESULT BelongsToPrevious(int32_t index, bool* belongs) = 0;
};

/// A list without it knows no records.
struct IAssetRecords : IUnknown {
  static constexpr IID kIID = "5E2C358F-511F-4D01-8CC4-BF25E240CEB4"_guid;

  /// Null for an asset without one.
  virtual HRESULT GetRecord(int32_t index, IAssetInformation** record) = 0;
};
