// How a filter hands an opened movie or sound to a player. One thread uses it at a time.
#pragma once

#include "platform/com/unknown.h"

class CXString;

namespace media {
class Movie;
}

struct IQuickTimeMovie : IUnknown {
  static constexpr IID kIID = "42237EF0-0C2E-11D3-A012-0000C0E166DC"_guid;

  /// The movie belongs to this object, and is valid while that is held.
  virtual HRESULT GetMovie(media::Movie** movie) = 0;
};

/// The same for a player that opens files itself.
struct IActiveMovie : IUnknown {
  static constexpr IID kIID = "C9271431-C3AE-11D5-B5C2-0050BAEBA6C7"_guid;

  virtual HRESULT GetPath(CXString* path) = 0;
};
