// What an EPS file says about the files that hold its colour plates. No state.
#pragma once

#include <array>
#include <optional>

#include "base/text/cxstring.h"

struct IAssetAccess;

struct DcsComments {
  enum Plate { kCyan, kMagenta, kYellow, kBlack };

  bool namesPlates() const {
    return std::ranges::any_of(plates, [](const CXString& name) { return !name.isEmpty(); });
  }

  CXString title;
  /// File names; empty for plates that are not named.
  std::array<CXString, 4> plates;
};

/// Nothing, and nothing reported, when the asset is no PostScript file.
std::optional<DcsComments> ReadDcsComments(IAssetAccess* asset);
