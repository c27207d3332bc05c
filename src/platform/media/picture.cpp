/*
 * Scales sizes into a box and turns decoded pixels upright. Both functions work on plain values
 * and keep no state. Turning copies each pixel once into a new buffer, so the cost is the same for
 * all orientations but the upright one, which returns its input.
 */
#include "platform/media/picture.h"

#include <algorithm>
#include <cmath>

namespace media {

Size fitInside(Size size, Size box) {
  if (size.empty()) return size;
  // Starting at 1 keeps small pictures from growing. 4000 x 3000 in a box of 1000 x 0 gets 0.25,
  // and so 1000 x 750.
  double scale = 1;
  if (box.width != 0) scale = std::min(scale, static_cast<double>(box.width) / size.width);
  if (box.height != 0) scale = std::min(scale, static_cast<double>(box.height) / size.height);
  const auto scaled = [scale](uint32_t side) {
    return std::max<uint32_t>(1, static_cast<uint32_t>(std::llround(side * scale)));
  };
  return {scaled(size.width), scaled(size.height)};
}

Picture makeUpright(Picture picture, Orientation orientation) {
  using enum Orientation;
  if (orientation == kUpright || picture.size.empty()) return picture;

  const bool fromRight =
      orientation == kMirror || orientation == kHalfTurn || orientation == kTransverse || orientation == kTurnLeft;
  const bool fromBottom =
      orientation == kFlip || orientation == kHalfTurn || orientation == kTurnRight || orientation == kTransverse;
  const auto pixelBytes = static_cast<ptrdiff_t>(picture.channels);
  const auto rowBytes = static_cast<ptrdiff_t>(picture.rowBytes());
  // Where the upright picture's first pixel lies in the stored one. The steps from there may be
  // negative, hence the signed types.
  const ptrdiff_t first =
      (fromRight ? rowBytes - pixelBytes : 0) + (fromBottom ? rowBytes * (picture.size.height - 1) : 0);
  ptrdiff_t across = fromRight ? -pixelBytes : pixelBytes;
  ptrdiff_t down = fromBottom ? -rowBytes : rowBytes;
  // For kTurnRight, a grey picture 2 wide and 3 high starts at byte 4 and steps -2 across and 1
  // down. The rows become bytes 4, 2, 0 and 5, 3, 1.
  if (swapsSides(orientation)) std::swap(across, down);

  Picture upright{turned(picture.size, orientation), picture.channels, std::vector<uint8_t>(picture.pixels.size())};
  uint8_t* out = upright.pixels.data();
  for (ptrdiff_t y = 0; y < upright.size.height; ++y) {
    for (ptrdiff_t x = 0; x < upright.size.width; ++x) {
      const uint8_t* in = picture.pixels.data() + (first + y * down + x * across);
      for (ptrdiff_t channel = 0; channel < pixelBytes; ++channel) *out++ = in[channel];
    }
  }
  return upright;
}

}  // namespace media
