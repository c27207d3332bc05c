// The depth and size of a pixmap.
#pragma once

#include <algorithm>

#include "interfaces/pixmap/pixmap_operations.h"

struct PictureFormat {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;

  friend bool operator==(const PictureFormat&, const PictureFormat&) = default;

  bool read(IPixmap* pixmap) { return SUCCEEDED(pixmap->getDimensions(&depth, &width, &height)); }
  HRESULT apply(IPixmapOperations* pixmap) const { return pixmap->setFormat(depth, width, height); }

  uint64_t byteCount() const { return packedRowBytes(depth, width) * height; }

  /// So that no side is longer than `size`, in the same proportion. Black and white becomes grey.
  PictureFormat fittedInto(uint32_t size) const {
    const uint32_t longest = std::max(width, height);
    const uint32_t newDepth = depth == 1 ? 8 : depth;
    if (longest <= size) return {newDepth, width, height};
    const auto scaled = [&](uint32_t side) {
      return std::max(static_cast<uint32_t>(uint64_t{side} * size / longest), 1U);
    };
    return {newDepth, scaled(width), scaled(height)};
  }
};

/// Clockwise.
inline int32_t quarterTurns(uint32_t rotation) { return static_cast<int32_t>(rotation & 3); }
