/*
 * Turns the pixmap into an image and stretches it over the destination; a missing canvas or port
 * gives false as well.
 */
#include "framework/graphics/pixmap_drawing.h"

#include "base/pixels/windows_bitmap.h"
#include "framework/graphics/canvas.h"
#include "platform/gui/port.h"

bool DrawPixmapViaBMP(IPixmap* pixmap, ZT_Canvas* canvas, const ZT_Rect& destination) {
  gui::Port* port = canvas ? canvas->GetPlatformPort() : nullptr;
  const gui::Image image = opmImageFromPixmap(pixmap);
  if (!port || image.isNull()) return false;
  port->drawImage(image, image.bounds(), destination);
  return true;
}
