// The small dialogs behind the "Custom" choices of the slide show's settings. They answer true, and change the value,
// when the user confirms. Main thread only.
#pragma once

#include "apps/folionix/slideshow/slide_show_prefs.h"

class ZT_M_Commander;

namespace slideshow {

bool askForCompression(ZT_M_Commander* commander, CustomCompression& compression);
bool askForEffect(ZT_M_Commander* commander, FourCC& effect);

}  // namespace slideshow
