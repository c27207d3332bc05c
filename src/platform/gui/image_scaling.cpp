/*
 * Scales to exactly the given size, even where that distorts the proportions.
 */
#include "platform/gui/image_scaling.h"

#include <QImage>

namespace gui {

Image resampled(const Image& image, Size size) {
  return Image(image.native().scaled(size.width, size.height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

}  // namespace gui
