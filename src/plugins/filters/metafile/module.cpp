/*
 * Registers CWmfReader as the one component class of this module, in the category of filters.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/metafile/wmf_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CWmfReader>(CLSID_WmfReader, "Orvid.Filter.WMF.1", "Orvid WMF Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
