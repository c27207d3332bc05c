/*
 * Registers the pixel converter as a component of the asset store category, under its class and
 * program identifiers.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/processors/pixel/pixel_converter.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CPixelConverter>(CLSID_PixelConverter, "Orvid.AssetStore.PixConvert.1",
                                    "Orvid PixelConverter AssetStore", CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
