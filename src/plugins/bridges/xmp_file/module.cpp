#include "base/com/module.h"
#include "plugins/bridges/xmp_file/xmp_file_bridge.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CXmpFileBridge>(CLSID_XmpFileBridge, "Orvid.AssetStore.XMPFile.1", "Orvid XMP File Bridge",
                                   CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
