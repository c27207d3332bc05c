// A matrix of bits that keeps its contents when resized. Rows follow each other without padding, and the first bit of
// a byte is its most significant. It takes no lock.
#pragma once

#include "base/memory/handle.h"
#include "platform/com/hresult.h"

class CBitMatrix {
 public:
  CBitMatrix() = default;

  /// Stays 0 x 0, with no error, when that size cannot be had.
  CBitMatrix(uint32_t width, uint32_t height);

  /// A 0 keeps that dimension. New bits are clear.
  HRESULT setSize(uint32_t width, uint32_t height);
  uint32_t getWidth() const { return width_; }
  uint32_t getHeight() const { return height_; }

  /// Outside the matrix bits read as clear and cannot be changed.
  bool getBit(uint32_t x, uint32_t y) const;
  void setBit(uint32_t x, uint32_t y);
  void clearBit(uint32_t x, uint32_t y);

  /// The storage, which stays where it is until `releaseBitMatrixPtr`.
  MutableByteSpan getBitMatrixPtr();
  void releaseBitMatrixPtr();

 private:
  bool holds(uint32_t x, uint32_t y) const { return x < width_ && y < height_; }
  size_t bitNumber(uint32_t x, uint32_t y) const { return size_t{y} * width_ + x; }
  void moveRows(uint32_t rows, uint32_t newWidth);

  OwnedHandle bits_;
  uint32_t width_ = 0;
  uint32_t height_ = 0;
};
