// What the stores and processors share: names for copies, copying between streams, and packs in streams.
#pragma once

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"

struct IProgress;

/// The copy name where the asset has one, else its name; empty when neither can be read.
CXString copyNameOf(IAssetAccess* asset);

/// Fit to be one component of a path on any common file system. An empty name stays empty.
CXString safeFileName(const CXString& name);

/// The safe name of a copy, apart from its extension.
struct CopyName {
  explicit CopyName(IAssetAccess* source);

  /// "photo.jpg" for 0, then "photo1.jpg" and so on.
  CXString variant(int32_t number) const;

  CXString base;
  CXString extension;  ///< With its dot, or empty.
};

/// Copies all of `source`, whose position is kept. `progress`, which may be null, runs from start to end meanwhile;
/// E_ABORT when it is cancelled.
HRESULT copyStream(IDataStream* source, IDataStream* target, IProgress* progress);

/// The stream holds nothing but the pack, in stored byte order.
Pack ReadPackFromStream(IDataStream* stream);
bool WritePackToStream(IDataStream* stream, PackView pack);
