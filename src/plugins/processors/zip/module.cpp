#include "base/com/module.h"

#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/processors/zip/zip_processor.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CZipProcessor>(CLSID_ZipProcessor, "Orvid.AssetProcessor.Zip.1", "Orvid Zip AssetProcessor",
                                  CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
