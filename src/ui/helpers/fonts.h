// The standard small font of the user interface, and the measuring of text. Main thread only.
#pragma once

#include "base/text/cxstring.h"
#include "framework/geometry/point.h"

class ZT_Font;
class ZT_Pane;

/// A font as preferences keep it.
struct tFontRec {
  CXString name;      ///< Empty for the desktop's font.
  int32_t size = 0;   ///< In points.
  int32_t style = 0;  ///< ZT_E_FONT_FACE bits.
};

void Init_SmallSystem_ZT_Font(ZT_Font* font);
void Use_SmallSystem_ZT_Font(ZT_Pane* pane);
void Init_ZT_Font(const tFontRec* record, ZT_Font* font);
/// Puts the name of the desktop's font in place of an empty one.
void CopyFont(const tFontRec* source, tFontRec* target);

/// h is the text's width (0 for null), v the height of a line.
ZT_Point GetStringMetrics_Unicode(ZT_Pane* pane, const ZT_Font& font, const CXString* text);
/// The height alone.
ZT_Point GetStringMetrics(ZT_Pane* pane, const ZT_Font& font, const char* text = nullptr);
