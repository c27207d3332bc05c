// Drawing on an open canvas; on any other, nothing happens. Texts are bytes of a foreign file.
#pragma once

#include "plugins/sdk/canvas/polygon.h"

namespace shape_flag {

inline constexpr uint32_t kFill = 0x01;
inline constexpr uint32_t kFrame = 0x02;
inline constexpr uint32_t kWinding = 0x04;  ///< For polygons.
inline constexpr uint32_t kInvert = 0x10;   ///< For rectangles.

}  // namespace shape_flag

/// From the end of the last line or move. The pen position stays.
void CanvasLineTo(tCanvas& canvas, gui::Point point);
void CanvasShapeRect(tCanvas& canvas, const gui::Rect& rect, uint32_t flags);
void CanvasShapeRoundRect(tCanvas& canvas, const gui::Rect& rect, gui::Size oval, uint32_t flags);
void CanvasShapeOval(tCanvas& canvas, const gui::Rect& rect, uint32_t flags);
void CanvasShapePolygon(tCanvas& canvas, const CanvasPolygon& polygon, uint32_t flags);
/// Each replaces the earlier clip.
void CanvasClipRect(tCanvas& canvas, const gui::Rect& rect);
void CanvasClipPolygon(tCanvas& canvas, const CanvasPolygon& polygon);

gui::Font CanvasMakeFont(const tCanvas& canvas);
/// With its baseline at the pen, which moves on.
void CanvasDrawText(tCanvas& canvas, std::string_view text);
gui::Size CanvasMeasureText(const tCanvas& canvas, std::string_view text);

/// Stretches `source` into the rectangle, with the first row of its memory at the top.
void CanvasDrawCanvas(tCanvas& source, const gui::Rect& rect, tCanvas& destination);
/// The same for a 1-bit source that is no smaller than the rectangle, averaging to grey.
void CanvasReduceBitmap(tCanvas& source, const gui::Rect& rect, tCanvas& destination);
