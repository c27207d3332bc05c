// What works on asset files for one asset handling set. The session owns it, and keeps it until it closes. The
// managers are empty as long as only the options have been asked for.
#pragma once

#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/options/options.h"
#include "platform/com/interface_ptr.h"

struct CAppEnv {
  CInterfacePtr<IOptions> options;
  CInterfacePtr<IAssetStoreMgr> assetStoreMgr;
  CInterfacePtr<IFilterMgr> filterMgr;
};
