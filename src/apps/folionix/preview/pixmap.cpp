/*
 * Loads a BMP file into an image and draws it stretched to a rectangle, resampling it first when
 * it shrinks.
 */
#include "apps/folionix/preview/pixmap.h"

#include "platform/gui/image_scaling.h"
#include "platform/system/file.h"

bool CPixmap::ReadBMPFile(const std::string& path) {
  constexpr size_t kHeaderBytes = 54;
  const auto file = platform::readFile(path);
  if (!file || file->size() <= kHeaderBytes || !file->starts_with("BM")) return false;
  const gui::Image image = gui::Image::decode({reinterpret_cast<const uint8_t*>(file->data()), file->size()});
  if (!image.isNull()) image_ = image;
  return !image.isNull();
}

void CPixmap::Draw(gui::Port& port, const gui::Rect& destination) const {
  // Both sides must shrink: 100x100 into 50x50 is resampled, into 50x200 it is left to the port to
  // stretch.
  const bool reduces = destination.width() < image_.size().width && destination.height() < image_.size().height;
  const gui::Image shown = reduces ? gui::resampled(image_, destination.size()) : image_;
  port.drawImage(shown, shown.bounds(), destination);
}
