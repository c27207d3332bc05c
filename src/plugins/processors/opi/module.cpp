/*
 * Registers COpiConverter with the plug-in host as an asset store, through a class table with this
 * single entry.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/processors/opi/opi_converter.h"

constexpr ComponentClass kClasses[] = {
    componentClass<COpiConverter>("FCD43330-CD7C-11D2-8FA2-0000C0E166DC"_guid, "Orvid.AssetStore.OPI.1",
                                  "Orvid OPI AssetStore", CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
