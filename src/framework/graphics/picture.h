// A bitmap that is drawn into a canvas, stretched when needed. One that could not be loaded has no
// size and draws nothing. Reference counted; copies share the pixels. Main thread only.
#pragma once

#include "framework/core/reference_counted.h"
#include "framework/geometry/rect.h"
#include "platform/gui/port.h"

class ZT_Canvas;

class ZT_Picture : public ZT_M_ReferenceCounted {
 public:
  ZT_Picture() = default;
  explicit ZT_Picture(const gui::Image& image) : image_(image) {}
  /// With `loadAsImage`, the colour of the top left pixel is see-through.
  explicit ZT_Picture(int16_t resourceNumber, bool loadAsImage = false) : ZT_Picture({}, resourceNumber, loadAsImage) {}
  /// From the resources of the module with that file path.
  ZT_Picture(std::string_view modulePath, int16_t resourceNumber, bool loadAsImage);

  int16_t Width() const { return GetRect().Width(); }
  int16_t Height() const { return GetRect().Height(); }
  ZT_Rect GetRect() const { return ZT_Rect(image_.bounds()); }
  int16_t GetID() const { return resourceNumber_; }
  const gui::Image& GetZT_Picture() const { return image_; }

  void Draw(gui::Port* port, const ZT_Rect& destination, const ZT_Rect& source) const;
  void Draw(ZT_Canvas* canvas, const ZT_Rect& destination, const ZT_Rect& source) const;
  /// ZT_ZERO_RECT stands for the natural size at (0, 0).
  void Draw(ZT_Canvas* canvas, const ZT_Rect& destination) const;
  void DrawAt(ZT_Canvas* canvas, const ZT_Point& leftTop) const;
  void DrawSelected(ZT_Canvas* canvas, const ZT_Rect& destination) const { Draw(canvas, destination); }
  void DrawFromNativeBitmap(ZT_Canvas* canvas, const ZT_Rect& destination) const;

 protected:
  void SetImage(const gui::Image& image) { image_ = image; }

 private:
  int16_t resourceNumber_ = -1;
  gui::Image image_;
};
