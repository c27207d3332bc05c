/*
 * Lists the store, the processor and the filter with their class ids, names and categories in one
 * table, from which FOLIONIX_COMPONENT_MODULE makes the module; the processor is registered in the
 * category of the asset stores.
 */
#include "base/com/module.h"

#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/stores/slides/processor.h"
#include "plugins/stores/slides/slide_filter.h"
#include "plugins/stores/slides/slide_store.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CSlideDeckStore>(CLSID_SlideDeckStore, "Orvid.AssetStore.PowerPoint.1",
                                    "Orvid PowerPoint AssetStore", CATID_AssetStore),
    componentClass<CPowerPointProcessor>(CLSID_SlideProcessor, "Orvid.AssetStore.PowerPointProcessor.1",
                                         "Orvid PowerPoint Processor", CATID_AssetStore),
    componentClass<CPP_Filter>(CLSID_SlideFilter, "Orvid.Filter.PowerPoint.1", "Orvid PowerPoint Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
