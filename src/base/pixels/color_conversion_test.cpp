/*
 * Converts single pixels with the same array as source and target and compares all four bytes, so
 * a write beyond the third one would show as well.
 */
#include "base/pixels/color_conversion.h"

#include <gtest/gtest.h>

namespace {

TEST(ColorConversion, ConvertsInPlaceAndRoundsDown) {
  using Pixel = std::array<uint8_t, 4>;
  // Without ink, 255 drops to 254 because black is 0; with full black the result is already 0 and
  // stays there.
  const std::tuple<ColorPixelType, Pixel, Pixel> cases[] = {{ColorPixelType::kCmyk, {0, 0, 0, 0}, {254, 254, 254, 0}},
                                                            {ColorPixelType::kCmyk, {0, 0, 0, 255}, {0, 0, 0, 255}},
                                                            {ColorPixelType::kCmyk, {255, 0, 0, 0}, {0, 159, 219, 0}},
                                                            {ColorPixelType::kLab, {128, 128, 128}, {93, 93, 93}},
                                                            {ColorPixelType::kLab, {255, 128, 128}, {253, 253, 253}}};
  for (auto [type, pixel, expected] : cases) {
    colorConvertPixelToRGB(type, pixel.data(), pixel.data());
    EXPECT_EQ(pixel, expected);
  }
}

}  // namespace
