/*
 * Lists the store and the filter for office documents, each with its class ID, program ID,
 * readable name and category, in the table from which the macro at the end makes the component
 * module.
 */
#include "base/com/module.h"

#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/stores/opendocument/class_ids.h"
#include "plugins/stores/opendocument/opendocument_filter.h"
#include "plugins/stores/opendocument/opendocument_store.h"

constexpr ComponentClass kClasses[] = {
    componentClass<COpenDocumentAssetStore>(CLSID_OpenDocumentStore, "Orvid.AssetStore.OpenDocument.1",
                                            "Orvid OpenDocument AssetStore", CATID_AssetStore),
    componentClass<COpenDocument_Filter>(CLSID_OpenDocumentFilter, "Orvid.Filter.OpenDocument.1",
                                         "Orvid OpenDocument Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
