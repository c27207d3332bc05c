/*
 * Registers the reader under its class id and the filter category, so that hosts can create it.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/any_file/any_file_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CAnyFileReader>(CLSID_AnyFileReader, "Orvid.Filter.Generic.1", "Orvid Generic Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
