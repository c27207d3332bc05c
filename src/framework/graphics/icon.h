// An icon of the program or of the desktop. Reference counted; copies share the pixels. Main
// thread only.
#pragma once

#include "framework/core/reference_counted.h"
#include "framework/geometry/rect.h"
#include "platform/gui/image.h"

class ZT_Canvas;

enum ZT_E_SYSTEM_ICON : int16_t {
  kIcon_Application = 32512,
  kIcon_Error = 32513,
  kIcon_Question = 32514,
  kIcon_Warning = 32515,
  kIcon_Information = 32516,
};

class ZT_Icon : public ZT_M_ReferenceCounted {
 public:
  ZT_Icon() = default;
  /// Throws when neither the program nor the desktop has an icon of that number.
  explicit ZT_Icon(int16_t resourceNumber);
  explicit ZT_Icon(const gui::Image& image) : image_(image) {}

  void Draw(ZT_Canvas* canvas, const ZT_Rect& destination) const;
  void DrawSelected(ZT_Canvas* canvas, const ZT_Rect& destination) const { Draw(canvas, destination); }

  int16_t Width() const { return ZT_Size(image_.size()).Width(); }
  int16_t Height() const { return ZT_Size(image_.size()).Height(); }
  int16_t GetID() const { return resourceNumber_; }
  int16_t GetIconType() const { return 0; }
  const gui::Image& GetIconData() const { return image_; }

 private:
  int16_t resourceNumber_ = 0;
  gui::Image image_;
};
