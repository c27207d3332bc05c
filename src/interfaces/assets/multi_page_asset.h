// Answered by an asset that is a document, or one page of it, and knows its own contents.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IPixmap;

struct IMultiPageAssetAccess : IUnknown {
  static constexpr IID kIID = "B883057A-EA8E-4534-9123-2ECC2A11A01E"_guid;

  /// -1 for a whole document.
  virtual HRESULT GetPageIndex(int32_t* index) = 0;
  virtual HRESULT GetText(CXString* text) = 0;
  /// Sides in inches, and resolutions in pixels per inch.
  virtual HRESULT GetPageInfo(double* width, double* height, double* horizontalResolution, double* verticalResolution,
                              int32_t* colorMode) = 0;
  /// `kind` has the values of the option for the source of thumbnails. A `size` of 0 leaves it to the asset.
  virtual HRESULT GetPreview(int32_t kind, int32_t size, IPixmap** preview) = 0;
  /// One path a line.
  virtual HRESULT GetReferencedFiles(CXString* paths) = 0;
  virtual HRESULT GetFonts(CXString* names) = 0;
};
