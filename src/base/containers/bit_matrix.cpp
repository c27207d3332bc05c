#include "base/containers/bit_matrix.h"

#include "base/error/error.h"
#include "base/memory/bits.h"

CBitMatrix::CBitMatrix(uint32_t width, uint32_t height) {
  const ErrorSilencer silence;
  setSize(width, height);
}

HRESULT CBitMatrix::setSize(uint32_t width, uint32_t height) {
  if (width == 0) width = width_;
  if (height == 0) height = height_;
  if (width == 0 || height == 0) return fail(Error::kBadSize);
  if (!bits_ && !ommNewHdl(0, bits_.out())) return E_FAIL;

  const auto byteCount = static_cast<int64_t>((uint64_t{width} * height + 7) / 8);
  if (byteCount > bits_.size() && !ommResizeHdl(bits_, byteCount)) return E_FAIL;
  const uint32_t keptRows = std::min(height, height_);
  moveRows(keptRows, width);
  ommResizeHdl(bits_, byteCount);
  width_ = width;
  height_ = height;

  const size_t keptBits = bitNumber(0, keptRows);
  ummClearBits(bits_.data(), keptBits, byteCount * 8 - keptBits);
  return S_OK;
}

void CBitMatrix::moveRows(uint32_t rows, uint32_t newWidth) {
  uint8_t* bits = bits_.data();
  if (newWidth < width_) {
    for (size_t row = 1; row < rows; ++row) ummCopyBits(bits, row * width_, bits, row * newWidth, newWidth);
  } else if (newWidth > width_) {
    for (size_t row = rows; row-- > 0;) {
      ummCopyBits(bits, row * width_, bits, row * newWidth, width_);
      ummClearBits(bits, row * newWidth + width_, newWidth - width_);
    }
  }
}

bool CBitMatrix::getBit(uint32_t x, uint32_t y) const {
  return holds(x, y) && ummTestBit(bits_.data(), bitNumber(x, y));
}

void CBitMatrix::setBit(uint32_t x, uint32_t y) {
  if (holds(x, y)) ummSetBit(bits_.data(), bitNumber(x, y));
}

void CBitMatrix::clearBit(uint32_t x, uint32_t y) {
  if (holds(x, y)) ummClearBit(bits_.data(), bitNumber(x, y));
}

MutableByteSpan CBitMatrix::getBitMatrixPtr() {
  if (bits_) ommSetHdlLock(bits_, true);
  return bits_.bytes();
}

void CBitMatrix::releaseBitMatrixPtr() {
  if (bits_) ommSetHdlLock(bits_, false);
}
