/*
 * Offers CMacBinStore to the host as a component of the asset store category, created through
 * CLSID_MacBinStore.
 */
#include "base/com/module.h"

#include "plugins/stores/mac_binary/mac_binary_asset.h"
#include "plugins/stores/mac_binary/mac_binary_store.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CMacBinStore>(CLSID_MacBinStore, "Orvid.AssetStore.MacBinary.1", "Orvid MacBinary AssetStore",
                                 CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
