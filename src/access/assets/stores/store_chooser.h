#pragma once

#include <vector>

#include "interfaces/assets/asset_store.h"
#include "platform/com/interface_ptr.h"

namespace assets {

using StoreList = std::vector<CInterfacePtr<IAssetStore>>;

/// Asks the user, on the main thread, when there are several candidates. With nobody to ask, the first is taken.
HRESULT ChooseAssetStore(const StoreList& candidates, CInterfacePtr<IAssetStore>& chosen);

}  // namespace assets
