// Lines, rectangles and regions that draw themselves with a canvas's pen and colours. Made on the
// stack for one drawing; without a canvas or a port they draw nothing.
#pragma once

#include "framework/graphics/canvas.h"

class ZT_ImageableShape : public ZT_M_ReferenceCounted {
 public:
  explicit ZT_ImageableShape(ZT_Canvas* canvas = nullptr, const ZT_Rect& bounds = {})
      : canvas_(canvas), bounds_(bounds) {}

  ZT_Canvas* GetCanvas() const { return canvas_; }
  void SetCanvas(ZT_Canvas* canvas) { canvas_ = canvas; }
  const ZT_Rect& GetBounds() const { return bounds_; }
  void SetBounds(const ZT_Rect& bounds) { bounds_ = bounds; }

 protected:
  gui::Port* Port() const { return ZT_Canvas::PortOf(canvas_); }

 private:
  ZT_Canvas* canvas_;
  ZT_Rect bounds_;
};

class ZT_ImgShape_Line : public ZT_ImageableShape {
 public:
  using ZT_ImageableShape::ZT_ImageableShape;

  /// Level, upright and exactly diagonal lines include their end point.
  void DoLine(int32_t hs, int32_t vs, int32_t he, int32_t ve);
  void DoLine(const ZT_Point& from, const ZT_Point& to) { DoLine(from.h(), from.v(), to.h(), to.v()); }
  void HorLine(int32_t h, int32_t v, int32_t length) { DoLine(h, v, h + length, v); }
  void VerLine(int32_t h, int32_t v, int32_t length) { DoLine(h, v, h, v + length); }
};

/// What rectangles and regions have in common. Frames lie inside the outline.
class ZT_ImgShape_Area : public ZT_ImageableShape {
 public:
  using ZT_ImageableShape::ZT_ImageableShape;

  /// In the pen's colour and width.
  void Frame();
  void Frame(const ZT_Pattern& pattern);
  /// In the pen's colour.
  void Fill();
  void Fill(const ZT_Pattern& pattern);
  /// In the canvas's background colour.
  void Erase();

 protected:
  virtual gui::Region Outline() const = 0;
};

class ZT_ImgShape_Rect : public ZT_ImgShape_Area {
 public:
  using ZT_ImgShape_Area::ZT_ImgShape_Area;

  /// In the pen's colour.
  void Paint() { Fill(); }
  void Invert();

 protected:
  gui::Region Outline() const override { return gui::Region(GetBounds()); }
};

class ZT_ImgShape_Region : public ZT_ImgShape_Area {
 public:
  ZT_ImgShape_Region() = default;
  ZT_ImgShape_Region(ZT_Canvas* canvas, const ZT_Region& region)
      : ZT_ImgShape_Area(canvas, region.Bounds()), region_(region) {}

  /// In the canvas's foreground colour.
  void Paint();

 protected:
  gui::Region Outline() const override { return region_.GetRegion(); }

 private:
  ZT_Region region_;
};

/// Describes a rounded rectangle; gui::Port draws them.
class ZT_ImgShape_RRect : public ZT_ImageableShape {
 public:
  explicit ZT_ImgShape_RRect(ZT_Canvas* canvas = nullptr, const ZT_Rect& bounds = {}, const ZT_Size& corner = {})
      : ZT_ImageableShape(canvas, bounds), corner_(corner) {}

  const ZT_Size& GetCorner() const { return corner_; }

 private:
  ZT_Size corner_;
};
