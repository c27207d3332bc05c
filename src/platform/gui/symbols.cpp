/*
 * Turns PNG data into an image with a scale, and adapts symbols to dark backgrounds by mirroring
 * the brightness of their grey pixels.
 */
#include "platform/gui/symbols.h"

#include <QImage>
#include <algorithm>
#include <span>

namespace gui {

Image decodeSymbol(std::span<const uint8_t> file, double scale) {
  QImage image = Image::decode(file).native();
  image.setDevicePixelRatio(scale);
  return Image(image);
}

Image symbolForDarkBackground(const Image& symbol) {
  if (symbol.isNull()) return {};
  constexpr int kGreyest = 48;
  QImage turned = symbol.native().convertToFormat(QImage::Format_ARGB32);
  for (int y = 0; y < turned.height(); ++y) {
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(turned.scanLine(y)), turned.width())) {
      const auto [least, most] = std::minmax({qRed(pixel), qGreen(pixel), qBlue(pixel)});
      if (most - least > kGreyest) continue;
      // Keeps the differences between the channels: 40, 50, 60 gives a shift of 155 and so 195,
      // 205, 215. The results lie between 255 - most and 255 - least, so none overflows.
      const int shift = UINT8_MAX - most - least;
      pixel = qRgba(qRed(pixel) + shift, qGreen(pixel) + shift, qBlue(pixel) + shift, qAlpha(pixel));
    }
  }
  return Image(turned.convertToFormat(QImage::Format_ARGB32_Premultiplied));
}

}  // namespace gui
