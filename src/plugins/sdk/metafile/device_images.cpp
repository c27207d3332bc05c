#include <cmath>

#include "platform/gui/image_scaling.h"
#include "plugins/sdk/metafile/device.h"

namespace metafile {
namespace {

constexpr int kBrushBit = 4;
constexpr int kImageBit = 2;

/// What the operation gives where the picture has only zeros, or only ones.
uint32_t result(uint8_t operation, uint32_t brush, uint32_t image, bool there) {
  uint32_t bits = 0;
  for (int state = 0; state < 4; ++state) {
    const bool withBrush = state & 2;
    const bool withImage = state & 1;
    const int index = (withBrush ? kBrushBit : 0) + (withImage ? kImageBit : 0) + (there ? 1 : 0);
    if (operation >> index & 1) bits |= (withBrush ? brush : ~brush) & (withImage ? image : ~image);
  }
  return bits;
}

uint32_t packed(gui::Color color) { return color.red << 16 | color.green << 8 | color.blue; }

template <class Compute>
gui::Image converted(const gui::Image& image, const Compute& compute) {
  const gui::Size size = image.size();
  std::vector<uint8_t> pixels(image.pixels().begin(), image.pixels().end());
  for (size_t i = 0; i + 4 <= pixels.size(); i += 4) {
    storeValue<uint32_t>(&pixels[i], compute(loadValue<uint32_t>(&pixels[i], ByteOrder::kLittle)), ByteOrder::kLittle);
  }
  return gui::Image::fromPixels(size, gui::PixelLayout::kBgrx32, pixels, size_t{4} * size.width);
}

/// An image that is drawn much smaller is averaged first.
gui::Image reduced(const gui::Image& image, gui::Transform& placement) {
  const gui::Size size = image.size();
  const auto target = [](int32_t length, double scale) {
    const double shorter = std::ceil(length * scale);
    return shorter >= 1 && shorter * 2 <= length ? static_cast<int32_t>(shorter) : length;
  };
  const gui::Size smaller{target(size.width, std::hypot(placement.xx, placement.yx)),
                          target(size.height, std::hypot(placement.xy, placement.yy))};
  if (smaller == size) return image;
  placement = gui::Transform{.xx = double(size.width) / smaller.width, .yy = double(size.height) / smaller.height}.then(
      placement);
  return gui::resampled(image, smaller);
}

}  // namespace

void Device::drawImage(const ImageOutput& output) {
  const gui::Size size = output.image.size();
  if (output.image.isNull() || size.width < 1 || size.height < 1) return;
  const gui::PointF origin = map(output.corners[0]);
  const gui::PointF right = map(output.corners[1]);
  const gui::PointF bottom = map(output.corners[2]);
  const gui::PointF opposite{right.x + bottom.x - origin.x, right.y + bottom.y - origin.y};
  gui::Path frame;
  for (const gui::PointF corner : {origin, right, opposite, bottom}) {
    measure(corner);
    frame.push_back({.end = corner});
  }
  if (!startPainting() || !mayFill(frame)) return;
  drawCombined(output, {(right.x - origin.x) / size.width, (right.y - origin.y) / size.width,
                        (bottom.x - origin.x) / size.height, (bottom.y - origin.y) / size.height, origin.x, origin.y});
}

void Device::drawCombined(const ImageOutput& output, const gui::Transform& given) {
  gui::VectorPainter& painter = *output_.painter;
  gui::Transform placement = given;
  const uint8_t withoutBrush = output.operation & 15;
  if (withoutBrush == output.operation >> 4) {
    const auto mix = static_cast<gui::BitMix>(withoutBrush);
    const gui::Image image = mix == gui::BitMix::kCopy ? reduced(output.image, placement) : output.image;
    return painter.drawImage(image, placement, mix, output.opacity);
  }
  // Two steps come to the same as one with three operands.
  const uint32_t brush = packed(state_.brush.color);
  const auto ifClear = [&](uint32_t pixel) { return result(output.operation, brush, pixel, false); };
  const auto change = [&](uint32_t pixel) { return ifClear(pixel) ^ result(output.operation, brush, pixel, true); };
  painter.drawImage(converted(output.image, change), placement, gui::BitMix::kAnd);
  painter.drawImage(converted(output.image, ifClear), placement, gui::BitMix::kXor);
}

}  // namespace metafile
