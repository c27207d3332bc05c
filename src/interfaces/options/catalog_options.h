// Options that depend on a catalog, for whoever serves them to the catalog's clients.
#pragma once

#include "platform/com/unknown.h"

struct IDatabase;

/// Of an options object. It ties the options to a catalog, for the calling thread only.
struct IOptions2 : IUnknown {
  static constexpr IID kIID = "B7629411-6622-11D5-A0CF-0080AD783050"_guid;

  /// The caller keeps the catalog, which may be null, until it calls `releaseCatalog`.
  virtual HRESULT bindCatalog(IDatabase* catalog) = 0;
  virtual HRESULT releaseCatalog() = 0;
};
