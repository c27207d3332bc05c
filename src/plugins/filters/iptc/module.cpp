/*
 * Registers the IPTC filter class as the single component that this module offers.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/iptc/iptc_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CIptcReader>(CLSID_IptcReader, "Orvid.Filter.IPTC.1", "Orvid IPTC Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
