// Files that belong together by their names. These names come from systems that ignore case.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"

/// The asset of that name in a folder, which may be null, or else one whose name differs only in case. Null, with
/// nothing reported, when there is none. Safe to call from any thread.
CInterfacePtr<IAssetAccess> findCompanion(IAssetAccess* folder, const CXString& name);

/// Whether anything of that name lies beside the asset, or a file whose name is the asset's with more behind it. For
/// the files that the host shows to its stores this costs next to nothing; of any other asset it is not known, so true.
bool mayHaveCompanion(IAssetAccess* asset, const CXString& name);

/// Null, with nothing reported, for an asset without one.
CInterfacePtr<IAssetAccess> folderOf(IAssetAccess* asset);
CXString nameOf(IAssetAccess* asset);
bool isSameAsset(IAssetAccess* a, IAssetAccess* b);
