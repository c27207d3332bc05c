// References that know less about their assets than they could, since former versions have written them, or since the
// files around these assets have changed.
#pragma once

#include "platform/com/unknown.h"

struct IAssetAccess;

/// Answered by some references to what lies inside a file.
struct IOutdatedReference : IUnknown {
  static constexpr IID kIID = "6C1F0E82-7B3D-4E95-A4C6-2D98F15B7E03"_guid;

  /// Whether a new one would find the asset, to which this one leads now, after changes in which this one could not.
  virtual bool IsOutdated(IAssetAccess* asset) = 0;
};
