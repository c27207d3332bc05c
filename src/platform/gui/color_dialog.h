// The desktop's colour chooser. Main thread only.
#pragma once

#include <optional>

#include "platform/gui/types.h"

namespace gui {

/// Nothing when the user cancels, or when there is no user to ask. Custom colours are kept from one
/// call to the next.
std::optional<Color> chooseColor(Color initial);

}  // namespace gui
