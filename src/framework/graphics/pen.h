// The pen of a canvas: colour, width and style of lines. It reaches the port only while it is
// attached to a canvas that has one. Used by the thread that uses the canvas.
#pragma once

#include "framework/core/reference_counted.h"
#include "framework/graphics/rgb_color.h"
#include "platform/gui/port.h"

class ZT_Canvas;

class ZT_Pen : public ZT_M_ReferenceCounted {
 public:
  explicit ZT_Pen(ZT_Canvas* canvas = nullptr) : canvas_(canvas) {}
  ZT_Pen(ZT_Canvas* canvas, gui::PenStyle style);

  uint16_t Size() const { return size_; }
  void SetSize(uint16_t size);
  const ZT_RGBColor& GetColor() const { return color_; }
  void SetColor(const ZT_RGBColor& color);
  void SetStyle(gui::PenStyle style);

  void SetCanvas(ZT_Canvas* canvas) { canvas_ = canvas; }
  void UseInCanvas(ZT_Canvas* canvas);
  /// Gives the port its previous pen back and leaves the canvas.
  void ResetCanvas();
  void UpdatePen();

  /// These two cover the whole state of the port, not only its pen.
  void Save();
  void Restore();

 private:
  ZT_Canvas* canvas_;
  ZT_RGBColor color_;
  uint16_t size_ = 1;
  gui::PenStyle style_ = gui::PenStyle::kInsideFrame;
  std::optional<gui::Pen> previous_;
  int savedLevel_ = 0;
};
