// Puts a canvas's background colour back at the end of a scope. The canvas must outlive it.
#pragma once

#include "framework/graphics/rgb_color.h"

class ZT_Canvas;

class ZT_ColorState {
 public:
  explicit ZT_ColorState(ZT_Canvas* canvas = nullptr) : canvas_(canvas) { Save(); }
  ~ZT_ColorState() { Restore(); }
  ZT_ColorState(const ZT_ColorState&) = delete;
  ZT_ColorState& operator=(const ZT_ColorState&) = delete;

  void SetCanvas(ZT_Canvas* canvas) { canvas_ = canvas; }
  void Save();
  void Restore();
  /// Makes the port's background white, leaving the canvas's colour and brush alone.
  void Default();

 private:
  ZT_Canvas* canvas_;
  ZT_RGBColor saved_ = ZT_RGB_WHITE_COLOR;
};
