#include "ui/images/picture.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/pixels/pixel_map.h"
#include "base/resources/resource_files.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/pixmap_drawing.h"
#include "interfaces/pixmap/pixmap_operations.h"

namespace {

constexpr int32_t kColorDepth = 24;
constexpr uint32_t kDeepestGrey = 8;
using Rgb = std::array<uint8_t, 3>;

struct Format {
  uint32_t depth = 0;
  uint32_t width = 0;
  uint32_t height = 0;

  gui::Size size() const { return {static_cast<int32_t>(width), static_cast<int32_t>(height)}; }
};

std::optional<Format> formatOf(IPixmap* pixmap) {
  Format format;
  if (!pixmap || FAILED(pixmap->getDimensions(&format.depth, &format.width, &format.height))) return std::nullopt;
  return format;
}

/// For a 24-bit map that is not empty.
void replaceCornerColor(PixelMap& map, int32_t tolerance, gui::Color background) {
  const Rgb key{map.row(0)[0], map.row(0)[1], map.row(0)[2]};
  const Rgb replacement{background.red, background.green, background.blue};
  const auto isNear = [tolerance](uint8_t a, uint8_t b) { return std::abs(a - b) <= tolerance; };
  for (int32_t y = 0; y < map.height; ++y) {
    uint8_t* pixel = map.row(y);
    for (int32_t x = 0; x < map.width; ++x, pixel += key.size()) {
      if (std::equal(key.begin(), key.end(), pixel, isNear)) std::ranges::copy(replacement, pixel);
    }
  }
}

}  // namespace

gui::Size scaledToFit(gui::Size picture, gui::Size box) {
  const auto scaled = [](int64_t side, int64_t numerator, int64_t denominator) {
    return static_cast<int32_t>(std::max<int64_t>(side * numerator / std::max<int64_t>(denominator, 1), 1));
  };
  if (int64_t{picture.width} * box.height > int64_t{picture.height} * box.width) {
    return {std::max(box.width, 1), scaled(picture.height, box.width, picture.width)};
  }
  return {scaled(picture.width, box.height, picture.height), std::max(box.height, 1)};
}

CUI_Picture::CUI_Picture(const CXString& name, const ZT_Size& box, const osFileSpec* module,
                         const ZT_RGBColor* background) {
  CInterfacePtr<IPixmap> pixmap;
  loaded_ = module && getPixmapFromJPEGFile(name, *module, pixmap.out()) && initialize(pixmap, box) &&
            (!background || setBackgroundColor(*background));
}

bool CUI_Picture::initialize(IPixmap* pixmap) {
  releaseNativePicture();
  pixmap_ = pixmap;
  return determineSize();
}

bool CUI_Picture::initialize(IPixmap* pixmap, const ZT_Size& box) { return initialize(pixmap) && resize(box); }

bool CUI_Picture::initialize(IPixmap* pixmap, const ZT_Size& box, const ZT_RGBColor& background) {
  return initialize(pixmap, box) && setBackgroundColor(background);
}

bool CUI_Picture::determineSize() {
  const auto format = formatOf(pixmap_);
  if (format) size_ = ZT_Size(format->size());
  return format.has_value();
}

bool CUI_Picture::setBackgroundColor(const ZT_RGBColor& color) {
  if (std::exchange(background_, color) != color) releaseNativePicture();
  return true;
}

bool CUI_Picture::resize(const ZT_Size& box) {
  const auto format = formatOf(pixmap_);
  if (!format) return false;
  if (format->size().width > box.Width() || format->size().height > box.Height()) {
    const gui::Size fitted = scaledToFit(format->size(), box);
    const auto operations = pixmap_.as<IPixmapOperations>();
    if (!operations || FAILED(operations->setFormat(format->depth, fitted.width, fitted.height))) return false;
    releaseNativePicture();
  }
  return determineSize();
}

bool CUI_Picture::createNativePicture(PixelMap& map, int32_t tolerance) {
  if (map.width <= 0 || map.height <= 0 || !upmSetPixelType(map, kColorDepth, true, false)) return false;
  if (background_) replaceCornerColor(map, tolerance, *background_);
  SetImage(gui::Image::fromPixels({map.width, map.height}, gui::PixelLayout::kRgb24, {map.row(0), map.byteCount()},
                                  map.rowBytes));
  size_.Set(map.width, map.height);
  return !GetZT_Picture().isNull();
}

bool CUI_Picture::createNativePicture(int32_t tolerance) {
  const auto format = formatOf(pixmap_);
  OwnedPixelMap map;
  return format &&
         upmNewPixelMap(format->width, format->height, format->depth, RowAlignment::kByte, format->depth > kDeepestGrey,
                        false, map) &&
         SUCCEEDED(pixmap_->getPixels(0, 0, format->width, format->height, map.byteCount(), map.row(0))) &&
         createNativePicture(map, tolerance);
}

void CUI_Picture::Draw(ZT_Canvas& canvas, const ZT_Rect& destination) {
  gui::Port* port = canvas.GetPlatformPort();
  if (port && port->isPrinter()) {
    DrawPixmapViaBMP(pixmap_, &canvas, destination);
  } else if (!GetZT_Picture().isNull() || createNativePicture(kDefaultTolerance)) {
    ZT_Picture::Draw(port, destination, GetRect());
  }
}
