// Offered by the engine's catalogs.
#pragma once

#include "platform/com/unknown.h"

struct IBrokenOffFile : IUnknown {
  static constexpr IID kIID = "2E9D6B40-7C15-4A83-B6F2-91D04E5A7C38"_guid;

  /// Whether the disk has broken a change off, so that the open catalog takes no more of them. Its file is whole:
  /// whoever opens that anew finds what was saved last.
  virtual HRESULT isBrokenOff(bool* brokenOff) = 0;
  /// Whether another program has put other content in the place of the open file, as when somebody copies a backup
  /// there. The open catalog then takes no more changes, and can be read no longer: only a new one knows the present
  /// content. To be called from one thread at a time.
  virtual HRESULT isOverwritten(bool* overwritten) = 0;
};
