#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/xmp/xmp_packet_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CXmpPacketReader>(CLSID_XmpPacketReader, "Orvid.Filter.XMP.1", "Orvid XMP Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
