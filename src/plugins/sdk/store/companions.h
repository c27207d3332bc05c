// Files that belong together by their names. These names come from systems that ignore case.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"

/// The asset of that name in a folder, which may be null, or else one whose name differs only in case. Null, with
/// nothing reported, when there is none. Safe to call from any thread.
CInterfacePtr<IAssetAccess> findCompanion(IAssetAccess* folder, const CXString& name);

/// Null, with nothing reported, for an asset without one.
CInterfacePtr<IAssetAccess> folderOf(IAssetAccess* asset);
CXString nameOf(IAssetAccess* asset);
bool isSameAsset(IAssetAccess* a, IAssetAccess* b);
