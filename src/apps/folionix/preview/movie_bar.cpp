/*
 * Lays out, hit-tests and paints the control bar of a movie, with two buttons, a slider and the
 * time. Nothing about the layout is stored: each rectangle is worked out from the bounds and the
 * state when it is needed, so painting and hit-testing agree. The slider takes the room that the
 * buttons on the left and the time on the right leave.
 */
#include "apps/folionix/preview/movie_bar.h"

#include <cmath>

#include "framework/graphics/theme.h"
#include "platform/gui/port.h"

namespace {

constexpr int32_t kButtonWidth = 26;
constexpr int32_t kMargin = 4;
constexpr int32_t kGap = 12;
/// Half the edge of the sign on a button.
constexpr int32_t kSign = 6;
constexpr int32_t kPauseStroke = 4;
constexpr int32_t kThumbRadius = 6;
constexpr int32_t kTrackRadius = 2;

gui::Point centerOf(const gui::Rect& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

gui::Rect squareAround(gui::Point center, int32_t radius) {
  return {center.x - radius, center.y - radius, center.x + radius, center.y + radius};
}

void useColor(gui::Port& port, gui::Color color) {
  port.state().pen = {color};
  port.state().brush = {color};
}

}  // namespace

// Rounds to the nearest second after clamping, so 59.6 gives "1:00" and a negative time "0:00".
// Minutes run on past an hour: 3725 seconds are "62:05".
CXString movieTimeText(double seconds) {
  const auto whole = static_cast<int32_t>(std::lround(std::clamp<double>(seconds, 0, INT32_MAX)));
  return CXString::formatted("%d:%02d", whole / 60, whole % 60);
}

// In a bar that starts at 0, the first button covers 4 to 30 and the second 30 to 56.
gui::Rect MovieBar::ButtonRect(int32_t index) const {
  return gui::Rect::at({bounds_.left + kMargin + index * kButtonWidth, bounds_.top}, {kButtonWidth, kHeight});
}

CXString MovieBar::TimeText(double elapsed) const {
  return state_.length > 0 ? movieTimeText(elapsed) + " / " + movieTimeText(state_.length) : movieTimeText(elapsed);
}

gui::Rect MovieBar::TimeRect() const {
  const int32_t right = bounds_.right - 2 * kMargin;
  // Measures the longer of the two times rather than the current one. While a movie of known
  // length plays, the text can grow from "9:59" to "10:00" without moving the end of the track.
  const int32_t width = gui::Font().width(TimeText(std::max(state_.length, state_.elapsed)).view());
  return {right - width - kMargin, bounds_.top, right, bounds_.bottom};
}

gui::Rect MovieBar::TrackRect() const {
  const int32_t middle = centerOf(bounds_).y;
  const int32_t left = ButtonRect(1).right + kGap;
  // The track is at least one pixel wide even in a very narrow bar, and FractionAt() relies on
  // that when it divides by the width.
  return {left, middle - kTrackRadius, std::max(left + 1, TimeRect().left - kGap), middle + kTrackRadius};
}

// The tests go from left to right, each relying on the ones before. The slider takes the full
// height and the gaps at both ends of its track, so a click need not hit the thin line.
MovieBar::Part MovieBar::PartAt(gui::Point point) const {
  if (point.y < bounds_.top || point.y >= bounds_.bottom || point.x < bounds_.left) return Part::kNone;
  if (point.x < ButtonRect(0).right) return Part::kPlay;
  if (point.x < ButtonRect(1).right) return state_.canStop ? Part::kStop : Part::kNone;
  return state_.length > 0 && point.x < TimeRect().left ? Part::kSlider : Part::kNone;
}

double MovieBar::FractionAt(int32_t x) const {
  const gui::Rect track = TrackRect();
  // On a track from 68 to 268, x = 118 gives 0.25. Points in the gaps or beyond are clamped to 0
  // or 1.
  return std::clamp(static_cast<double>(x - track.left) / track.width(), 0.0, 1.0);
}

void MovieBar::Draw(gui::Port& port) const {
  // The guard restores the port's state at the end, so the clipping, colours and font set here do
  // not reach the caller.
  const gui::PortStateGuard guard(port);
  port.intersectClip(bounds_);
  port.fill(bounds_, {theme::face()});
  DrawButtons(port);
  DrawSlider(port);
  port.state().font = {};
  port.state().textColor = theme::text();
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText(TimeRect(), TimeText(state_.elapsed).view(),
                {.alignment = gui::Alignment::kRight, .singleLine = true, .centerVertically = true});
}

void MovieBar::DrawButtons(gui::Port& port) const {
  const gui::Rect sign = squareAround(centerOf(ButtonRect(0)), kSign);
  useColor(port, theme::text());
  if (state_.playing) {
    // With a sign 12 wide, the bars take 1 to 5 and 8 to 12, which leaves 3 between them.
    port.drawRectangle({sign.left + 1, sign.top, sign.left + 1 + kPauseStroke, sign.bottom});
    port.drawRectangle({sign.right - kPauseStroke, sign.top, sign.right, sign.bottom});
  } else {
    const gui::Point corners[] = {{sign.left, sign.top}, {sign.right, centerOf(sign).y}, {sign.left, sign.bottom}};
    port.drawPolygon(corners);
  }
  port.fill(squareAround(centerOf(ButtonRect(1)), kSign - 1), {theme::text(state_.canStop)});
}

void MovieBar::DrawSlider(gui::Port& port) const {
  const gui::Rect track = TrackRect();
  port.fill(track, {theme::line()});
  // Without a known length there is only the bare track, and the division below is avoided.
  // PartAt() offers no slider then either.
  if (state_.length <= 0) return;
  // At 30 of 120 seconds a track 200 wide is filled for 50 pixels. An elapsed time beyond the
  // length leaves the thumb at the end.
  const double fraction = std::clamp(state_.elapsed / state_.length, 0.0, 1.0);
  const int32_t x = track.left + static_cast<int32_t>(std::lround(track.width() * fraction));
  port.fill(gui::Rect{track.left, track.top, x, track.bottom}, {theme::accent()});
  useColor(port, theme::accent());
  port.drawEllipse(squareAround({x, centerOf(track).y}, kThumbRadius));
}
