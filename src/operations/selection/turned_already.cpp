#include "operations/selection/turned_already.h"

#include <cmath>
#include <vector>

#include "base/error/error.h"
#include "base/pixels/pixel_transforms.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/selected_record.h"
#include "operations/selection/thumbnails.h"

namespace {

constexpr uint32_t kSide = 32;
constexpr uint32_t kGreyDepth = 8;

/// Whatever `draw(operations)` draws, in a small grey square. Without pixels when that fails.
template <class Draw>
OwnedPixelMap sketch(const Draw& draw) {
  CInterfacePtr<IPixmap> square;
  if (FAILED(componentsFactory()->newPixmap(square.out()))) return {};
  const auto operations = square.as<IPixmapOperations>();
  OwnedPixelMap map;
  const bool drawn = operations && SUCCEEDED(operations->setFormat(kGreyDepth, kSide, kSide)) &&
                     SUCCEEDED(draw(operations)) &&
                     upmNewPixelMap(kSide, kSide, kGreyDepth, RowAlignment::kByte, false, true, map) &&
                     SUCCEEDED(square->getPixels(0, 0, kSide, kSide, kSide * kSide, map.row(0)));
  return drawn ? std::move(map) : OwnedPixelMap();
}

/// The correlation of two sketches: 1 for the same picture, also with another contrast.
double likeness(const PixelMap& a, const PixelMap& b) {
  const std::span x(a.row(0), kSide * kSide);
  const std::span y(b.row(0), kSide * kSide);
  double sumX = 0, sumY = 0, sumXX = 0, sumYY = 0, sumXY = 0;
  for (size_t at = 0; at < x.size(); ++at) {
    sumX += x[at];
    sumY += y[at];
    sumXX += x[at] * x[at];
    sumYY += y[at] * y[at];
    sumXY += x[at] * y[at];
  }
  const double count = kSide * kSide;
  const double spread = (sumXX - sumX * sumX / count) * (sumYY - sumY * sumY / count);
  return spread > 0 ? (sumXY - sumX * sumY / count) / std::sqrt(spread) : 0;
}

}  // namespace

bool isTurnedAlready(const SelectedRecord& record, std::span<const uint8_t> photo, JpegTransform transform) {
  constexpr double kSame = 0.95;
  constexpr double kMuchMore = 4;
  const ErrorSilencer quiet;
  CInterfacePtr<IPixmap> thumbnail;
  if (FAILED(record.values->getPixmap(record_field_uid::kThumbnail, thumbnail.out())) || !thumbnail) return false;
  const OwnedPixelMap present = sketch([&](IPixmapOperations* square) {
    const OwnedPixelMap shown = shownPicture(photo, 4 * kSide);
    return shown.pixels ? square->setPixels(shown.depth, shown.width, shown.height,
                                            static_cast<uint32_t>(shown.byteCount()), shown.row(0), 0, 0, kSide, kSide)
                        : E_FAIL;
  });
  OwnedPixelMap known =
      sketch([&](IPixmapOperations* square) { return square->copyFromPixmap(thumbnail, 0, 0, kSide, kSide); });
  // The user may have turned the thumbnail alone.
  if (!present.pixels || !known.pixels || !upmRotatePixelMap(known, normalizedTurns(-thumbnailRotationOf(record))))
    return false;
  const double asBefore = likeness(known, present);
  if (!transformPixels(known, transform)) return false;
  const double asTurned = likeness(known, present);
  return asTurned > kSame && (1 - asTurned) * kMuchMore < 1 - asBefore;
}
