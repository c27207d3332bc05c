/*
 * Draws shapes, text and other canvases through the port of an open canvas. Shapes fetch that port
 * from portFor, which sets pen and brush anew from the canvas's colours and the flags, so no style
 * carries over from the shape before. Text sets its own font and colour and moves the pen along. A
 * source canvas is first turned into an image and stretched, except that 1-bit sources shrunk onto
 * a canvas of depth 8 are averaged to grey directly in its image.
 */
#include "plugins/sdk/canvas/canvas_drawing.h"

#include "base/memory/bits.h"
#include "base/text/code_page.h"

namespace {

using namespace shape_flag;

/// The canvas's port with pen and brush as the flags ask; null when it is not open.
gui::Port* portFor(tCanvas& canvas, uint32_t flags) {
  if (!canvas.surface) return nullptr;
  gui::Port& port = canvas.surface->port;
  port.state().pen = {canvas.penColor, canvas.penWidth, flags & kFrame ? gui::PenStyle::kSolid : gui::PenStyle::kNone};
  port.state().brush = {.color = canvas.fillColor, .hollow = !(flags & kFill)};
  return &port;
}

// The first row in memory becomes the top row of the image. Depth 24 is taken as blue first, and
// lower depths go through the source's colour table.
gui::Image imageInMemoryOrder(tCanvas& source) {
  const std::span<const uint8_t> bits = CanvasGetBits(source);
  const gui::Size size{source.width, source.height};
  if (source.depth == 24) return gui::Image::fromPixels(size, gui::PixelLayout::kBgr24, bits, source.rowBytes);

  std::vector<uint8_t> colors;
  colors.reserve(size_t{3} * size.width * size.height);
  const size_t depth = source.depth;
  for (int32_t y = 0; y < size.height; ++y) {
    for (int32_t x = 0; x < size.width; ++x) {
      const gui::Color color = source.colorTable[ummGetBits(&bits[y * source.rowBytes], x * depth, depth)];
      colors.insert(colors.end(), {color.red, color.green, color.blue});
    }
  }
  return gui::Image::fromPixels(size, gui::PixelLayout::kRgb24, colors, size_t{3} * size.width);
}

// A rectangle no larger than the source gives each of its pixels at least one source row and
// column, so CanvasReduceBitmap never divides by zero.
bool canReduce(const tCanvas& source, const gui::Rect& rect) {
  return source.depth == 1 && !rect.isEmpty() && int64_t{rect.right} - rect.left <= source.width &&
         int64_t{rect.bottom} - rect.top <= source.height;
}

}  // namespace

// Only the port's position moves; canvas.pen, where text starts, does not. After a move to (10,
// 10) and a line to (50, 10), CanvasMove by (0, 5) sets both to (10, 15).
void CanvasLineTo(tCanvas& canvas, gui::Point point) {
  if (gui::Port* port = portFor(canvas, kFrame)) port->lineTo(point);
}

void CanvasShapeRect(tCanvas& canvas, const gui::Rect& rect, uint32_t flags) {
  gui::Port* port = portFor(canvas, flags);
  if (!port) return;
  if (flags & kFill) port->fill(rect, {canvas.fillColor});
  // The outline gets a fixed width of 1, whatever canvas.penWidth is. Inverting comes last and so
  // also affects what was just filled and framed.
  if (flags & kFrame) port->frame(gui::Region(rect), {canvas.penColor}, 1);
  if (flags & kInvert) port->invert(rect);
}

void CanvasShapeRoundRect(tCanvas& canvas, const gui::Rect& rect, gui::Size oval, uint32_t flags) {
  if (gui::Port* port = portFor(canvas, flags)) port->drawRoundedRectangle(rect, oval);
}

void CanvasShapeOval(tCanvas& canvas, const gui::Rect& rect, uint32_t flags) {
  if (gui::Port* port = portFor(canvas, flags)) port->drawEllipse(rect);
}

void CanvasShapePolygon(tCanvas& canvas, const CanvasPolygon& polygon, uint32_t flags) {
  if (!canvas.surface || polygon.size() < 2) return;
  // Filled and outlined apart, so that an open polygon's outline stays open.
  if (flags & kFill) {
    // The rule matters where a polygon crosses itself: the middle of a five-pointed star drawn in
    // one stroke is filled by winding and left empty by alternate.
    portFor(canvas, kFill)
        ->drawPolygon(polygon, flags & kWinding ? gui::FillRule::kWinding : gui::FillRule::kAlternate);
  }
  if (flags & kFrame) portFor(canvas, kFrame)->drawPolyline(polygon);
}

void CanvasClipRect(tCanvas& canvas, const gui::Rect& rect) {
  if (canvas.surface) canvas.surface->port.state().clip = gui::Region(rect);
}

void CanvasClipPolygon(tCanvas& canvas, const CanvasPolygon& polygon) {
  // With fewer than two points the earlier clip stays in force.
  if (canvas.surface && polygon.size() >= 2) canvas.surface->port.state().clip = gui::Region::polygon(polygon);
}

gui::Font CanvasMakeFont(const tCanvas& canvas) {
  return gui::Font({.family = text::fromForeign(canvas.fontName), .pixelSize = std::max(canvas.fontSize, 0)});
}

void CanvasDrawText(tCanvas& canvas, std::string_view text) {
  if (!canvas.surface) return;
  gui::Port& port = canvas.surface->port;
  const gui::Font font = CanvasMakeFont(canvas);
  port.state().font = font;
  port.state().textColor = canvas.fillColor;
  port.state().textBackground = gui::TextBackground::kTransparent;
  const auto draw = [&](std::u16string_view run, gui::Point advance) {
    // The port is given the top of the text, so the ascent is taken off to put the baseline at the
    // pen.
    port.drawText(gui::Point{canvas.pen.x, canvas.pen.y - font.ascent()}, run);
    CanvasMove(canvas, advance);
  };

  const std::u16string characters = text::fromForeign(text);
  if (canvas.textMode != CanvasTextMode::kVertical) return draw(characters, {font.width(characters), 0});
  // Each character is a run of its own, after which the pen goes down by one cell: three
  // characters of cell height 16 move it by 48, and x stays.
  for (const char16_t& character : characters) draw({&character, 1}, {0, font.cellHeight()});
}

gui::Size CanvasMeasureText(const tCanvas& canvas, std::string_view text) {
  if (text.empty()) return {};
  const gui::Font font = CanvasMakeFont(canvas);
  const std::u16string characters = text::fromForeign(text);
  if (canvas.textMode != CanvasTextMode::kVertical) return {font.width(characters), font.cellHeight()};
  gui::Size size{font.cellHeight(), 0};
  for (const char16_t& character : characters) size.height += font.width({&character, 1});
  return size;
}

void CanvasDrawCanvas(tCanvas& source, const gui::Rect& rect, tCanvas& destination) {
  // Only a rectangle without width or height is dropped; one with swapped edges goes on to
  // drawImage, since canReduce turns it down.
  if (!destination.surface || !CanvasHasPixels(source) || rect.left == rect.right || rect.top == rect.bottom) return;
  if (destination.depth == 8 && canReduce(source, rect)) return CanvasReduceBitmap(source, rect, destination);
  const gui::Image image = imageInMemoryOrder(source);
  destination.surface->port.drawImage(image, image.bounds(), rect);
}

void CanvasReduceBitmap(tCanvas& source, const gui::Rect& rect, tCanvas& destination) {
  if (!destination.surface || !CanvasHasPixels(source) || !canReduce(source, rect)) return;
  const std::span<const uint8_t> bits = CanvasGetBits(source);
  // Neighbouring pixels share their edges, so no source row or column is skipped or counted twice:
  // 10 columns reduced to 4 are cut at 0, 2, 5, 7 and 10.
  const auto sourceRow = [&](int64_t y) -> size_t { return (y - rect.top) * source.height / rect.height(); };
  const auto sourceColumn = [&](int64_t x) -> size_t { return (x - rect.left) * source.width / rect.width(); };

  // Pixels are set in the image itself, not through the port, so the loops have to cut the
  // rectangle to the destination.
  for (int32_t y = std::max(rect.top, 0); y < std::min(rect.bottom, destination.height); ++y) {
    const size_t top = sourceRow(y);
    const size_t bottom = sourceRow(y + 1);
    for (int32_t x = std::max(rect.left, 0); x < std::min(rect.right, destination.width); ++x) {
      const size_t left = sourceColumn(x);
      const size_t width = sourceColumn(x + 1) - left;
      size_t white = 0;
      for (size_t row = top; row < bottom; ++row) white += ummCountBits(&bits[row * source.rowBytes], left, width);
      // Set bits count as white: 4 of them in a cell 3 wide and 2 high give 4 * 255 / 3 / 2 = 170.
      const auto level = static_cast<uint8_t>(white * 255 / width / (bottom - top));
      destination.surface->image.setPixel({x, y}, {level, level, level});
    }
  }
}
