#include "platform/gui/color_change.h"

#include <array>
#include <utility>

#include "platform/gui/system_colors.h"

namespace gui {
namespace {

using Backgrounds = std::array<Color, 2>;

Backgrounds before;
Backgrounds now;

}  // namespace

void noteThemeColors() {
  const Backgrounds latest{systemColor(SystemColor::kWindow), systemColor(SystemColor::kButtonFace)};
  // Each widget hears of a change, and the first one has told already.
  if (latest != now) before = std::exchange(now, latest);
}

Color backgroundAfterChange(Color color) {
  for (size_t role = 0; role < now.size(); ++role) {
    if (color == before[role]) return now[role];
  }
  return color;
}

}  // namespace gui
