// Answered by assets that a QuarkXPress document server or extension offers, which know their own contents.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IPack;

/// The part of a document that an asset stands for. Its two numbers mean something only to the document.
struct IQXPDocument : IUnknown {
  static constexpr IID kIID = "AA073151-C7AF-11D5-B5C5-0050BAEBA6C7"_guid;

  /// Writes a picture of the part into the file.
  virtual HRESULT WritePreview(int32_t first, int32_t second, const CXString& path) = 0;
  /// A record of the sizes, fonts, colours, texts and placed files. A `textLimit` of 0 leaves the text out.
  virtual HRESULT GetDocumentRecord(int32_t first, int32_t second, int32_t textLimit, IPack** record) = 0;
};

struct IQXPAssetAccess : IUnknown {
  static constexpr IID kIID = "D1D9F603-A377-11D5-B5A2-0050BAEBA6C7"_guid;

  virtual HRESULT GetSelectors(int32_t* first, int32_t* second) = 0;
  virtual HRESULT GetDocument(IQXPDocument** document) = 0;
};

struct IQuarkDDSAssetAccess : IUnknown {
  static constexpr IID kIID = "61D582A0-D8C0-40B9-B595-8A98DDAF9F77"_guid;

  virtual HRESULT GetDocumentRecord(IPack** record) = 0;
  /// Counted from 1; 0 for the first.
  virtual HRESULT GetLayoutNumber(int32_t* layout) = 0;
};
