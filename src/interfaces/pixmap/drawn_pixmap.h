// Answered by a pixmap that is drawn from text and lines, and so can have any size.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

struct IDrawnPixmap : IUnknown {
  static constexpr IID kIID = "164DA201-F4BB-4D33-8620-1C4C30611E5C"_guid;

  /// The new size is near the one asked for, or smaller where that is too large. After a failure the picture stays.
  virtual HRESULT Redraw(uint32_t longSide) = 0;
};
