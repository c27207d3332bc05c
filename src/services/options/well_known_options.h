// The integer options that a wrapper does not store but reads from the handling set or the application's preferences.
#pragma once

#include "services/options/options_source.h"

namespace well_known_options {

/// With its default when nothing answers. Nothing for an option that lies in the module's own stores.
std::optional<int32_t> read(OptionsSource& source, const CXString& handlingSet, const CXString& module,
                            const GUID& option);

/// What an option of the module's own stores reads as until it is written.
int32_t defaultOfStored(const GUID& option);

/// The stores, processors and bridges that are switched off.
std::vector<CLSID> inactiveModules(const HandlingSetModules& modules);

}  // namespace well_known_options
