/*
 * Makes an icon from a number and draws it stretched to a rectangle, or draws nothing without a
 * port.
 */
#include "framework/graphics/icon.h"

#include "framework/core/exceptions.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/numbered_resource.h"

namespace {

gui::Image systemIcon(int16_t number) {
  constexpr int32_t kEdge = 32;
  constexpr std::pair<int16_t, gui::StandardIcon> kIcons[] = {
      {kIcon_Application, gui::StandardIcon::kApplication}, {kIcon_Error, gui::StandardIcon::kError},
      {kIcon_Question, gui::StandardIcon::kQuestion},       {kIcon_Warning, gui::StandardIcon::kWarning},
      {kIcon_Information, gui::StandardIcon::kInformation},
  };
  for (const auto& [known, icon] : kIcons) {
    if (known == number) return gui::Image::standardIcon(icon, kEdge);
  }
  // The null image tells the constructor that the number is not one of the desktop's.
  return {};
}

}  // namespace

ZT_Icon::ZT_Icon(int16_t resourceNumber) : resourceNumber_(resourceNumber), image_(graphics::loadIcon(resourceNumber)) {
  // The program's own picture is tried first, so it takes precedence over a desktop icon of the
  // same number.
  if (image_.isNull()) image_ = systemIcon(resourceNumber);
  // Past this point an icon made from a number has an image.
  if (image_.isNull()) throw ZT_MemoryException();
}

void ZT_Icon::Draw(ZT_Canvas* canvas, const ZT_Rect& destination) const {
  if (gui::Port* port = ZT_Canvas::PortOf(canvas)) port->drawImage(image_, image_.bounds(), destination);
}
