#include "plugins/filters/pdf/pages/image_pixmap.h"

#include "base/pixels/color_conversion.h"

using pdf_streams::ColorModel;
using pdf_streams::componentsOf;

namespace {

uint64_t rowBytesOf(const CPDFImage& image) {
  const uint64_t samples = image.lookup.empty() ? componentsOf(image.model) : 1;
  return (samples * image.width * image.bitsPerComponent + 7) / 8;
}

bool isSupported(const CPDFImage& image) {
  const uint32_t bits = image.bitsPerComponent;
  if (image.width == 0 || image.height == 0 || image.model == ColorModel::kNone) return false;
  if (image.lookup.empty()) return bits == 8 || (bits == 1 && image.model == ColorModel::kGray);
  return bits >= 1 && bits <= 8 && image.model != ColorModel::kGray && image.highValue < 256 &&
         image.lookup.size() >= (uint64_t{image.highValue} + 1) * componentsOf(image.model);
}

/// Inks may be stored as their opposite.
void applyDecode(CPDFImage& image) {
  constexpr double kMost = 255;
  constexpr size_t kInks = 4;
  if (image.model != ColorModel::kCMYK || !image.lookup.empty() || image.decode.size() < 2 * kInks) return;
  std::array<std::array<uint8_t, 256>, kInks> tables;
  for (size_t ink = 0; ink < kInks; ++ink) {
    const double least = image.decode[2 * ink];
    const double scale = (image.decode[2 * ink + 1] - least) / kMost;
    for (int b = 0; b < 256; ++b)
      tables[ink][b] = static_cast<uint8_t>(std::clamp(b * scale + least, 0.0, 1.0) * kMost);
  }
  for (size_t i = 0; i < image.data.size(); ++i) image.data[i] = tables[i % kInks][image.data[i]];
}

void writeRGB(ColorModel model, const uint8_t* color, uint8_t* rgb) {
  if (model == ColorModel::kCMYK) {
    colorConvertPixelToRGB(ColorPixelType::kCmyk, color, rgb);
  } else if (model == ColorModel::kLab) {
    const uint8_t shifted[] = {color[0], static_cast<uint8_t>(color[1] + 128), static_cast<uint8_t>(color[2] + 128)};
    colorConvertPixelToRGB(ColorPixelType::kLab, shifted, rgb);
  } else {
    std::copy_n(color, 3, rgb);
  }
}

}  // namespace

CInterfacePtr<IPixmap> CPDFImagePixmap::create(CPDFImage image) {
  if (!isSupported(image) || image.data.size() / image.height < rowBytesOf(image)) return nullptr;
  applyDecode(image);
  return makeObject<CPDFImagePixmap>(std::move(image));
}

CPDFImagePixmap::CPDFImagePixmap(CPDFImage image) : image_(std::move(image)) {
  const bool isGrey = !isIndexed() && image_.model == ColorModel::kGray;
  setShape({isGrey ? image_.bitsPerComponent : 24, image_.width, image_.height});
}

bool CPDFImagePixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  const uint8_t* row = image_.data.data() + y * rowBytesOf(image_);
  if (shape().depth < 24) {
    copyGrey(row, left, count, target);
  } else {
    for (uint32_t x = left; x < left + count; ++x, target += 3) writeRGB(image_.model, colorAt(row, x), target);
  }
  return true;
}

/// In the file 0 is black; in pixmaps it is white.
void CPDFImagePixmap::copyGrey(const uint8_t* row, uint32_t left, uint32_t count, uint8_t* target) const {
  if (image_.bitsPerComponent == 8) {
    std::transform(row + left, row + left + count, target, [](uint8_t grey) { return static_cast<uint8_t>(~grey); });
    return;
  }
  std::fill_n(target, packedRowBytes(1, count), uint8_t{0});
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t x = left + i;
    const bool isWhite = row[x / 8] >> (7 - x % 8) & 1;
    if (!isWhite) target[i / 8] |= static_cast<uint8_t>(0x80 >> (i % 8));
  }
}

const uint8_t* CPDFImagePixmap::colorAt(const uint8_t* row, uint32_t x) const {
  const uint32_t components = componentsOf(image_.model);
  if (!isIndexed()) return row + size_t{x} * components;
  uint32_t index = 0;
  const uint64_t first = uint64_t{x} * image_.bitsPerComponent;
  for (uint64_t bit = first; bit < first + image_.bitsPerComponent; ++bit)
    index = index << 1 | (row[bit / 8] >> (7 - bit % 8) & 1);
  return image_.lookup.data() + size_t{std::min(index, image_.highValue)} * components;
}
