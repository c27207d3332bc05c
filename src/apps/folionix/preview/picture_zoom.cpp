/*
 * Computes the scale for a preview picture from its size, the room and the preferences, keeps it
 * within limits, and turns it into whole pixels and a centred place. The functions share no state,
 * and fittingScale does not apply the limits itself: that takes a call of limitedScale.
 */
#include "apps/folionix/preview/picture_zoom.h"

#include <algorithm>

namespace {

constexpr double kLongestSide = 20000;
constexpr double kShortestSide = 4;
constexpr double kLargestScale = 320;
/// Keeps a side that fits exactly from losing a pixel to rounding.
constexpr double kRoundingSlack = 1e-6;

// A refused scale becomes 1, the actual size.
double allowed(double scale, bool enlarge, bool reduce) { return (scale >= 1 ? enlarge : reduce) ? scale : 1; }

}  // namespace

tPreviewPreferencesRec alwaysFitting(PictureFit fit) {
  return {.imageSize = static_cast<int32_t>(fit),
          .fitEnlargeSmaller = true,
          .widthEnlargeSmaller = true,
          .heightEnlargeSmaller = true};
}

bool followsRoom(PictureFit fit) {
  return fit == PictureFit::kWhole || fit == PictureFit::kWidth || fit == PictureFit::kHeight;
}

double fittingScale(gui::Size picture, gui::Size room, const tPreviewPreferencesRec& preferences) {
  // An empty picture counts as one pixel wide, which avoids dividing by zero.
  const double across = double(room.width) / std::max(picture.width, 1);
  const double down = double(room.height) / std::max(picture.height, 1);
  switch (fitOf(preferences)) {
    case PictureFit::kWhole:
      return allowed(std::min(across, down), preferences.fitEnlargeSmaller, preferences.fitReduceBigger);
    case PictureFit::kWidth:
      return allowed(across, preferences.widthEnlargeSmaller, preferences.widthReduceBigger);
    case PictureFit::kHeight:
      return allowed(down, preferences.heightEnlargeSmaller, preferences.heightReduceBigger);
    case PictureFit::kFixedSize:
      return scaleForLength(picture, preferences.otherSize);
    default:
      return 1;
  }
}

double scaleForLength(gui::Size picture, int32_t length) {
  return double(length) / std::max({1, picture.width, picture.height});
}

std::optional<double> limitedScale(gui::Size picture, double scale) {
  // The longer side sets the upper limit and the shorter side the lower. A picture of 10000x10 may
  // have scales from 0.4 to 2; one of 100000x1 would need at least 4 but may have at most 0.2, so
  // it gets none.
  const double most = std::min(kLongestSide / std::max({1, picture.width, picture.height}), kLargestScale);
  const double least = kShortestSide / std::max(1, std::min(picture.width, picture.height));
  return least <= most ? std::optional(std::clamp(scale, least, most)) : std::nullopt;
}

gui::Size scaledSize(gui::Size picture, double scale) {
  // The cast cuts off fractions, so without the slack a product of 599.9999999 would give 599.
  return {static_cast<int32_t>(picture.width * scale + kRoundingSlack),
          static_cast<int32_t>(picture.height * scale + kRoundingSlack)};
}

gui::Rect centeredIn(const gui::Rect& area, gui::Size size) {
  // A size larger than the area gives a negative offset and sticks out on both sides.
  return gui::Rect::at({area.left + (area.width() - size.width) / 2, area.top + (area.height() - size.height) / 2},
                       size);
}
