/*
 * Allocates the whole picture once and copies the bands into it from top to bottom, giving up with
 * a null image as soon as a band has the wrong size.
 */
#include "platform/gui/image_bands.h"

#include <QImage>
#include <algorithm>

#include "platform/system/huge_pages.h"

namespace gui {

Image imageFromBands(Size size, const std::function<Image(int32_t top, int32_t rows)>& band) {
  // Small enough for the processor's cache.
  constexpr int32_t kBandPixels = 1 << 18;
  if (size.width <= 0 || size.height <= 0) return {};
  // A width of 1000 gives 262 rows. A width above 262144 would give 0 and a loop that never
  // advances, hence the 1.
  const int32_t bandRows = std::max(kBandPixels / size.width, 1);
  if (size.height <= bandRows) return band(0, size.height);

  QImage whole(size.width, size.height, QImage::Format_RGB32);
  if (whole.isNull()) return {};
  platform::preferHugePages(whole.bits(), static_cast<size_t>(whole.sizeInBytes()));
  for (int32_t top = 0; top < size.height; top += bandRows) {
    const int32_t rows = std::min(bandRows, size.height - top);
    const Image part = band(top, rows);
    // Also catches a null band. The copy below relies on full rows of the same format as `whole`.
    if (part.native().size() != QSize(size.width, rows)) return {};
    std::ranges::copy(part.pixels(), whole.scanLine(top));
  }
  return Image(whole);
}

}  // namespace gui
