// How a filter lets the slow part of reading an asset be done early, on another thread. What it then stores in the
// record must be the same as without.
#pragma once

#include "platform/com/unknown.h"

struct IAssetAccess;

/// The work for one asset, and then its result, which only the filter that has made it understands.
struct IReadAhead : IUnknown {
  static constexpr IID kIID = "8C1F5A42-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  /// Called once, on any thread, so it uses neither the asset nor the host. It reports nothing: after a failure the
  /// filter reads the asset as usual.
  virtual void Run() = 0;
};

/// Answered by filters.
struct IFilterReadAhead : IUnknown {
  static constexpr IID kIID = "8C1F5A43-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  /// For a plain file. S_FALSE when it is not of the format, or too small to be worth it.
  virtual HRESULT NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) = 0;
};

/// Answered by the filter manager.
struct IFilterMgrReadAhead : IUnknown {
  static constexpr IID kIID = "8C1F5A48-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  /// From the first filter that has such work for a plain file; S_FALSE when none has.
  virtual HRESULT NewReadAhead(IAssetAccess* asset, IReadAhead** work) = 0;
};

/// Answered by the record that a filter fills.
struct IReadAheadHolder : IUnknown {
  static constexpr IID kIID = "8C1F5A44-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  /// The finished work for the record's asset, or null. A filter may also be reading something inside that asset.
  virtual IReadAhead* PeekReadAhead() = 0;
};
