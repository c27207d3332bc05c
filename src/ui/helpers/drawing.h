// Small drawing chores. Main thread only.
#pragma once

#include "framework/geometry/rect.h"
#include "framework/graphics/rgb_color.h"
#include "platform/gui/image.h"

class CXString;
class ZT_Canvas;
class ZT_Icon;
class osFileSpec;

/// Four lines around the rectangle, lighter and darker than the canvas's background.
void Draw3DFrame(ZT_Canvas* canvas, const ZT_Rect& rect, bool raised);
void Draw3DFrameEx(ZT_Canvas* canvas, const ZT_Rect& rect, bool raised, int32_t thickness, int32_t topOffset);

/// A picture as large as the rectangle, in which the rectangle, at its own coordinates, has the colour.
gui::Image GetLabelPict(const ZT_RGBColor& color, const ZT_Rect& rect);

/// A picture file of the module's resources; null when it is missing or damaged.
gui::Image loadModulePicture(const CXString& fileName, const osFileSpec& module);
/// The module's "Icon <number>.png", or else the base library's, as a new icon without references.
bool Load_ZT_Icon(int32_t number, const osFileSpec& module, ZT_Icon** icon);
