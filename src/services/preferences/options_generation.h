// A number that grows whenever the options of any session of this process may have changed, so that what has been
// worked out from them can be kept until then. Safe on any thread.
#pragma once

#include <cstdint>

uint64_t optionsGeneration();
/// To be called once the change can be seen.
void noteOptionsChanged();
