// Copies a rectangle of pixels into another, scaling it and converting its depth.
#pragma once

#include <cstddef>
#include <cstdint>

/// A rectangle in rows that lie in memory, in the layouts of interfaces/pixmap/pixmap.h.
template <class Byte>
struct PixelBlock {
  Byte* firstRow = nullptr;
  size_t rowBytes = 0;
  uint32_t depth = 0;
  /// In pixels from the start of each row.
  size_t left = 0;
  size_t width = 0;
  size_t height = 0;

  Byte* row(size_t y) const { return firstRow + y * rowBytes; }
};

using SourceBlock = PixelBlock<const uint8_t>;
using TargetBlock = PixelBlock<uint8_t>;

/// Averages where the target is smaller and interpolates where it is larger. Depths 2, 4 and 16 can
/// only be copied as they are; anything else with them answers false and writes nothing.
///
/// The blocks may start at the same byte when the target is no wider, no higher and has no longer rows.
bool scalePixelBlock(const SourceBlock& source, const TargetBlock& target);
