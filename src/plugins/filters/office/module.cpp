/*
 * Registers the compound document reader as the one component of this module, in the category of
 * filters.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/office/ole_doc_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<COleDocReader>(CLSID_OleDocReader, "Orvid.Filter.CompDoc.1", "Orvid Compound Document Filter",
                                  CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
