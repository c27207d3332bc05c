// What a change of the desktop's colours means for those that are in use. Main thread only.
#pragma once

#include "platform/gui/types.h"

namespace gui {

/// Takes note of the theme's colours. Called when the program starts and whenever they change.
void noteThemeColors();
/// The colour that the background of windows or of dialogs has now, for the one that it had before the last change.
/// Any other colour stays.
Color backgroundAfterChange(Color color);

}  // namespace gui
