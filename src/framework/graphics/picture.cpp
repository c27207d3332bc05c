/*
 * Loads a bitmap by resource number and draws it; the other drawing methods end in the overload
 * that takes a port.
 */
#include "framework/graphics/picture.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/numbered_resource.h"

ZT_Picture::ZT_Picture(std::string_view modulePath, int16_t resourceNumber, bool loadAsImage)
    : resourceNumber_(resourceNumber), image_(graphics::loadBitmap(resourceNumber, modulePath)) {
  // The colour is read before the image is replaced. It is matched by value, so pixels of that
  // colour inside the picture are see-through too.
  if (loadAsImage) image_ = image_.withTransparent(image_.pixel({0, 0}));
}

void ZT_Picture::Draw(gui::Port* port, const ZT_Rect& destination, const ZT_Rect& source) const {
  if (port) port->drawImage(image_, source, destination);
}

void ZT_Picture::Draw(ZT_Canvas* canvas, const ZT_Rect& destination, const ZT_Rect& source) const {
  Draw(ZT_Canvas::PortOf(canvas), destination, source);
}

void ZT_Picture::Draw(ZT_Canvas* canvas, const ZT_Rect& destination) const {
  Draw(canvas, destination == ZT_ZERO_RECT ? GetRect() : destination, GetRect());
}

void ZT_Picture::DrawAt(ZT_Canvas* canvas, const ZT_Point& leftTop) const {
  // Source and destination have the same size, so nothing is stretched.
  Draw(canvas, GetRect() + leftTop, GetRect());
}

void ZT_Picture::DrawFromNativeBitmap(ZT_Canvas* canvas, const ZT_Rect& destination) const {
  Draw(canvas, destination, GetRect());
}
