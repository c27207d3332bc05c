#include "base/com/module.h"

#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/stores/zip/zip_store.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CZipArchiveStore>(CLSID_ZipArchiveStore, "Orvid.AssetStore.Zip.1", "Orvid Zip AssetStore",
                                     CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
