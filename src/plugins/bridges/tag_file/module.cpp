#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/bridges/tag_file/tag_file_bridge.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CPictara_Metadata>(CLSID_TagFileBridge, "Orvid.AssetStore.Metadata.1", "Orvid Tag File Bridge",
                                      CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
