// A canvas with pixels of its own, for drawing without flicker and without a window. Its top left
// pixel is (0, 0) whatever its bounds say. Any one thread at a time may use it.
#pragma once

#include <memory>

#include "framework/graphics/bitmap.h"
#include "framework/graphics/canvas.h"

class ZT_OffscreenPortCanvas : public ZT_Canvas {
 public:
  /// Filled with the window colour, and as fine as `compatible` (which may be null).
  ZT_OffscreenPortCanvas(const ZT_Rect& bounds, gui::Port* compatible);
  ZT_OffscreenPortCanvas(const ZT_Rect& bounds, ZT_Canvas* compatible, ZT_Pane* pane);
  /// Black, with one pixel for each unit, and valid only from BeginDraw on. Throws when the bitmap
  /// cannot be made.
  ZT_OffscreenPortCanvas(const ZT_Rect& bounds, int16_t depth, bool alternateColors = false);

  /// Starts afresh with a bitmap of that size.
  void Resize(const ZT_Rect& bounds);
  const ZT_Rect& GetBounds() const { return bounds_; }
  ZT_Bitmap* GetBitmap() override { return &bitmap_; }
  const gui::Image& GetImage() const { return bitmap_.GetImage(); }
  gui::Port* GetPlatformPort() const override { return &memoryPort_; }

  void BeginDraw(ZT_Pane* pane = nullptr, ZT_CanvasEnvironment* environment = nullptr) override;
  void EndDraw() override {}

  /// A null destination gets nothing. With a source rectangle the image is stretched.
  void CopyImage(gui::Port* destination, const ZT_Rect& to, gui::CopyMode mode = gui::CopyMode::kCopy) const;
  void CopyImage(ZT_Canvas* destination, const ZT_Rect& to, gui::CopyMode mode = gui::CopyMode::kCopy) const;
  void CopyImage(gui::Port* destination, const ZT_Rect& from, const ZT_Rect& to,
                 gui::CopyMode mode = gui::CopyMode::kCopy) const;
  void CopyImage(ZT_Canvas* destination, const ZT_Rect& from, const ZT_Rect& to,
                 gui::CopyMode mode = gui::CopyMode::kCopy) const;
  /// `transparency` runs from 0 (the image covers what is there) to 1 (it is all but invisible).
  void CopyImageWithBlend(gui::Port* destination, const ZT_Rect& from, const ZT_Rect& to, double transparency) const;
  void CopyImageWithBlend(ZT_Canvas* destination, const ZT_Rect& from, const ZT_Rect& to, double transparency) const;

  std::unique_ptr<ZT_OffscreenPortCanvas> Clone(bool copyContents) const;

 private:
  ZT_OffscreenPortCanvas(const ZT_Rect& bounds, ZT_Pane* pane, double scale);

  ZT_Rect bounds_;
  double scale_ = 1;
  ZT_Bitmap bitmap_;
  mutable gui::Port memoryPort_{bitmap_.GetImage()};
};
