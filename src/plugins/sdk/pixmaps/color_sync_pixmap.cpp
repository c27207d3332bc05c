/*
 * Hands out a decoded picture's format, color profile and samples, the samples copied straight
 * from its rows without any color conversion.
 */
#include "plugins/sdk/pixmaps/color_sync_pixmap.h"

#include <algorithm>

HRESULT CColorSyncPixmap::getFormat(uint32_t* depth, uint32_t* width, uint32_t* height, IccColorSpace* space) {
  *depth = bitsPerPixel();
  *width = picture_.size.width;
  *height = picture_.size.height;
  *space = space_;
  return S_OK;
}

HRESULT CColorSyncPixmap::getProfile(std::vector<uint8_t>* profile) {
  *profile = profile_;
  return S_OK;
}

HRESULT CColorSyncPixmap::getSamples(const PixelRect& block, uint32_t bufferSize, void* buffer) {
  // Both checks come before the first copy, so a refused block leaves the buffer unchanged.
  if (!block.liesWithin(picture_.size.width, picture_.size.height) || !block.fitsBuffer(bitsPerPixel(), bufferSize)) {
    return E_INVALIDARG;
  }
  auto* target = static_cast<uint8_t*>(buffer);
  const size_t channels = picture_.channels;
  for (uint32_t y = block.top; y < block.bottom; ++y) {
    // Rows are packed without padding: the target moves on by the block's width times the
    // channels.
    target = std::copy_n(picture_.row(y) + block.left * channels, block.width() * channels, target);
  }
  return S_OK;
}
