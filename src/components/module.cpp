// The classes of OrvidComponents that can be created by class id.
#include "base/com/module.h"

#include "components/dom/dom_implementation.h"
#include "components/errors/error.h"
#include "components/errors/error_list.h"

constexpr ComponentClass kClasses[] = {
    // Errors and progress
    componentClass<COrvidError>(CLSID_OrvidError, "Orvid.Error.1", "Orvid Error Utility"),
    componentClass<COrvidErrorList>(CLSID_OrvidErrorList, "Orvid.ErrorList.1", "Orvid Error List Utility"),

    // XML
    componentClass<CDOMImplementation>(CLSID_DOMImplementation, "Orvid.coms.DOMImplementation.1",
                                       "Orvid DOM Implementation"),
};

FOLIONIX_COMPONENT_MODULE(kClasses)
