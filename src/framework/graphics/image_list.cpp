/*
 * Keeps images in a vector and draws them, by numbers from 1, at the list's common size. Bitmaps
 * go through AddBitmap, which first makes the mask colour transparent and then cuts the strip by
 * size_, so the size and masked_ have to be right before images are added.
 */
#include "framework/graphics/image_list.h"

#include "framework/graphics/canvas.h"
#include "framework/graphics/numbered_resource.h"
#include "platform/gui/system_colors.h"

ZT_ImageList::ZT_ImageList(int16_t width, int16_t height, bool masked) : masked_(masked) {
  SetImageSize({width, height});
}

void ZT_ImageList::SetImageSize(const ZT_Size& size) {
  // At least 1 each way: with a width of 0 the loop in AddBitmap would never advance.
  size_.Set(std::max<int16_t>(size.Width(), 1), std::max<int16_t>(size.Height(), 1));
  images_.clear();
}

void ZT_ImageList::LoadImageList(int16_t resourceNumber) {
  constexpr size_t kUnusedWords = 2;
  const std::vector<uint8_t> bytes = graphics::loadResource("ZTil", resourceNumber);
  ByteReader reader(bytes);
  const ZT_Size size{reader.i16(), reader.i16()};
  const bool masked = reader.u16() != 0;
  const ZT_RGBColor maskColor = graphics::readColor(reader);
  reader.skip(kUnusedWords * sizeof(int16_t));
  const uint16_t count = reader.u16();
  // Everything so far went into locals, so a count that the remaining bytes cannot hold leaves the
  // old list as it was.
  if (!reader.has(count, sizeof(int16_t))) return;

  SetImageSize(size);
  masked_ = masked;
  for (uint16_t i = 0; i < count; ++i) AddBitmap(reader.i16(), maskColor);
}

void ZT_ImageList::AddBitmap(int16_t resourceNumber, std::optional<ZT_RGBColor> maskColor) {
  AddBitmap(graphics::loadBitmap(resourceNumber), maskColor);
}

void ZT_ImageList::AddBitmap(const gui::Image& bitmap, std::optional<ZT_RGBColor> maskColor) {
  const gui::Image strip = masked_ && maskColor ? bitmap.withTransparent(*maskColor) : bitmap;
  // Only whole images are taken: a strip 40 wide gives two of 16 and drops the last 8 columns, and
  // one narrower than 16 gives none.
  for (int32_t left = 0; left + size_.Width() <= strip.size().width; left += size_.Width()) {
    images_.push_back(strip.cropped(gui::Rect::at({left, 0}, size_)));
  }
}

void ZT_ImageList::RemoveImage(int32_t index) {
  if (index == kAllImages) RemoveAllImages();
  // Later images move down by one number.
  if (index >= 1 && index <= GetImageCount()) images_.erase(images_.begin() + index - 1);
}

gui::Image ZT_ImageList::GetImage(int32_t index) const {
  return index >= 1 && index <= GetImageCount() ? images_[index - 1] : gui::Image();
}

void ZT_ImageList::Draw(ZT_Canvas* canvas, int32_t index, const ZT_Point& leftTop, bool selected) const {
  gui::Port* port = ZT_Canvas::PortOf(canvas);
  if (!port) return;
  const gui::Image image =
      selected ? GetImage(index).tinted(gui::systemColor(gui::SystemColor::kHighlight)) : GetImage(index);
  port->drawImage(image, image.bounds(), ZT_Rect(leftTop, size_));
}
