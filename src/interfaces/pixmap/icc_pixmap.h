// A picture in its own colour space, with the ICC profile that its file holds. One thread uses it at a time.
#pragma once

#include <vector>

#include "interfaces/pixmap/pixmap.h"

/// In kGrey 0 is black, in kCmyk 0 is no ink, and in kLab a and b are offset by 128.
enum class IccColorSpace : int32_t { kLab = 2, kRgb = 6, kGrey = 7, kCmyk = 10 };

/// What a filter is asked for. The object also answers IICCPixmap, and IMultiPage when it has pages.
struct IColorSyncPixmap : IUnknown {
  static constexpr IID kIID = "2A9DB090-0C6B-11D3-A012-0000C0E166DC"_guid;
};

struct IICCPixmap : IUnknown {
  static constexpr IID kIID = "40066093-E478-4526-8BD3-B8B9EA93617D"_guid;

  virtual HRESULT getFormat(uint32_t* depth, uint32_t* width, uint32_t* height, IccColorSpace* space) = 0;
  /// Empty when the file has none.
  virtual HRESULT getProfile(std::vector<uint8_t>* profile) = 0;
  /// As IPixmap::getPixels, with the samples of the colour space.
  virtual HRESULT getSamples(const PixelRect& block, uint32_t bufferSize, void* buffer) = 0;
};
