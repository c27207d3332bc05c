// The media references by which version-4 catalogs know their assets. No state.
#pragma once

#include <optional>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"

struct IAsset;
struct IAssetStoreMgr;

/// With the references that the installed stores understand, of which there may be none.
bool db4AssetFromMediaRef(const Pack& media, IAssetStoreMgr* stores, IAsset** asset);

/// Where the asset was, in the words of its own system.
struct MediaLocation {
  enum class System { kMacintosh, kWindows, kOther };

  System system = System::kOther;
  CXString fileName;
  CXString volumeName;
  CXString folderPath;
};

/// Nothing, with the error recorded, when the reference is damaged.
std::optional<MediaLocation> readMediaLocation(const Pack& media);
