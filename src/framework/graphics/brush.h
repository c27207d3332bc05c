// What areas are filled with: the brush of a canvas, and patterns. A brush reaches the port only
// while it is attached to a canvas that has one. Used by the thread that uses the canvas.
#pragma once

#include "framework/graphics/rgb_color.h"
#include "platform/gui/port.h"

class ZT_Canvas;

/// A tiled bitmap. Copies share the tile, and are equal for that reason.
class ZT_Pattern {
 public:
  ZT_Pattern() = default;
  /// Empty when the program has no such bitmap.
  explicit ZT_Pattern(int16_t bitmapNumber);

  void Set(const gui::Image& tile);
  const std::shared_ptr<const gui::Image>& GetOSPattern() const { return tile_; }
  bool operator==(const ZT_Pattern&) const = default;

 private:
  std::shared_ptr<const gui::Image> tile_;
};

class ZT_Brush {
 public:
  explicit ZT_Brush(ZT_Canvas* canvas = nullptr);
  explicit ZT_Brush(int16_t bitmapNumber) : pattern_(bitmapNumber) {}

  const ZT_RGBColor& GetColor() const { return color_; }
  void SetColor(const ZT_RGBColor& color);
  gui::Brush GetPlatformBrush() const { return {color_, pattern_.GetOSPattern()}; }

  void SetCanvas(ZT_Canvas* canvas) { canvas_ = canvas; }
  void UseInCanvas(ZT_Canvas* canvas);
  /// Gives the port its previous brush back and leaves the canvas.
  void ResetCanvas();

  void Save() { savedColor_ = color_; }
  void Restore() { SetColor(savedColor_); }

 private:
  void UpdateBrush();

  ZT_Canvas* canvas_ = nullptr;
  ZT_RGBColor color_ = ZT_RGB_WHITE_COLOR;
  ZT_RGBColor savedColor_ = ZT_RGB_WHITE_COLOR;
  ZT_Pattern pattern_;
  std::optional<gui::Brush> previous_;
};
