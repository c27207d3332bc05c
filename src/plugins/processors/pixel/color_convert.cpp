/*
 * Supplies one function per pair of colour spaces, each converting a whole row. Small functions
 * convert a single pixel, and the templates convertPixels and convertBits turn them into row
 * functions with the right step widths. CColorConvert::between looks up the pair in a table and
 * wraps the function it finds, so the choice is made once and not for every pixel.
 */
#include "plugins/processors/pixel/color_convert.h"

#include <cmath>

#include "base/pixels/color_conversion.h"

namespace {

constexpr uint8_t inverted(unsigned value) { return static_cast<uint8_t>(255 - value); }
// Values outside 0 to 255 must be clamped first, because converting them to a byte is undefined.
// The fraction is cut off: 254.9 gives 254.
uint8_t limited(double value) { return static_cast<uint8_t>(std::clamp(value, 0.0, 255.0)); }

/// The luminance of JPEG files, in 16-bit fractions.
uint8_t greyOf(const uint8_t* rgb) {
  // The three weights add up to 65536, so white stays exactly 255, and 32768 rounds to the nearest
  // value. Pure red gives (19595 * 255 + 32768) >> 16 = 76.
  return static_cast<uint8_t>((19595U * rgb[0] + 38470U * rgb[1] + 7471U * rgb[2] + 32768U) >> 16);
}

void greyToRgb(const uint8_t* grey, uint8_t* rgb) { std::fill_n(rgb, 3, *grey); }
void rgbToGrey(const uint8_t* rgb, uint8_t* grey) { *grey = greyOf(rgb); }
void cmykToRgb(const uint8_t* cmyk, uint8_t* rgb) { colorConvertPixelToRGB(ColorPixelType::kCmyk, cmyk, rgb); }
void labToRgb(const uint8_t* lab, uint8_t* rgb) { colorConvertPixelToRGB(ColorPixelType::kLab, lab, rgb); }

void cmykToGrey(const uint8_t* cmyk, uint8_t* grey) {
  // Goes through RGB, so a grey result has the brightness of the RGB result for the same inks.
  std::array<uint8_t, 3> rgb{};
  cmykToRgb(cmyk, rgb.data());
  *grey = greyOf(rgb.data());
}

void cmyToRgb(const uint8_t* cmy, uint8_t* rgb) {
  for (size_t channel = 0; channel < 3; ++channel) rgb[channel] = inverted(cmy[channel]);
}

void yCbCrToRgb(const uint8_t* in, uint8_t* rgb) {
  const double y = in[0];
  // The colour differences are stored around 128, which means no colour. With 255 for both y and
  // Cr, red comes to about 433 and is clamped to 255.
  const double cb = in[1] - 128.0;
  const double cr = in[2] - 128.0;
  rgb[0] = limited(y + 1.402 * cr);
  rgb[1] = limited(y - 0.34414 * cb - 0.71414 * cr);
  rgb[2] = limited(y + 1.772 * cb);
}

void yuvToRgb(const uint8_t* in, uint8_t* rgb) {
  const double y = in[0];
  const double u = in[1];
  const double v = in[2];
  rgb[0] = limited(y + 1.14 * v);
  rgb[1] = limited(y - 0.396 * u - 0.581 * v);
  rgb[2] = limited(y + 2.029 * u);
}

void yiqToRgb(const uint8_t* in, uint8_t* rgb) {
  const double y = in[0];
  const double i = in[1];
  const double q = in[2];
  rgb[0] = limited(y + 0.956 * i + 0.621 * q);
  rgb[1] = limited(y - 0.272 * i - 0.647 * q);
  rgb[2] = limited(y - 1.105 * i + 1.702 * q);
}

void greyToCmyk(const uint8_t* grey, uint8_t* cmyk) {
  std::fill_n(cmyk, 3, uint8_t{0});
  // Grey is light and black is ink, so 255 becomes no ink at all and 0 becomes full black.
  cmyk[3] = inverted(*grey);
}

/// Takes as much as possible out of the colours and into the black.
void rgbToCmyk(const uint8_t* rgb, uint8_t* cmyk) {
  const std::array<float, 3> ink{1 - rgb[0] / 255.0F, 1 - rgb[1] / 255.0F, 1 - rgb[2] / 255.0F};
  // The smallest of the three inks is the part they have in common, and black takes it over. RGB
  // 200, 50, 0 has inks of 55, 205 and 255 out of 255. Black becomes 55, and the rest is stretched
  // over the remaining 200: 0, 191 and 255.
  const float black = std::ranges::min(ink);
  for (size_t channel = 0; channel < 3; ++channel) {
    // Pure black has no remaining range, and the test avoids a division by zero.
    cmyk[channel] = black < 1 ? static_cast<uint8_t>((ink[channel] - black) / (1 - black) * 255 + 0.5F) : uint8_t{0};
  }
  cmyk[3] = static_cast<uint8_t>(black * 255 + 0.5F);
}

// The steps must match what `convertPixel` reads and writes. The two rows must not share memory
// where the target pixel is wider, or pixels would be overwritten before they are read.
template <size_t kSourceBytes, size_t kTargetBytes, void (*convertPixel)(const uint8_t*, uint8_t*)>
void convertPixels(const uint8_t* source, uint8_t* target, size_t pixels) {
  for (; pixels > 0; --pixels, source += kSourceBytes, target += kTargetBytes) convertPixel(source, target);
}

template <size_t kTargetBytes, void (*convertPixel)(const uint8_t*, uint8_t*)>
void convertBits(const uint8_t* source, uint8_t* target, size_t pixels) {
  for (size_t x = 0; x < pixels; ++x, target += kTargetBytes) {
    // The highest bit comes first: pixel 10 is in byte 1 under the mask 0x20. The bit becomes a
    // grey value of 0 or 255, so the functions for grey pixels serve here too.
    const uint8_t grey = source[x / 8] & (0x80 >> x % 8) ? 255 : 0;
    convertPixel(&grey, target);
  }
}

void copyGrey(const uint8_t* source, uint8_t* target) { *target = *source; }

template <ColorSpace kSpace>
void copyRow(const uint8_t* source, uint8_t* target, size_t pixels) {
  // Rounds up to whole bytes: 10 pixels of line art take 2 bytes, and 10 RGB pixels take 30.
  std::copy_n(source, (pixels * depthOf(kSpace) + 7) / 8, target);
}

}  // namespace

std::optional<CColorConvert> CColorConvert::between(ColorSpace source, ColorSpace target) {
  using enum ColorSpace;
  struct Row {
    ColorSpace source;
    ColorSpace target;
    RowFunction convert;
  };
  // A pair without a row gives nothing, for example kLab to kGrey. A new pair needs only a row
  // here, with step widths that fit its spaces.
  static constexpr Row kRows[] = {
      {kRgb, kGrey, convertPixels<3, 1, rgbToGrey>},   {kCmyk, kGrey, convertPixels<4, 1, cmykToGrey>},
      {kLineArt, kGrey, convertBits<1, copyGrey>},     {kGrey, kRgb, convertPixels<1, 3, greyToRgb>},
      {kLineArt, kRgb, convertBits<3, greyToRgb>},     {kCmyk, kRgb, convertPixels<4, 3, cmykToRgb>},
      {kLab, kRgb, convertPixels<3, 3, labToRgb>},     {kCmy, kRgb, convertPixels<3, 3, cmyToRgb>},
      {kYCbCr, kRgb, convertPixels<3, 3, yCbCrToRgb>}, {kYuv, kRgb, convertPixels<3, 3, yuvToRgb>},
      {kYiq, kRgb, convertPixels<3, 3, yiqToRgb>},     {kRgb, kCmyk, convertPixels<3, 4, rgbToCmyk>},
      {kGrey, kCmyk, convertPixels<1, 4, greyToCmyk>}, {kLineArt, kCmyk, convertBits<4, greyToCmyk>},
  };
  // Copying depends on the depth alone, so all spaces with 24 bits, such as kLab and kYCbCr, share
  // the copy for kRgb.
  if (source == target) {
    switch (depthOf(source)) {
      case 1:
        return CColorConvert(copyRow<kLineArt>);
      case 8:
        return CColorConvert(copyRow<kGrey>);
      case 32:
        return CColorConvert(copyRow<kCmyk>);
      default:
        return CColorConvert(copyRow<kRgb>);
    }
  }
  for (const Row& row : kRows) {
    if (row.source == source && row.target == target) return CColorConvert(row.convert);
  }
  return std::nullopt;
}
