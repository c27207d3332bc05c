/*
 * Lists the MP3 filter's class, names and category for the component module.
 */
#include "base/com/module.h"
#include "plugins/filters/mp3/mp3_inspector.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CMp3Inspector>(CLSID_Mp3Inspector, "Orvid.Filter.MP3.1", "Orvid MP3 Filter", CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)
