/*
 * Answers requests for size and pixels from the shape that a subclass sets. getPixels checks
 * image, block, buffer size and depth before it writes anything, then fills the buffer with packed
 * rows, calling copyRow for each. The quality is merely kept and handed back.
 */
#include "plugins/sdk/pixmaps/row_pixmap.h"

#include "plugins/sdk/module/plug_in.h"

using plug_in::KitError;

HRESULT RowPixmap::getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) {
  if (shape_.depth == 0) return plug_in::fail(KitError::kNoImage);
  *depth = shape_.depth;
  *width = shape_.width;
  *height = shape_.height;
  return S_OK;
}

HRESULT RowPixmap::getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                             void* buffer) {
  if (shape_.depth == 0) return plug_in::fail(KitError::kNoImage);
  const PixelRect block{left, top, right, bottom};
  if (!block.liesWithin(shape_.width, shape_.height) || !block.fitsBuffer(shape_.depth, bufferSize)) {
    return plug_in::fail(KitError::kBadBlock);
  }
  // Leaves before the loop, which clears the last byte of a row and so needs a row that has one.
  if (block.width() == 0) return S_OK;
  if (shape_.depth != 1 && shape_.depth != 8 && shape_.depth != 24) return plug_in::fail(KitError::kUnsupportedDepth);

  const size_t rowBytes = packedRowBytes(shape_.depth, block.width());
  auto* target = static_cast<uint8_t*>(buffer);
  for (uint32_t y = top; y < bottom; ++y, target += rowBytes) {
    // Has to come before copyRow, because that byte can hold pixels as well.
    target[rowBytes - 1] = 0;  // The bits behind the last pixel.
    if (!copyRow(y, left, block.width(), target)) return E_FAIL;
  }
  return S_OK;
}

HRESULT RowPixmap::getQuality(int32_t* quality) {
  *quality = quality_;
  return S_OK;
}

HRESULT RowPixmap::setQuality(int32_t quality) {
  quality_ = quality;
  return S_OK;
}
