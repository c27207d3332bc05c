// A file that stands in for an asset and is deleted with the last reference to it or to a stream that it opened,
// unless it was deleted before.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/com/interface_ptr.h"

struct IAssetStoreMgr;

/// Null for an asset that is no file.
CInterfacePtr<IAssetAccess> CreateFileAccessWrapper(IAssetAccess* file);

/// The asset's own file, or else a temporary copy; null when there is neither. `stores` may be null. The file stays as
/// long as the answer is held.
CInterfacePtr<IAssetAccess> GetVideoFilePath(IAssetAccess* asset, IAssetStoreMgr* stores, CXString* path);
