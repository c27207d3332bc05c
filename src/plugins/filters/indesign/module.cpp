/*
 * Registers the InDesign filter class as the single component that this module offers.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/indesign/indd_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CInddReader>(CLSID_InddReader, "Orvid.Filter.InDesign.1", "Orvid InDesign Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
