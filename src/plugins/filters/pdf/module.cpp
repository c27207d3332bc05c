#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/pdf/pdf_inspector.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CPdfInspector>(CLSID_PdfInspector, "Orvid.Filter.PDF.1", "Orvid PDF Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
