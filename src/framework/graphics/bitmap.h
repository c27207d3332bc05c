// The pixels behind an off-screen canvas. They are drawn on in full colour; the depth and the
// palette say how they are read and handed out. Any one thread at a time may use it.
#pragma once

#include <optional>

#include "framework/geometry/rect.h"
#include "framework/graphics/palette.h"
#include "platform/gui/image.h"

class ZT_Bitmap {
 public:
  /// In the screen's own format, which has the bit count 0.
  explicit ZT_Bitmap(const gui::Image& image = {}) : image_(image) {}
  /// Up to 8 bits, the colours are those of the "CLUT" resource numbered by the depth (plus 10 for
  /// the alternate ones). The image is null for an unknown depth.
  ZT_Bitmap(int16_t depth, const ZT_Size& size, bool alternateColors);

  int16_t GetBitCount() const { return depth_; }
  int32_t Width() const { return image_.size().width; }
  int32_t Height() const { return image_.size().height; }
  const ZT_Palette* GetPalette() const { return palette_ ? &*palette_ : nullptr; }
  gui::Image& GetImage() { return image_; }
  const gui::Image& GetImage() const { return image_; }

  ZT_RGBColor GetPixel(int32_t h, int32_t v) const;
  void SetPixel(int32_t h, int32_t v, const ZT_RGBColor& color) { image_.setPixel({h, v}, color); }

  int32_t GetRowBytes() const;
  /// The pixels as a BMP file holds them at this depth: padded rows, from bottom to top.
  std::vector<uint8_t> GetBits() const;

 private:
  void LoadColorTable(int16_t resourceNumber);
  uint32_t PixelValue(gui::Color color) const;

  int16_t depth_ = 0;
  gui::Image image_;
  std::optional<ZT_Palette> palette_;
};
