// Loads the module that plays and records sound. Main thread only.
#pragma once

#include "platform/sound/sound_device.h"

namespace sound {

/// Null when the module is not installed.
Device* loadDevice();

}  // namespace sound
