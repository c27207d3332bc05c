// A picture over a pixmap, which it may scale down to fit a box. With a background colour, every pixel that is near
// the colour of the top left one is drawn in that colour. Reference counted. Main thread only.
#pragma once

#include "base/text/cxstring.h"
#include "framework/graphics/picture.h"
#include "framework/graphics/rgb_color.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/com/interface_ptr.h"

#include <optional>

struct IComponentsFactory;
struct PixelMap;

class CUI_Picture : public ZT_Picture {
 public:
  static constexpr int32_t kDefaultTolerance = 30;

  CUI_Picture() = default;
  /// From a JPEG file of the module's resources. `background` may be null.
  CUI_Picture(const CXString& name, const ZT_Size& box, const osFileSpec* module, const ZT_RGBColor* background);
  CUI_Picture(const CUI_Picture&) = delete;
  CUI_Picture& operator=(const CUI_Picture&) = delete;

  bool initialize(IPixmap* pixmap);
  bool initialize(IPixmap* pixmap, const ZT_Size& box);
  bool initialize(IPixmap* pixmap, const ZT_Size& box, const ZT_RGBColor& background);
  /// Whether the constructor has read its file.
  bool isLoaded() const { return loaded_; }

  int16_t Width() const { return size_.Width(); }
  int16_t Height() const { return size_.Height(); }
  bool getIPixmap(IPixmap** pixmap) const { return SUCCEEDED(pixmap_.handOut(pixmap)); }
  bool determineSize();
  bool setBackgroundColor(const ZT_RGBColor& color);
  /// Scales the pixmap itself, and never up.
  bool resize(const ZT_Size& box);

  /// These make what is drawn on screen; the first Draw does so by itself. The map is changed.
  bool createNativePicture(PixelMap& map, int32_t tolerance);
  bool createNativePicture(int32_t tolerance);
  void releaseNativePicture() { SetImage({}); }
  /// A printer gets the pixmap as it is, without the background colour.
  void Draw(ZT_Canvas& canvas, const ZT_Rect& destination);

 private:
  CInterfacePtr<IPixmap> pixmap_;
  ZT_Size size_;
  std::optional<ZT_RGBColor> background_;
  bool loaded_ = false;
};

/// The largest size of the picture's proportions that fits the box; no side is less than 1.
gui::Size scaledToFit(gui::Size picture, gui::Size box);
