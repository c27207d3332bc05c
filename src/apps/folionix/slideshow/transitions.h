// The ways in which one slide gives way to the next. No state.
#pragma once

#include <span>

#include "platform/com/four_cc.h"

namespace gui {
class Image;
class Port;
}  // namespace gui

namespace slideshow {

struct Effect {
  /// Kept in preferences.
  FourCC code;
  /// Both pictures lie at the port's origin and have one size. `progress` runs from 0 to 1.
  void (*draw)(gui::Port& port, const gui::Image& from, const gui::Image& to, double progress);
};

/// In the order in which "Dlg SlideShow Effect" names them.
std::span<const Effect> effects();
/// The first one for an unknown code.
const Effect& effectFor(FourCC code);

}  // namespace slideshow
