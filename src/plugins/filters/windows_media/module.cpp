/*
 * Registers CWmvInspector as a filter component, under its class id and its program id.
 */
#include "base/com/module.h"
#include "plugins/filters/windows_media/wmv_inspector.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CWmvInspector>(CLSID_WmvInspector, "Orvid.Filter.WMV.1", "Orvid WMV Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
