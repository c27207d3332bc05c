// Buttons, edges and single lines of text in the desktop's style and a canvas's font. Nothing is
// drawn on a canvas without a port. The buttons need the main thread.
#pragma once

#include "base/text/cxstring.h"
#include "framework/geometry/rect.h"

class ZT_Canvas;

void DrawButton_Off(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawButton_On(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawWindowHeaderButton(ZT_Canvas* canvas, const ZT_Rect& rect);

/// Raised edges, and sunken ones ("_On").
void DrawEdge_Top(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Bottom(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Left(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Right(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Top_On(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Bottom_On(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Left_On(ZT_Canvas* canvas, const ZT_Rect& rect);
void DrawEdge_Right_On(ZT_Canvas* canvas, const ZT_Rect& rect);

/// (h, v) is the bottom left corner of the first character's cell.
void ZT_DrawCharAt(ZT_Canvas* canvas, char16_t character, int32_t h, int32_t v);
void ZT_DrawTextAt(ZT_Canvas* canvas, const CXString& text, int32_t h, int32_t v);

enum class ZT_E_STATUS_BORDER { kSunken, kNone, kRaised };
/// As a field of a status bar: one leading tab centres the text, two put it at the right.
void ZT_DrawStatusTextAt(ZT_Canvas* canvas, const CXString& text, const ZT_Rect& rect,
                         ZT_E_STATUS_BORDER border = ZT_E_STATUS_BORDER::kSunken);

int16_t ZT_GetCharWidth(ZT_Canvas* canvas, char16_t character);
int32_t ZT_GetStringWidth(ZT_Canvas* canvas, const CXString& text);
/// The width of as many letters M.
int32_t ZT_GetMaxStringWidth(ZT_Canvas* canvas, const CXString& text);
/// The rectangle at (0, 0) that holds the text's lines. A line height of -1 is the font's.
ZT_Rect ZT_GetTextAreaBounds(ZT_Canvas* canvas, const CXString& text, int16_t lineHeight = -1);
