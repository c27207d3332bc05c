/*
 * Registers CDcsConverter with the plug-in host as an asset store, through a class table with this
 * single entry.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/processors/dcs/dcs_converter.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CDcsConverter>("5B9E8EC0-CCC7-11D2-8FA0-0000C0E166DC"_guid, "Orvid.AssetStore.DCS.1",
                                  "Orvid DCS 1.0 AssetStore", CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
