// References to files, and to what has no name or number inside its file that outlasts every change. Then its place
// helps to find it again.
#pragma once

#include "platform/com/unknown.h"

/// Answered by such references.
struct IPlacedReference : IUnknown {
  static constexpr IID kIID = "3E8B17D4-5C92-4A06-B1FD-70C4E62A98B3"_guid;

  /// The asset has gone from there, so what comes to its place later is another one. False if that is known already.
  virtual bool NoteGone() = 0;
};
