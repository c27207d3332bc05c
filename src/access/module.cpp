// The classes of PictaraComponents that can be created by class id.
#include "base/com/module.h"

#include "access/options/options_mgr.h"

constexpr ComponentClass kClasses[] = {
    // Catalogs

    // Databases

    // Collections

    // Assets and filters

    // Options and users
    componentClass<COptionsMgr>(CLSID_OptionsMgr, "Orvid.OptionsMgr.1", "OptionsMgr"),
};

FOLIONIX_COMPONENT_MODULE(kClasses)
