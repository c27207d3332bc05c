/*
 * Holds one picture of 8-bit RGB and hands it out row by row. It comes from decoded planes, from
 * finished pixels or from a single colour, and each way ends in setPicture, which checks the size
 * and sets the shape. A solid colour keeps no pixels: their absence tells copyRow to repeat
 * colour_ instead.
 */
#include "plugins/sdk/video/mpeg_pixmap.h"

#include "plugins/sdk/video/video_planes.h"

namespace {

constexpr uint32_t kChannels = 3;
/// Twice as many as a video of 8K has.
constexpr uint64_t kMostPixels = 64 << 20;

/// How much of 1, Y, Cb and Cr makes up one channel.
using ChannelWeights = std::array<double, 4>;

/// From the limited range of BT.709 video to the full range of a screen.
constexpr std::array<ChannelWeights, kChannels> kToRgb = {{
    {-248.25825415281057, 1.164384394176306, 0.0008139489630568653, 1.7931556123332304},
    {76.84682960287319, 1.1641655571214642, -0.21313834993941327, -0.532748200973066},
    {-289.2022174302998, 1.166544220758321, 2.1124301163939903, 0.0011441796854361529},
}};

}  // namespace

HRESULT CMPEGPixmap::InitFromPlanes(media::Size size, const VideoPlanes& planes) {
  // The planes are rounded up to whole macroblocks and may be larger than the picture, but not
  // smaller.
  if (size.width > planes.width || size.height > planes.height) return E_FAIL;
  media::Picture picture{size, kChannels, std::vector<uint8_t>(size.area() * kChannels)};
  uint8_t* pixel = picture.pixels.data();
  for (size_t y = 0; y < size.height; ++y) {
    for (size_t i = y * planes.width; i < y * planes.width + size.width; ++i, pixel += kChannels) {
      for (size_t channel = 0; channel < kChannels; ++channel) {
        const ChannelWeights& weights = kToRgb[channel];
        // Y 16 with Cb and Cr at 128 gives about 0 for red: -248.26 + 18.63 + 0.10 + 229.52. Y 235
        // gives about 255.
        const double level = weights[0] + weights[1] * planes.samples[0][i] + weights[2] * planes.samples[1][i] +
                             weights[3] * planes.samples[2][i];
        // Strong colours leave the range, and converting such a double to a byte is undefined, so
        // it is clamped first.
        pixel[channel] = static_cast<uint8_t>(std::clamp(level, 0.0, 255.0));
      }
    }
  }
  return setPicture(std::move(picture));
}

HRESULT CMPEGPixmap::InitFromRgb(media::Picture picture) {
  if (picture.channels != kChannels || picture.pixels.size() < picture.rowBytes() * picture.size.height) return E_FAIL;
  return setPicture(std::move(picture));
}

HRESULT CMPEGPixmap::InitSolidColour(media::Size size, std::array<uint8_t, 3> colour) {
  colour_ = colour;
  return setPicture({size, kChannels, {}});
}

HRESULT CMPEGPixmap::setPicture(media::Picture picture) {
  picture_ = std::move(picture);
  const media::Size size = picture_.size;
  const bool sound = !size.empty() && size.area() <= kMostPixels;
  // A refused size leaves an empty shape, not that of an earlier picture.
  setShape(sound ? Shape{kChannels * 8, size.width, size.height} : Shape{});
  return toResult(sound);
}

bool CMPEGPixmap::copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) {
  if (picture_.pixels.empty()) {
    while (count-- > 0) target = std::ranges::copy(colour_, target).out;
  } else {
    // Widening comes before the multiplication, so that it cannot overflow 32 bits.
    std::copy_n(picture_.row(y) + size_t{left} * kChannels, size_t{count} * kChannels, target);
  }
  return true;
}

CInterfacePtr<IPixmap> MakeBlackFramePixmap(media::Size size) {
  const auto frame = makeObject<CMPEGPixmap>();
  return SUCCEEDED(frame->InitSolidColour(size, {})) ? frame : nullptr;
}
