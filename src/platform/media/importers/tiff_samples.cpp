/*
 * Turns the samples of an open TIFF into rows for a RowSink. decodeTiffSamples settles the colour
 * space and refuses what has no known layout; SampleDecoder then works through the picture from
 * top to bottom. For each band it reads the blocks into raw_, spreads them as 8-bit channels over
 * band_, and converts each finished row to the layout announced in sink.begin(). A band is as high
 * as a block, so tiles side by side and separate planes are complete before a row is written.
 */
#include <cstring>
#include <optional>

#include "platform/media/importers/decoding_room.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/tiff_file.h"

namespace media {
namespace {

template <class T>
T load(const uint8_t* row, size_t index) {
  T value;
  std::memcpy(&value, row + index * sizeof(T), sizeof(T));
  return value;
}

void invert(std::span<uint8_t> levels) {
  for (uint8_t& level : levels) level = ~level;
}

/// The levels of eight black-and-white pixels, for each byte that holds them.
constexpr auto kBitLevels = [] {
  // The high bit is the leftmost pixel: 0xA0 gives 255, 0, 255 and then five zeros.
  std::array<std::array<uint8_t, 8>, 256> levels{};
  for (size_t byte = 0; byte < levels.size(); ++byte) {
    for (size_t x = 0; x < 8; ++x) levels[byte][x] = (byte << x & 0x80) != 0 ? 255 : 0;
  }
  return levels;
}();

double halfToDouble(uint16_t half) {
  const int exponent = half >> 10 & 0x1F;
  const int fraction = half & 0x3FF;
  // Exponent 0 marks subnormals, which lack the implied leading bit 0x400. 0x3C00 has exponent 15
  // and fraction 0, so it is 1024 / 2^10 = 1. Exponent 31 is treated like the others, so
  // infinities become 65536, which levelAt clips to full.
  const double magnitude = exponent == 0 ? std::ldexp(fraction, -24) : std::ldexp(fraction + 0x400, exponent - 25);
  return half & 0x8000 ? -magnitude : magnitude;
}

// Counts the stored samples that carry colour, without alpha; 0 means that the space is not
// handled. A palette picture stores one index, and readPalette later raises the decoder's count to
// 3.
size_t colorSamplesOf(uint16_t photometric) {
  switch (photometric) {
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
    case PHOTOMETRIC_PALETTE:
      return 1;
    case PHOTOMETRIC_RGB:
    case PHOTOMETRIC_CIELAB:
      return 3;
    case PHOTOMETRIC_SEPARATED:
      return 4;
    default:
      return 0;
  }
}

/// Reads the picture a band at a time: one scanline, or one row of tiles or of planar strips.
class SampleDecoder {
 public:
  // Members are initialised in the order of their declaration, and colors_, planar_, hasAlpha_ and
  // used_ build on earlier ones, so the declarations must keep that order.
  SampleDecoder(TiffFile& file, const ImageInfo& info, uint16_t photometric)
      : tiff_(file.get()),
        size_(info.size),
        photometric_(photometric),
        bits_(file.bitsPerSample()),
        sampleFormat_(file.field<uint16_t>(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT)),
        samples_(file.samplesPerPixel()),
        colors_(colorSamplesOf(photometric)),
        planar_(samples_ > 1 && file.field<uint16_t>(TIFFTAG_PLANARCONFIG, 0) == PLANARCONFIG_SEPARATE),
        premultiplied_(file.alphaKind() == EXTRASAMPLE_ASSOCALPHA),
        hasAlpha_(info.hasAlpha && samples_ > colors_),
        used_(colors_ + hasAlpha_) {
    require(samples_ >= colors_ && bits_ >= 1 && (bits_ <= 32 || bits_ == 64));
    block_ = {size_.width, 1};
    if (TIFFIsTiled(tiff_)) {
      block_ = {file.field<uint32_t>(TIFFTAG_TILEWIDTH, 0), file.field<uint32_t>(TIFFTAG_TILELENGTH, 0)};
    } else if (planar_) {
      block_.height = std::min(size_.height, file.field(TIFFTAG_ROWSPERSTRIP, size_.height));
    }
    // decode divides by the block's height and steps by it, so neither side may be 0.
    require(!block_.empty());
    // This comes after the check of samples_, which must compare with the single stored index and
    // not with the three colours it stands for.
    if (photometric == PHOTOMETRIC_PALETTE) readPalette();
  }

  void decode(RowSink& sink) {
    const bool tiled = TIFFIsTiled(tiff_);
    blockRowBytes_ = tiled ? TIFFTileRowSize64(tiff_) : TIFFScanlineSize64(tiff_);
    const uint64_t bandRowBytes = uint64_t{size_.width} * used_;
    // unpack trusts this length when it indexes raw_. Ten pixels of three 8-bit samples need 240
    // bits, hence at least 30 bytes; a separate plane holds one sample a pixel and needs 10.
    require(blockRowBytes_ * 8 >= uint64_t{block_.width} * bits_ * (planar_ ? 1 : samples_));
    // Dividing the limit instead of multiplying the sizes avoids an overflow.
    require(std::max(blockRowBytes_, bandRowBytes) <= kMaxBlockBytes / block_.height, Status::kTooLarge);
    // Covers both buffers and is taken before either is allocated. Being declared ahead of them,
    // room_ is also released after them.
    room_.emplace((blockRowBytes_ + bandRowBytes) * block_.height);
    // Left untouched until data arrive, so that a false size costs no memory.
    raw_ = std::make_unique_for_overwrite<uint8_t[]>(blockRowBytes_ * block_.height);
    band_ = std::make_unique_for_overwrite<uint8_t[]>(bandRowBytes * block_.height);
    const bool plainRgb = photometric_ == PHOTOMETRIC_RGB && !hasAlpha_;
    const bool isNegative = photometric_ == PHOTOMETRIC_MINISWHITE;
    const bool plainGrey = (isNegative || photometric_ == PHOTOMETRIC_MINISBLACK) && !hasAlpha_;
    const bool inks = photometric_ == PHOTOMETRIC_SEPARATED;
    const bool lab = photometric_ == PHOTOMETRIC_CIELAB && sink.keepsLab();
    // Later lines override earlier ones. What keeps RGBA is a palette, grey or RGB with alpha, and
    // Lab for a sink that doesn't keep it.
    RowLayout layout = premultiplied_ ? RowLayout::kPremultipliedRgba : RowLayout::kRgba;
    if (plainRgb) layout = RowLayout::kRgb;
    if (plainGrey) layout = RowLayout::kGrey;
    if (inks) layout = RowLayout::kCmyk;
    if (lab) layout = RowLayout::kLab;
    sink.begin(size_, layout);

    // Four bytes are the widest converted pixel, RGBA or four inks; Lab takes three.
    std::vector<uint8_t> converted(size_t{size_.width} * 4);
    for (uint32_t top = 0; top < size_.height; top += block_.height) {
      const uint32_t rows = std::min(block_.height, size_.height - top);
      // A band that can't be read ends the picture: rows already written stay with the sink, and
      // decodeTiffSamples still returns true.
      if (!readBand(top, rows)) return;
      for (size_t y = 0; y < rows; ++y) {
        uint8_t* row = &band_[y * bandRowBytes];
        // Only plain grey is inverted here. With alpha, colorOf does it, so that the alpha channel
        // is left as it is.
        if (plainGrey && isNegative) invert({row, bandRowBytes});
        if (inks || lab) {
          sink.write(toOwnSpace(row, converted.data()));
        } else {
          sink.write(plainRgb || plainGrey ? row : toRgba(row, converted.data()));
        }
      }
    }
  }

 private:
  void readPalette() {
    std::array<uint16_t*, 3> maps{};
    require(bits_ <= 16 && TIFFGetField(tiff_, TIFFTAG_COLORMAP, &maps[0], &maps[1], &maps[2]));
    // One entry for every value that bits_ bits can hold, which keeps the lookup in unpack within
    // range; the limit of 16 bits keeps the table small.
    palette_.resize(size_t{1} << bits_);
    // Some writers store 8-bit levels in the 16-bit map.
    const bool wide = std::ranges::any_of(
        maps, [&](const uint16_t* map) { return *std::max_element(map, map + palette_.size()) > 255; });
    for (size_t index = 0; index < palette_.size(); ++index) {
      for (size_t c = 0; c < 3; ++c) {
        palette_[index][c] = static_cast<uint8_t>(maps[c][index] >> (wide ? 8 : 0));
      }
    }
    // From here on the band holds three colours for each index. Code that needs the stored count
    // asks palette_.empty() instead.
    colors_ = 3;
    used_ = colors_ + hasAlpha_;
  }

  bool readBand(uint32_t top, uint32_t rows) {
    // Interleaved samples arrive together in one pass. Separate planes are read one by one, and
    // extra ones beyond colour and alpha are skipped.
    const size_t planes = !planar_ ? 1 : (palette_.empty() ? colors_ : 1) + hasAlpha_;
    for (uint32_t left = 0; left < size_.width; left += block_.width) {
      for (uint16_t plane = 0; plane < planes; ++plane) {
        if (!readBlock(left, top, rows, plane)) return false;
        for (size_t y = 0; y < rows; ++y) {
          // Must run before the next readBlock, which reuses raw_. The width is cut at the right
          // edge: with tiles of 64, a picture 100 wide takes 36 pixels from the second.
          unpack(&raw_[y * blockRowBytes_], std::min(block_.width, size_.width - left), plane,
                 &band_[(y * size_.width + left) * used_]);
        }
      }
    }
    return true;
  }

  bool readBlock(uint32_t left, uint32_t top, uint32_t rows, uint16_t plane) {
    const auto bytes = static_cast<tmsize_t>(blockRowBytes_ * rows);
    // libtiff delivers whole tiles, so the last band may get more bytes than its rows need.
    if (TIFFIsTiled(tiff_)) return TIFFReadTile(tiff_, raw_.get(), left, top, 0, plane) >= bytes;
    if (!planar_) return TIFFReadScanline(tiff_, raw_.get(), top, 0) > 0;
    const uint32_t strip = TIFFComputeStrip(tiff_, top, plane);
    return TIFFReadEncodedStrip(tiff_, strip, raw_.get(), bytes) == bytes;
  }

  /// Spreads one stored row over the band's 8-bit channels; an index becomes its three colours.
  void unpack(const uint8_t* row, size_t width, size_t plane, uint8_t* out) const {
    // Here the stored bytes already have the band's form, so the row is copied as it is.
    if (!planar_ && bits_ == 8 && samples_ == used_ && palette_.empty() && sampleFormat_ == SAMPLEFORMAT_UINT) {
      std::memcpy(out, row, width * used_);
      return;
    }
    if (bits_ == 1 && samples_ == 1 && palette_.empty()) {
      // A single sample means one channel in the band, so eight pixels fit one table entry. A
      // width of 10 copies 8 and then 2.
      for (size_t x = 0; x < width; x += 8)
        std::memcpy(out + x, &kBitLevels[row[x / 8]], std::min<size_t>(width - x, 8));
      return;
    }
    const size_t stride = planar_ ? 1 : samples_;
    const size_t stored = (palette_.empty() ? colors_ : 1) + hasAlpha_;
    for (size_t sample = plane; sample < (planar_ ? plane + 1 : stored); ++sample) {
      const bool isIndex = !palette_.empty() && sample == 0;
      // Alpha follows the index as sample 1 but belongs behind three colours, in channel 3.
      const size_t channel = palette_.empty() ? sample : sample * 3;
      for (size_t x = 0; x < width; ++x) {
        // For interleaved data plane is 0: sample 1 of pixel 2 among 5 samples is at 2 * 5 + 1 =
        // 11. In a separate plane the sample and plane cancel out, leaving x.
        const size_t index = x * stride + sample - plane;
        if (isIndex) {
          std::ranges::copy(palette_[integerAt(row, index)], out + x * used_);
        } else {
          out[x * used_ + channel] = levelAt(row, index);
        }
      }
    }
  }

  /// libtiff has brought samples of 16, 24, 32 and 64 bits into the host's byte order.
  uint32_t integerAt(const uint8_t* row, size_t index) const {
    switch (bits_) {
      case 16:
        return load<uint16_t>(row, index);
      case 24:
        return uint32_t(row[index * 3] | row[index * 3 + 1] << 8 | row[index * 3 + 2] << 16);
      case 32:
        return load<uint32_t>(row, index);
      case 64:
        // Keeps the upper half, so that levelAt can treat the value as one of 32 bits.
        return static_cast<uint32_t>(load<uint64_t>(row, index) >> 32);
      default:
        return packedSample(row, index, bits_);
    }
  }

  uint8_t levelAt(const uint8_t* row, size_t index) const {
    if (sampleFormat_ == SAMPLEFORMAT_IEEEFP && (bits_ == 16 || bits_ >= 32)) {
      const double value = bits_ == 16   ? halfToDouble(load<uint16_t>(row, index))
                           : bits_ == 32 ? load<float>(row, index)
                                         : load<double>(row, index);
      // NaN fails the comparison and becomes 0 like negative values, and larger ones stop at 1, so
      // the cast stays in range. 0.5 gives 128.
      return value > 0 ? static_cast<uint8_t>(std::min(value, 1.0) * 255 + 0.5) : 0;
    }
    const unsigned bits = std::min(bits_, 32U);
    const uint32_t value = integerAt(row, index);
    // Deep samples keep their top 8 bits, 12-bit 0xABC becoming 0xAB. Shallow ones are stretched
    // to the full range: 5 of 4 bits gives 5 * 255 / 15 = 85.
    const uint32_t level = bits >= 8 ? value >> (bits - 8) : value * 255 / ((1U << bits) - 1);
    // Writers that call samples of 8 bits signed store plain levels all the same.
    const bool isSigned = bits > 8 && sampleFormat_ == SAMPLEFORMAT_INT && photometric_ != PHOTOMETRIC_CIELAB;
    // Flipping the top bit moves -128 to 0, 0 to 128 and 127 to 255. Lab is exempt because its
    // chroma is read as int8_t later.
    return static_cast<uint8_t>(isSigned ? level ^ 0x80 : level);
  }

  PaletteEntry colorOf(const uint8_t* in) const {
    const auto inverse = [](unsigned level) { return static_cast<uint8_t>(255 - level); };
    switch (photometric_) {
      case PHOTOMETRIC_MINISBLACK:
        return {in[0], in[0], in[0]};
      case PHOTOMETRIC_MINISWHITE:
        return {inverse(in[0]), inverse(in[0]), inverse(in[0])};
      case PHOTOMETRIC_CIELAB:
        return labToSrgb(in[0] * 100.0 / 255, int8_t(in[1]), int8_t(in[2]));
      default:
        return {in[0], in[1], in[2]};
    }
  }

  const uint8_t* toRgba(const uint8_t* in, uint8_t* rgba) const {
    uint8_t* out = rgba;
    for (size_t x = 0; x < size_.width; ++x, in += used_) {
      for (const uint8_t level : colorOf(in)) *out++ = level;
      *out++ = hasAlpha_ ? in[colors_] : 255;
    }
    return rgba;
  }

  /// Inks or Lab, laid over that space's own white.
  const uint8_t* toOwnSpace(const uint8_t* in, uint8_t* samples) const {
    const bool lab = photometric_ == PHOTOMETRIC_CIELAB;
    uint8_t* out = samples;
    for (size_t x = 0; x < size_.width; ++x, in += used_) {
      // Premultiplied levels already include their alpha and must not be scaled again.
      const int cover = hasAlpha_ && !premultiplied_ ? in[colors_] : 255;
      const int bare = hasAlpha_ ? 255 - in[colors_] : 0;
      for (size_t channel = 0; channel < colors_; ++channel) {
        const bool isChroma = lab && channel > 0;
        const int level = isChroma ? int8_t(in[channel]) : in[channel];
        // No ink is 0, so inks just fade. Lightness gains the uncovered share: 200 at alpha 128
        // gives 100 + 127 = 227. Chroma fades to its neutral 0 before the channel's constant is
        // added.
        const int white = !lab ? 0 : isChroma ? kLabWhite[channel] : bare;
        *out++ = static_cast<uint8_t>(std::min(level * cover / 255 + white, 255));
      }
    }
    return samples;
  }

  TIFF* tiff_;
  Size size_;
  uint16_t photometric_;
  unsigned bits_;
  uint16_t sampleFormat_;
  size_t samples_;
  size_t colors_;
  bool planar_;
  bool premultiplied_;
  bool hasAlpha_;
  /// Channels of a pixel in the band.
  size_t used_;
  Size block_;
  uint64_t blockRowBytes_ = 0;
  // Empty unless the picture is indexed; the other methods use this as the test for it.
  std::vector<PaletteEntry> palette_;
  std::optional<DecodingRoom> room_;
  std::unique_ptr<uint8_t[]> raw_;
  std::unique_ptr<uint8_t[]> band_;
};

}  // namespace

bool decodeTiffSamples(TiffFile& file, const ImageInfo& info, RowSink& sink) {
  uint16_t photometric = file.photometric();
  const auto compression = file.field<uint16_t>(TIFFTAG_COMPRESSION, COMPRESSION_NONE);
  if (compression == COMPRESSION_OJPEG) return false;
  if (photometric == PHOTOMETRIC_YCBCR && compression == COMPRESSION_JPEG &&
      file.field<uint16_t>(TIFFTAG_PLANARCONFIG, 0) != PLANARCONFIG_SEPARATE) {
    // Has libtiff convert to RGB while decompressing. It must be set before SampleDecoder asks for
    // row sizes. With separate planes the picture stays YCbCr and is refused below.
    TIFFSetField(file.get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    photometric = PHOTOMETRIC_RGB;
  }
  if (colorSamplesOf(photometric) == 0) return false;
  SampleDecoder(file, info, photometric).decode(sink);
  return true;
}

}  // namespace media
