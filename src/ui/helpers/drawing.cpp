/*
 * Draws bevelled frames, makes single-colour pictures and loads pictures and icons from module
 * resources. Both edge colours of a frame are worked out from the canvas's background, so that has
 * to be set before drawing. Icons come through the picture loader, which turns a missing file and
 * an undecodable one into the same null image, and that null image triggers the fallback.
 */
#include "ui/helpers/drawing.h"

#include "base/bytes/byte_order.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/icon.h"
#include "platform/gui/port.h"
#include "platform/gui/system_colors.h"
#include "platform/system/file.h"

namespace {

template <class Function>
gui::Color mapped(gui::Color color, Function change) {
  return {static_cast<uint8_t>(change(color.red)), static_cast<uint8_t>(change(color.green)),
          static_cast<uint8_t>(change(color.blue))};
}

// Weighted mean in which green counts most; the weights 2, 4 and 1 add up to 7, so the result
// stays within 0 to 255.
int brightnessOf(gui::Color color) { return (2 * color.red + 4 * color.green + color.blue) / 7; }

/// Nothing is lighter than an almost white background, so there the light edge is a little darker.
gui::Color lightEdgeOn(gui::Color background) {
  constexpr int kAlmostWhite = 225;
  constexpr int kStep = 30;
  if (brightnessOf(background) > kAlmostWhite) return mapped(background, [](int c) { return std::max(c - kStep, 0); });
  return mapped(background, [](int c) { return (c + UINT8_MAX) / 2; });
}

gui::Color darkEdgeOn(gui::Color background) {
  constexpr int kAlmostBlack = 80;
  // Halving would hardly show on an almost black background, so below 80 the channels are raised
  // instead: black gives 80, still under its light edge of 127.
  if (brightnessOf(background) >= kAlmostBlack) return mapped(background, [](int c) { return c / 2; });
  return mapped(background, [](int c) { return std::min(c + kAlmostBlack, UINT8_MAX); });
}

}  // namespace

void Draw3DFrame(ZT_Canvas* canvas, const ZT_Rect& rect, bool raised) { Draw3DFrameEx(canvas, rect, raised, 1, 1); }

void Draw3DFrameEx(ZT_Canvas* canvas, const ZT_Rect& rect, bool raised, int32_t thickness, int32_t topOffset) {
  gui::Port* port = ZT_Canvas::PortOf(canvas);
  if (!port) return;
  const gui::Color light = lightEdgeOn(canvas->GetBackgroundColor());
  const gui::Color dark = darkEdgeOn(canvas->GetBackgroundColor());
  // With rect {5, 5, 15, 15}, thickness 3 and topOffset 1 the lines run along left 4, top 2, right
  // 17 and bottom 15.
  const gui::Rect edge{rect.left() - 1, rect.top() - topOffset * thickness, rect.right() + thickness - 1,
                       rect.bottom()};

  const gui::PortStateGuard guard(*port);
  port->state().pen = {raised ? light : dark, thickness};
  port->moveTo({edge.left, edge.bottom});
  port->lineTo({edge.left, edge.top});
  port->lineTo({edge.right, edge.top});
  // The colour changes at the top right corner: left and top share one, right and bottom the
  // other.
  port->state().pen.color = raised ? dark : light;
  port->lineTo({edge.right, edge.bottom});
  port->lineTo({edge.left, edge.bottom});
}

gui::Image GetLabelPict(const ZT_RGBColor& color, const ZT_Rect& rect) {
  gui::Image picture(rect.GetSize(), gui::kBlack);
  if (!picture.isNull()) gui::Port(picture).fill(gui::Rect(rect), {color});
  return picture;
}

gui::Image loadModulePicture(const CXString& fileName, const osFileSpec& module) {
  const auto file = findResourceFile(fileName, module, uiuGetModuleDefaultLanguage());
  const auto bytes = file ? platform::readFile(file->path.toUtf8()) : std::nullopt;
  return bytes ? gui::Image::decode(bytesOf(*bytes)) : gui::Image();
}

// On failure *icon becomes null, so the caller's previous pointer is overwritten either way.
bool Load_ZT_Icon(int32_t number, const osFileSpec& module, ZT_Icon** icon) {
  const CXString name = CXString::formatted("Icon %d.png", number);
  gui::Image image = loadModulePicture(name, module);
  if (image.isNull()) image = loadModulePicture(name, GetModuleRsrcFile()->module);
  *icon = image.isNull() ? nullptr : new ZT_Icon(image);
  return *icon != nullptr;
}
