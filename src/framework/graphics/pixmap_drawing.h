// Draws a pixmap on a canvas.
#pragma once

#include "framework/geometry/rect.h"

class ZT_Canvas;
struct IPixmap;

/// Scales the whole pixmap into the rectangle. False when its pixels cannot be read.
bool DrawPixmapViaBMP(IPixmap* pixmap, ZT_Canvas* canvas, const ZT_Rect& destination);
