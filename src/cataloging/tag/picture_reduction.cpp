/*
 * Shrinks pictures and lowers their depth for storing. `makeThumbnail` reads its limits from the
 * options and hands them to `reducePicture`, which derives a target format from the color mode,
 * the quality bits and the longest edge. It draws a new pixmap when something has to change, when
 * a copy is wanted, or when the source lacks IPixmapOperations. Otherwise the source itself goes
 * on. Either way the quality mark is set last, on the picture that is returned.
 */
#include "cataloging/tag/picture_reduction.h"

#include <algorithm>

#include "base/pixels/pixel_map.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options.h"
#include "interfaces/pixmap/pixmap_operations.h"

namespace cataloging {
namespace {

constexpr uint32_t kLineArtDepth = 1;
constexpr uint32_t kFourGreysDepth = 2;
constexpr uint32_t kGreyDepth = 8;
constexpr uint32_t kColorDepth = 24;

struct Format {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;
  bool operator==(const Format&) const = default;
};

// Just depths 1 and 8 have a mode of their own. All others, 2 and 4 among them, count as color.
int32_t colorModeOf(uint32_t depth) {
  if (depth == kLineArtDepth) return color_mode::kBlackAndWhite;
  return depth == kGreyDepth ? color_mode::kGrayscale : color_mode::kColor;
}

// Each mode has its own bit in the option. An unknown mode counts as high quality.
bool isHighQuality(int32_t mode, int32_t bits) {
  switch (mode) {
    case color_mode::kBlackAndWhite:
      return bits & option_id::kQualityLineArt;
    case color_mode::kGrayscale:
      return bits & option_id::kQualityGrayscale;
    case color_mode::kColor:
      return bits & option_id::kQualityColor;
    default:
      return true;
  }
}

// Line art gets a fixed depth whatever the source had: 8 bits leave room for smoothed edges, 1 bit
// does not. The other modes can lower the depth but not raise it.
Format reducedFormat(Format format, int32_t mode, bool highQuality, uint32_t edge) {
  if (mode == color_mode::kBlackAndWhite) {
    format.depth = highQuality ? kGreyDepth : kLineArtDepth;
  } else {
    format.depth = std::min(format.depth, mode == color_mode::kGrayscale ? kGreyDepth : kColorDepth);
  }
  const uint64_t longest = std::max(format.width, format.height);
  if (longest <= edge) return format;
  // Sides are rounded up in 64 bits, so the product cannot overflow. 1000 x 333 with an edge of
  // 100 gives 100 and (33300 + 999) / 1000 = 34. The lower bound of 1 keeps a side from vanishing
  // when the edge is 0.
  for (uint32_t* side : {&format.width, &format.height}) {
    *side = static_cast<uint32_t>(std::max<uint64_t>(1, (uint64_t{edge} * *side + longest - 1) / longest));
  }
  return format;
}

/// Smoothed line art looks as good with four greys, and is stored in a quarter of the room.
bool limitToFourGreys(IPixmap* picture, IPixmapOperations* operations, const Format& format) {
  OwnedPixelMap map;
  const auto [depth, width, height] = format;
  // One byte for each pixel, which holds because `redraw` comes here with a depth of 8 only. Rows
  // aligned to bytes have no padding then.
  const uint32_t size = width * height;
  // Going down to 2 bits and back up leaves the depth as it was, but the pixels keep no more than
  // four different values.
  return upmNewPixelMap(width, height, depth, RowAlignment::kByte, false, true, map) &&
         SUCCEEDED(picture->getPixels(0, 0, width, height, size, map.row(0))) &&
         upmSetPixelType(map, kFourGreysDepth, false, true) && upmSetPixelType(map, depth, false, true) &&
         SUCCEEDED(operations->setPixels(depth, width, height, size, map.row(0), 0, 0, width, height));
}

CInterfacePtr<IPixmap> redraw(IPixmap* source, const Format& format, bool optimize, bool lineArt) {
  CInterfacePtr<IPixmap> copy;
  if (FAILED(componentsFactory()->newPixmap(copy.out()))) return nullptr;
  const auto operations = copy.as<IPixmapOperations>();
  // The copy needs its format before it can take pixels. The first step that fails ends the chain,
  // and the unfinished copy is dropped.
  const bool drawn = SUCCEEDED(operations->setFormat(format.depth, format.width, format.height)) &&
                     SUCCEEDED(operations->copyFromPixmap(source, 0, 0, format.width, format.height)) &&
                     (!optimize || SUCCEEDED(operations->optimize())) &&
                     (!lineArt || format.depth != kGreyDepth || limitToFourGreys(copy, operations, format));
  return drawn ? copy : nullptr;
}

}  // namespace

CInterfacePtr<IPixmap> reducePicture(IPixmap* source, const Reduction& wanted) {
  Format original;
  if (FAILED(source->getDimensions(&original.depth, &original.width, &original.height))) return nullptr;
  const int32_t mode = wanted.colorMode.value_or(colorModeOf(original.depth));
  const bool highQuality = isHighQuality(mode, wanted.highQuality);
  const Format format = reducedFormat(original, mode, highQuality, wanted.longestEdge);

  CInterfacePtr<IPixmap> result = source;
  const bool changes = format != original || wanted.optimize;
  if (changes || wanted.alwaysCopy || !result.as<IPixmapOperations>()) {
    // Line art that already has the right format and is merely copied keeps its greys.
    result = redraw(source, format, wanted.optimize, changes && mode == color_mode::kBlackAndWhite);
  }
  // The result may be the source, and then the caller's own picture receives the mark.
  return result && SUCCEEDED(result->setQuality(highQuality)) ? result : nullptr;
}

CInterfacePtr<IPixmap> makeThumbnail(IPixmap* source, std::optional<int32_t> colorMode, IOptions* options) {
  int32_t edge = 0;
  int32_t optimize = 0;
  int32_t quality = 0;
  // An option that cannot be read means no thumbnail. No default takes its place.
  if (FAILED(options->getOptionIntegerValue(option_id::kThumbnailSize, &edge)) ||
      FAILED(options->getOptionIntegerValue(option_id::kOptimizeThumbnail, &optimize)) ||
      FAILED(options->getOptionIntegerValue(option_id::kThumbnailQuality, &quality))) {
    return nullptr;
  }
  return reducePicture(source, {colorMode, static_cast<uint32_t>(edge), quality, optimize != 0});
}

}  // namespace cataloging
