/*
 * Registers the thumbnail processor as this module's one component class, in the asset store
 * category.
 */
#include "base/com/module.h"

#include "plugins/processors/thumbnail/thumbnail_source.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CThumbSource>(CLSID_ThumbSource, "Orvid.AssetStore.ThumbSource.1", "Orvid Thumbnail Provider",
                                 CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
