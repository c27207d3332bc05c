/*
 * Reads two kinds of pixmap through one interface, a row at a time. rowsOf asks the pixmap for its
 * depth and size, answers null for what no reader here can deliver, and otherwise picks the reader
 * that fits. A reader then fetches a block one pixel high per call and turns it into what
 * PictureRows promises, by inverting, dropping padding or narrowing samples. Two of the readers
 * keep a buffer from row to row, so a read changes the reader.
 */
#include "plugins/processors/pixel/picture_rows.h"

#include <optional>

#include "base/pixels/pixel_rows.h"

namespace {

std::optional<ColorSpace> spaceOfDepth(uint32_t depth) {
  for (const ColorSpace space : {ColorSpace::kLineArt, ColorSpace::kGrey, ColorSpace::kRgb}) {
    if (depthOf(space) == depth) return space;
  }
  return std::nullopt;
}

class PixmapRows final : public PictureRows {
 public:
  PixmapRows(IPixmap* pixmap, const PictureFormat& format) : PictureRows(format), pixmap_(pixmap) {}

  bool read(uint32_t left, uint32_t width, uint32_t y, uint8_t* row) override {
    const auto bytes = static_cast<uint32_t>(packedRowBytes(format().depth(), width));
    if (FAILED(pixmap_->getPixels(left, y, left + width, y + 1, bytes, row))) return false;
    // These pixmaps count line art and grey from white, so 0x10 has to become 0xEF before 0 can
    // mean black.
    if (format().depth() <= 8) pixels::invert({row, bytes});
    return true;
  }

 private:
  const CInterfacePtr<IPixmap> pixmap_;
};

/// Pixmaps of 32 bits, whose fourth byte carries no colour.
class PaddedRgbRows final : public PictureRows {
 public:
  PaddedRgbRows(IPixmap* pixmap, const PictureFormat& format) : PictureRows(format), pixmap_(pixmap) {}

  bool read(uint32_t left, uint32_t width, uint32_t y, uint8_t* row) override {
    padded_.resize(size_t{4} * width);
    if (FAILED(pixmap_->getPixels(left, y, left + width, y + 1, static_cast<uint32_t>(padded_.size()), padded_.data())))
      return false;
    // Pixel 2 moves from bytes 8 to 10 to bytes 6 to 8, so the caller's row needs just 3 bytes a
    // pixel.
    for (size_t x = 0; x < width; ++x) std::copy_n(&padded_[4 * x], 3, row + 3 * x);
    return true;
  }

 private:
  const CInterfacePtr<IPixmap> pixmap_;
  std::vector<uint8_t> padded_;
};

class ProfiledRows final : public PictureRows {
 public:
  ProfiledRows(IICCPixmap* pixmap, const PictureFormat& format, bool isDeep)
      : PictureRows(format), pixmap_(pixmap), isDeep_(isDeep) {}

  bool read(uint32_t left, uint32_t width, uint32_t y, uint8_t* row) override {
    const PixelRect block{left, y, left + width, y + 1};
    const size_t samples = size_t{format().channels()} * width;
    // With 8 bits the number of samples is also the size in bytes; a row of 16 CMYK pixels takes
    // 64 here and 128 below.
    if (!isDeep_) return SUCCEEDED(pixmap_->getSamples(block, static_cast<uint32_t>(samples), row));
    deep_.resize(samples);
    if (FAILED(pixmap_->getSamples(block, static_cast<uint32_t>(2 * samples), deep_.data()))) return false;
    // The low byte is cut off, not rounded: 0x40FF becomes 0x40.
    std::ranges::transform(deep_, row, [](uint16_t sample) { return static_cast<uint8_t>(sample >> 8); });
    return true;
  }

  std::vector<uint8_t> profile() override {
    std::vector<uint8_t> bytes;
    return SUCCEEDED(pixmap_->getProfile(&bytes)) ? bytes : std::vector<uint8_t>();
  }

 private:
  const CInterfacePtr<IICCPixmap> pixmap_;
  const bool isDeep_;
  std::vector<uint16_t> deep_;
};

}  // namespace

std::unique_ptr<PictureRows> rowsOf(IPixmap* pixmap) {
  constexpr uint32_t kPaddedDepth = 32;
  uint32_t depth = 0;
  PictureFormat format;
  if (!pixmap || FAILED(pixmap->getDimensions(&depth, &format.width, &format.height))) return nullptr;
  // The space stays at its default of RGB, so format() tells of three channels although the pixmap
  // has four bytes a pixel.
  if (depth == kPaddedDepth) return std::make_unique<PaddedRgbRows>(pixmap, format);
  const auto space = spaceOfDepth(depth);
  if (!space) return nullptr;
  format.space = *space;
  return std::make_unique<PixmapRows>(pixmap, format);
}

std::unique_ptr<PictureRows> rowsOf(IICCPixmap* pixmap) {
  uint32_t depth = 0;
  auto space = IccColorSpace::kRgb;
  PictureFormat format;
  if (!pixmap || FAILED(pixmap->getFormat(&depth, &format.width, &format.height, &space))) return nullptr;
  // The cast below relies on both enumerations giving these three spaces the same numbers, so
  // other spaces are turned away first.
  if (space != IccColorSpace::kGrey && space != IccColorSpace::kRgb && space != IccColorSpace::kCmyk) return nullptr;
  format.space = static_cast<ColorSpace>(space);
  // The depth counts whole pixels, so CMYK passes with 32 or 64 bits. The space must be set before
  // this, as format.depth() follows from it.
  if (depth != format.depth() && depth != 2 * format.depth()) return nullptr;
  return std::make_unique<ProfiledRows>(pixmap, format, depth != format.depth());
}
