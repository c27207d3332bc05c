// How filters that read the same file one after the other spare each other the work.
#pragma once

#include "platform/com/unknown.h"

/// Answered by the record that filters fill. It keeps what one of them has left, for those that come after it and know
/// that kind of object.
struct ISharedFindings : IUnknown {
  static constexpr IID kIID = "8C1F5A46-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  virtual void SetFindings(IUnknown* findings) = 0;
  /// Null when there is nothing. It may be about something inside the record's asset.
  virtual IUnknown* PeekFindings() = 0;
};
