/*
 * Registers the FreeHand reader as a filter component under its class ID and program name.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/freehand/fh_doc_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CFhDocReader>(CLSID_FhDocReader, "Orvid.Filter.FhDocReader.1", "Orvid FhDocReader", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
