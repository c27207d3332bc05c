/*
 * Registers the EPS reader as a filter component under its class ID and program name.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/eps/eps_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CEpsReader>(CLSID_EpsReader, "Orvid.Filter.EPS.1", "Orvid EPS Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
