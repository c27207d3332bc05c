// Answered by an asset that is an image inside a PDF file.
#pragma once

#include "platform/com/unknown.h"

struct IDataStream;
struct IPixmap;

struct IPDFImageAssetAccess : IUnknown {
  static constexpr IID kIID = "65893687-2750-426E-B741-5F2F5AACEA2C"_guid;

  /// The resolution is in pixels per inch.
  virtual HRESULT GetImageInfo(uint32_t* bitsPerPixel, uint32_t* width, uint32_t* height, double* horizontalResolution,
                               double* verticalResolution) = 0;
  virtual HRESULT GetPixmap(IPixmap** pixmap) = 0;
  /// The image's own XMP packet.
  virtual HRESULT GetMetadata(IDataStream** packet) = 0;
};
