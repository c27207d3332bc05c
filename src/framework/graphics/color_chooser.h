// Lets the user pick a colour in the desktop's dialog. Main thread only.
#pragma once

#include "framework/graphics/rgb_color.h"

class ZT_ChooseColor_Dialog {
 public:
  /// False, with `result` left alone, when the user cancels.
  static bool ChooseColorA(const ZT_RGBColor& initial, ZT_RGBColor& result);
};
