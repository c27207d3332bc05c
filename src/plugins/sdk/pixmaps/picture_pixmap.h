// A 24-bit pixmap of something that can draw itself, over white and fitted into a square.
#pragma once

#include "platform/gui/image.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

namespace gui {
class Port;
}

/// A bitmap, an icon or a drawing.
struct IPicture : IUnknown {
  static constexpr IID kIID = "7BF80980-BF32-101A-8BBB-00AA00300CAB"_guid;

  /// In pixels for a bitmap; in any unit for a drawing.
  virtual gui::Size size() const = 0;
  /// Bitmaps are never enlarged.
  virtual bool isBitmap() const = 0;
  virtual void render(gui::Port& port, const gui::Rect& area) const = 0;
};

CInterfacePtr<IPicture> newBitmapPicture(const gui::Image& image);

class CPicturePixmap final : public RowPixmap {
 public:
  /// Replaces any earlier picture. Refuses one that is null or has no area.
  HRESULT SetPicture(IPicture* picture, int32_t maximumSize);

 private:
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override;

  CInterfacePtr<IPicture> picture_;
  gui::Image rendered_;  ///< Made when pixels are first asked for.
};

/// Writes pixels of an opaque image as red, green, blue.
void copyImageRow(const gui::Image& image, uint32_t y, uint32_t left, uint32_t count, uint8_t* target);
