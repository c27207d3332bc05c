/*
 * Lists the video filter, asset store and asset processor with their class IDs, program names,
 * readable names and categories, and exports them as the components of this module.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/filter/mpeg_filter.h"
#include "plugins/stores/video/processor/video_processor.h"
#include "plugins/stores/video/store/mpeg_asset_store.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CMPEGFilter>(CLSID_MPEGFilter, "Orvid.Filter.MPEG.1", "Orvid MPEG Filter", CATID_Filter),
    componentClass<CMPEGAssetStore>(CLSID_MPEGAssetStore, "Orvid.AssetStore.MPEG.1", "Orvid MPEG AssetStore",
                                    CATID_AssetStore),
    componentClass<CVideoAssetProcessor>(CLSID_VideoAssetProcessor, "Orvid.AssetProcessor.Video.1",
                                         "Orvid Video AssetProcessor", CATID_AssetStore),
};
// The macro is given only the table, so a component missing from it is not offered.
FOLIONIX_COMPONENT_MODULE(kClasses)
