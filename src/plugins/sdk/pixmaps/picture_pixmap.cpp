/*
 * Turns something that can draw itself into rows of 24 bits. SetPicture only works out the fitted
 * size and keeps the picture; the first copyRow then draws all of it into an image over white, and
 * later rows are copied from there. Setting another picture drops that image, so it is drawn anew.
 */
#include "plugins/sdk/pixmaps/picture_pixmap.h"

#include "platform/gui/port.h"
#include "plugins/sdk/module/plug_in.h"

namespace {

class BitmapPicture final : public ComObject<IPicture> {
 public:
  explicit BitmapPicture(const gui::Image& image) : image_(image) {}

  gui::Size size() const override { return image_.size(); }
  bool isBitmap() const override { return true; }
  void render(gui::Port& port, const gui::Rect& area) const override { port.drawImage(image_, image_.bounds(), area); }

 private:
  const gui::Image image_;
};

}  // namespace

CInterfacePtr<IPicture> newBitmapPicture(const gui::Image& image) { return makeObject<BitmapPicture>(image); }

void copyImageRow(const gui::Image& image, uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  constexpr size_t kPixelBytes = 4;
  const uint8_t* pixel = image.pixels().data() + (size_t{y} * image.size().width + left) * kPixelBytes;
  // The image stores blue, green, red and a fourth byte. Reversing the first three gives the
  // target's order, and the fourth is left out.
  for (uint32_t i = 0; i < count; ++i, pixel += kPixelBytes) target = std::reverse_copy(pixel, pixel + 3, target);
}

HRESULT CPicturePixmap::SetPicture(IPicture* picture, int32_t maximumSize) {
  const gui::Size size = picture ? picture->size() : gui::Size();
  if (size.width <= 0 || size.height <= 0 || maximumSize <= 0) return E_FAIL;

  const int64_t longer = std::max(size.width, size.height);
  const int64_t wanted = picture->isBitmap() ? std::min<int64_t>(longer, maximumSize) : maximumSize;
  // With a maximum of 100, a bitmap of 400 by 200 becomes 100 by 50 and one of 50 by 20 stays,
  // while a drawing of 50 by 20 grows to 100 by 40.
  const auto fitted = [&](int64_t side) { return static_cast<uint32_t>(std::max<int64_t>(side * wanted / longer, 1)); };
  picture_ = picture;
  rendered_ = gui::Image();
  setShape({24, fitted(size.width), fitted(size.height)});
  return setQuality(kDefaultQuality);
}

bool CPicturePixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  if (rendered_.isNull()) {
    rendered_ = gui::Image({static_cast<int32_t>(shape().width), static_cast<int32_t>(shape().height)}, gui::kWhite);
    // The image is still null after this failure, so the next request tries again.
    if (rendered_.isNull()) return plug_in::fail(plug_in::KitError::kOutOfMemory);
    gui::Port port(rendered_);
    picture_->render(port, rendered_.bounds());
  }
  copyImageRow(rendered_, y, left, count, target);
  return true;
}
