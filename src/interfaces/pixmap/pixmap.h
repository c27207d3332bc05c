// A picture whose pixels are read a block at a time: how thumbnails and previews travel between
// components. One thread uses a pixmap at a time.
//
// A block has its top row first, and rows of packedRowBytes() without padding. By depth:
//    1  most significant bit first; a set bit is black
//    8  grey, in which 0 is white and 255 is black
//   24  red, green, blue
//   32  red, green, blue, and a byte that carries no colour
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

constexpr uint64_t packedRowBytes(uint32_t depth, uint32_t width) { return (uint64_t{depth} * width + 7) / 8; }

struct IPixmap : IUnknown {
  static constexpr IID kIID = "A3636B80-61E5-11D2-8F22-0000C0E166DC"_guid;
  static constexpr int32_t kDefaultQuality = 1;

  /// E_FAIL while the pixmap has no image.
  virtual HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) = 0;
  /// Copies a rectangle, whose right and bottom are exclusive, in the pixmap's own depth.
  virtual HRESULT getPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t bufferSize,
                            void* buffer) = 0;
  /// Callers set the quality to ask for a better or a cheaper rendition. Any success code is success.
  virtual HRESULT getQuality(int32_t* quality) = 0;
  virtual HRESULT setQuality(int32_t quality) = 0;
};

/// Answered by a pixmap whose source has pages. IPixmap then describes the current page.
struct IMultiPage : IUnknown {
  static constexpr IID kIID = "4A421AF1-E10E-11D6-B6C4-0050BAEBA6C7"_guid;

  virtual HRESULT GetPageCount(uint32_t* count) = 0;
  /// The first page is 0.
  virtual HRESULT SetPage(uint32_t index) = 0;
  /// The largest width and height of any page; E_NOTIMPL when only rendering could tell.
  virtual HRESULT GetMaxPageSize(uint32_t* width, uint32_t* height) = 0;
};

/// The rectangle of a block, with the checks that every pixmap makes on it.
struct PixelRect {
  uint32_t left = 0;
  uint32_t top = 0;
  uint32_t right = 0;
  uint32_t bottom = 0;

  constexpr uint32_t width() const { return right - left; }
  constexpr uint32_t height() const { return bottom - top; }
  constexpr bool liesWithin(uint32_t pictureWidth, uint32_t pictureHeight) const {
    return left <= right && right <= pictureWidth && top <= bottom && bottom <= pictureHeight;
  }
  constexpr bool fitsBuffer(uint32_t depth, uint32_t bufferSize) const {
    return height() == 0 || packedRowBytes(depth, width()) <= bufferSize / height();
  }
};
