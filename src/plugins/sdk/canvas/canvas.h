// The off-screen canvas into which renderers of picture formats draw. A canvas belongs to one thread.
//
// One that was opened can be drawn on (canvas_drawing.h). One made by CanvasInitHeader describes rows that the caller
// owns, to be drawn into another canvas or handed out as a pixmap.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/gui/port.h"

enum class CanvasResult : int32_t { kOk = 0, kIndexOutOfRange = 2, kOutOfMemory = 1000, kFailed = 2020 };
enum class CanvasTextMode : int32_t { kHorizontal = 0, kVertical = 1 };
using CanvasPattern = std::array<uint8_t, 8>;
using CanvasColorTable = std::array<gui::Color, 256>;

/// Always full colour; the canvas's depth applies when rows are read.
struct CanvasSurface {
  explicit CanvasSurface(gui::Size size) : image(size, gui::kWhite) {}

  gui::Image image;
  gui::Port port{image};
  std::vector<uint8_t> rows;  ///< What CanvasGetBits last made of the image.
};

struct tCanvas {
  int32_t depth = 0;  ///< 1, 4, 8 or 24
  int32_t width = 0;
  int32_t height = 0;
  size_t rowBytes = 0;
  std::span<uint8_t> bits;
  /// Rows from the bottom, pixels blue first. Otherwise rows from the top, red first, and 1-bit values inverted.
  bool dibOrder = true;
  CanvasColorTable colorTable{};
  std::unique_ptr<CanvasSurface> surface;

  gui::Point pen;
  int32_t penWidth = 1;
  gui::Color penColor;
  gui::Color fillColor;  ///< Also that of text.
  std::string fontName = "Arial";
  CanvasTextMode textMode = CanvasTextMode::kHorizontal;
  int32_t fontSize = 0;  ///< Pixels; 0 for the desktop's size.
  /// Kept for the renderers; drawing uses solid colours.
  CanvasPattern penPattern{};
  CanvasPattern backPattern{};
  CanvasPattern fillPattern{};

  gui::Rect bounds() const { return {0, 0, width, height}; }
};

/// The pixels of a drawing of this size, scaled down when a file claims more of them than any screen or page needs.
gui::Size CanvasFitSize(double width, double height);

/// Starts white, with a black pen at the origin. Text mode and font size stay.
CanvasResult CanvasOpen(tCanvas& canvas, int32_t depth, int32_t width, int32_t height);
void CanvasClose(tCanvas& canvas);
void CanvasInitHeader(tCanvas& canvas, int32_t depth, gui::Size size, size_t rowBytes, std::span<uint8_t> bits);

/// At depth 1 black is first; at depths 4 and 8 white is.
CanvasColorTable CanvasMakeGrayTable(int32_t depth);
void CanvasSetColorTable(tCanvas& canvas, std::span<const gui::Color> colors);
/// Refuses a height for which the rows do not suffice.
CanvasResult CanvasSetHeight(tCanvas& canvas, int32_t height);
inline void CanvasSetBits(tCanvas& canvas, std::span<uint8_t> bits) { canvas.bits = bits; }
/// Of an open canvas, a copy that is valid until the next call.
std::span<uint8_t> CanvasGetBits(tCanvas& canvas);
/// Inverts 1-bit rows, or swaps red and blue, so that doing it twice changes nothing.
void CanvasToPixmapOrder(tCanvas& canvas);
/// Whether all the pixels that the canvas claims are there.
bool CanvasHasPixels(const tCanvas& canvas);
/// Pixels of row `y` from the top: red, green, blue at depth 24, else indices of the colour table.
void CanvasReadRow(const tCanvas& canvas, int32_t y, int32_t left, int32_t count, uint8_t* target);

/// Hands over the canvas as bands in DIB order with rows of whole words, each with its part of `area`.
using CanvasBandProcedure = std::function<CanvasResult(const tCanvas& band, const gui::Rect& area)>;
CanvasResult CanvasForEachBand(tCanvas& canvas, const gui::Rect& area, const CanvasBandProcedure& procedure);

/// From 16-bit components, or from 8-bit ones when none is larger.
gui::Color CanvasRGBColor(uint16_t red, uint16_t green, uint16_t blue);
/// Where `rect` of the source space lies in the target space.
gui::Rect CanvasMapRect(const gui::Rect& target, const gui::Rect& source, const gui::Rect& rect);
inline bool CanvasRectIsEmpty(const gui::Rect& rect) { return rect.isEmpty(); }

inline void CanvasMoveTo(tCanvas& canvas, gui::Point point) {
  canvas.pen = point;
  if (canvas.surface) canvas.surface->port.moveTo(point);
}
inline void CanvasMove(tCanvas& canvas, gui::Point by) {
  CanvasMoveTo(canvas, {canvas.pen.x + by.x, canvas.pen.y + by.y});
}
inline gui::Point CanvasGetPen(const tCanvas& canvas) { return canvas.pen; }
inline void CanvasSetPenColor(tCanvas& canvas, gui::Color color) { canvas.penColor = color; }
inline void CanvasSetFillColor(tCanvas& canvas, gui::Color color) { canvas.fillColor = color; }
inline void CanvasSetPenSize(tCanvas& canvas, int32_t width) { canvas.penWidth = width; }
inline void CanvasSetFontName(tCanvas& canvas, std::string_view name) { canvas.fontName = name; }
inline void CanvasSetTextMode(tCanvas& canvas, CanvasTextMode mode) { canvas.textMode = mode; }
inline void CanvasSetFontSize(tCanvas& canvas, int32_t size) { canvas.fontSize = size; }
inline void CanvasSetPenPattern(tCanvas& canvas, const CanvasPattern& pattern) { canvas.penPattern = pattern; }
inline void CanvasSetBackPattern(tCanvas& canvas, const CanvasPattern& pattern) { canvas.backPattern = pattern; }
inline void CanvasSetFillPattern(tCanvas& canvas, const CanvasPattern& pattern) { canvas.fillPattern = pattern; }
