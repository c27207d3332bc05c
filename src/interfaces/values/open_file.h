// Offered by streams over files.
#pragma once

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

struct IOpenFile : IUnknown {
  static constexpr IID kIID = "5D0C7A1E-83B2-4F96-9C41-E27A60B8D135"_guid;

  /// Where the file lies that is open. The path by which it was opened may lead elsewhere by now.
  virtual HRESULT getOpenPath(CXString* path) = 0;
};
