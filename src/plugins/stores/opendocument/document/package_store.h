// The way to the parts of packages.
#pragma once

#include "interfaces/assets/zip_assets.h"
#include "platform/com/interface_ptr.h"

struct IAssetStoreMgr;

/// Null when the host has no store for archives. Reports nothing.
CInterfacePtr<IODFAssetStore> odfPackageStore(IAssetStoreMgr* stores);
