// Main thread only.
#pragma once

#include <algorithm>

#include "platform/gui/font.h"

/// The height or width of something that shows a text, given as what the usual fonts need: more in a desktop with a
/// large one.
inline int16_t roomForText(int32_t usual) {
  constexpr int32_t kUsualLineHeight = 17;
  return static_cast<int16_t>(usual * std::max(gui::Font().lineHeight(), kUsualLineHeight) / kUsualLineHeight);
}
