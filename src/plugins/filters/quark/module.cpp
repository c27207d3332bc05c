/*
 * Registers the reader as a component of the filter category, so that it can be created by its
 * class id.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/quark/quark_doc_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CQuarkDocReader>(CLSID_QuarkDocReader, "Orvid.Filter.QuarkXPress.1", "Orvid QuarkXPress Filter",
                                    CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
