// Default drawing colours that panes can share; they take precedence over a pane's own. Reference
// counted. Main thread only.
#pragma once

#include "framework/core/reference_counted.h"
#include "framework/graphics/rgb_color.h"

class ZT_Canvas;

class ZT_CanvasEnvironment : public ZT_M_ReferenceCounted {
 public:
  ZT_CanvasEnvironment() = default;
  ZT_CanvasEnvironment(const ZT_RGBColor& foreground, const ZT_RGBColor& background)
      : foreground_(foreground), background_(background) {}

  /// Changes nothing when the program has no such "ZTen" resource.
  void Load(int16_t resourceNumber);
  void ApplyTo(ZT_Canvas& canvas) const;

  int16_t GetResourceID() const { return resourceNumber_; }
  const ZT_RGBColor& GetForegroundColor() const { return foreground_; }
  const ZT_RGBColor& GetBackgroundColor() const { return background_; }

 private:
  int16_t resourceNumber_ = -1;
  uint16_t penSize_ = 1;
  ZT_RGBColor penColor_ = ZT_RGB_BLACK_COLOR;
  ZT_RGBColor brushColor_ = ZT_RGB_WHITE_COLOR;
  ZT_RGBColor foreground_ = ZT_RGB_BLACK_COLOR;
  ZT_RGBColor background_ = ZT_RGB_WHITE_COLOR;
};
