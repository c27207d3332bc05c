/*
 * Turns drawing operations into pixel paths for a painter. Shapes pass through the world
 * transform, the page scale and the placement, and most end in `draw`, which adds them to the path
 * being recorded or else fills and outlines them at once. Painting also widens the measured
 * extent, even without a painter, so a run can serve for measuring alone. Tools, mapping, clip and
 * position form one state that is saved and restored whole, while the recorded path stays outside
 * it. Coordinates, saved states and filled pixels have limits, so that odd input stays affordable.
 */
#include "plugins/sdk/metafile/device.h"

#include <cmath>
#include <numbers>

namespace metafile {
namespace {

using Kind = gui::PathStep::Kind;

constexpr double kFullTurn = 2 * std::numbers::pi;
constexpr size_t kMostSavedStates = 4096;
/// Beyond this, painting tells no difference, and takes ever longer.
constexpr double kFarthestPixel = 1 << 18;
/// How often the whole image may be filled before the rest counts as an attack.
constexpr double kMostFills = 5000;

constexpr double kMillimetresPerInch = 25.4;
constexpr double kTwipsPerInch = 1440;

// Asked only for modes below `kIsotropic` other than text. A mode not listed counts as twips, of
// which each is 25.4 / 1440 or about 0.0176 mm.
double unitInMillimetres(MapMode mode) {
  switch (mode) {
    case MapMode::kLoMetric:
      return 0.1;
    case MapMode::kHiMetric:
      return 0.01;
    case MapMode::kLoEnglish:
      return kMillimetresPerInch / 100;
    case MapMode::kHiEnglish:
      return kMillimetresPerInch / 1000;
    default:
      return kMillimetresPerInch / kTwipsPerInch;
  }
}

gui::PointF clamped(gui::PointF pixel) {
  const auto clamp = [](double value) {
    // NaN would pass through `std::clamp`, so whatever is not finite becomes 0. The result always
    // fits into an `int32_t`.
    return std::isfinite(value) ? std::clamp(value, -kFarthestPixel, kFarthestPixel) : 0;
  };
  return {clamp(pixel.x), clamp(pixel.y)};
}

void extend(std::optional<Bounds>& bounds, gui::PointF point) {
  // The first point starts a box without size, which the lines below then widen.
  if (!bounds) bounds = {point.x, point.y, point.x, point.y};
  bounds->left = std::min(bounds->left, point.x);
  bounds->top = std::min(bounds->top, point.y);
  bounds->right = std::max(bounds->right, point.x);
  bounds->bottom = std::max(bounds->bottom, point.y);
}

gui::Region combined(const gui::Region& before, const gui::Region& region, ClipMode mode) {
  gui::Region result = before;
  if (mode == ClipMode::kAnd) result.intersect(region);
  if (mode == ClipMode::kOr) result.unite(region);
  if (mode == ClipMode::kWithout) result.subtract(region);
  if (mode == ClipMode::kCopy) return region;
  if (mode == ClipMode::kXor) {
    // Whatever lies in just one of the two is their union without their intersection, which has to
    // come from the untouched copy.
    gui::Region common = before;
    common.intersect(region);
    result.unite(region);
    result.subtract(common);
  }
  return result;
}

}  // namespace

void Device::save() {
  // Further saves are ignored once the limit is reached, so a file cannot pile up states.
  if (saved_.size() < kMostSavedStates) saved_.push_back(state_);
}

void Device::restore(int32_t level) {
  // Negative levels count back from the newest state, positive ones from the oldest, starting at
  // 1. Of three states, -1 and 3 both mean index 2, while 0 gives -1 and is ignored.
  const int64_t index = level < 0 ? std::ssize(saved_) + level : int64_t{level} - 1;
  if (index < 0 || index >= std::ssize(saved_)) return;
  state_ = std::move(saved_[index]);
  // States saved after the restored one go with it.
  saved_.resize(index);
}

void Device::select(const Object& object) {
  if (const auto* pen = std::get_if<gui::Stroke>(&object)) state_.pen = *pen;
  if (const auto* brush = std::get_if<gui::Brush>(&object)) state_.brush = *brush;
  if (const auto* font = std::get_if<FontObject>(&object)) state_.font = *font;
  // A region is not kept as a tool but replaces the clip at once.
  if (const auto* region = std::get_if<RegionObject>(&object)) clipToRegion(*region);
}

Extent Device::pageScale() const {
  if (state_.mapMode == MapMode::kText) return {};
  if (state_.mapMode < MapMode::kIsotropic) {
    const double scale = unitInMillimetres(state_.mapMode) * output_.pixelsPerMillimetre;
    // In these modes the y axis points up, while that of the image points down. At 4 pixels per
    // millimetre, `kLoMetric` gives 0.4 and -0.4.
    return {scale, -scale};
  }
  const Extent scale{state_.viewport.width / state_.window.width, state_.viewport.height / state_.window.height};
  if (state_.mapMode == MapMode::kAnisotropic) return scale;
  // Isotropic mode uses the smaller scale for both axes, but each keeps its direction: 2 and -3
  // become 2 and -2.
  const double smaller = std::min(std::abs(scale.width), std::abs(scale.height));
  return {std::copysign(smaller, scale.width), std::copysign(smaller, scale.height)};
}

gui::Transform Device::mapping() const {
  const Extent scale = pageScale();
  // The offsets put the window origin onto the viewport origin. With origins 10 and 5 and a scale
  // of 2, dx is -15, and 10 * 2 - 15 is 5 again.
  const gui::Transform page{.xx = scale.width,
                            .yy = scale.height,
                            .dx = state_.viewportOrigin.x - state_.windowOrigin.x * scale.width,
                            .dy = state_.viewportOrigin.y - state_.windowOrigin.y * scale.height};
  return state_.world.then(page).then(output_.placement);
}

gui::PointF Device::map(gui::PointF point) const { return clamped(mapping().map(point)); }

// ---- Shapes

gui::Path Device::outline(std::span<const gui::PointF> points, bool closed) const {
  // Points become pixels here, so a later change of the mapping does not move what has been
  // recorded.
  const gui::Transform transform = mapping();
  gui::Path path;
  path.reserve(points.size() + 1);
  for (const gui::PointF point : points) {
    path.push_back({path.empty() ? Kind::kMove : Kind::kLine, clamped(transform.map(point)), {}, {}});
  }
  if (closed && !path.empty()) path.push_back({.kind = Kind::kClose});
  return path;
}

gui::Path Device::boxOutline(const Bounds& box) const {
  // All four corners are mapped, since a world transform that rotates makes the box slanted.
  return outline(
      std::array<gui::PointF, 4>{
          {{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}}},
      true);
}

void Device::polyline(std::span<const gui::PointF> points) { draw(outline(points, false), false); }
void Device::polygon(std::span<const gui::PointF> points) { draw(outline(points, true), true); }
void Device::rectangle(const Bounds& box) { draw(boxOutline(box), true); }

void Device::polygons(std::span<const std::vector<gui::PointF>> outlines) {
  // All outlines go into one path, so the fill rule sees them together and an inner one can be a
  // hole.
  gui::Path path;
  for (const auto& points : outlines) {
    const gui::Path part = outline(points, true);
    path.insert(path.end(), part.begin(), part.end());
  }
  draw(path, true);
}

void Device::moveTo(gui::PointF point) {
  // The position stays in logical units, and is mapped anew whenever a shape starts from it.
  state_.position = point;
  if (recording_) path_.push_back({Kind::kMove, map(point), {}, {}});
}

void Device::continuePath(const gui::Path& steps) {
  gui::Path path;
  // A recorded path that has begun goes on from its last step; any other needs a start at the
  // current position.
  if (!recording_ || path_.empty()) path.push_back({Kind::kMove, map(state_.position), {}, {}});
  path.insert(path.end(), steps.begin(), steps.end());
  draw(path, false);
}

void Device::linesTo(std::span<const gui::PointF> points) {
  if (points.empty()) return;
  gui::Path steps = outline(points, false);
  // `outline` starts with a move, which here must be a line from the current position.
  steps.front().kind = Kind::kLine;
  continuePath(steps);
  state_.position = points.back();
}

void Device::curvesTo(std::span<const gui::PointF> points) {
  const gui::Transform transform = mapping();
  gui::Path steps;
  for (; points.size() >= 3; points = points.subspan(3)) {
    steps.push_back({Kind::kCurve, clamped(transform.map(points[2])), clamped(transform.map(points[0])),
                     clamped(transform.map(points[1]))});
    // True for the last whole group of three, so all curves are drawn at once. Of 7 points the
    // first 6 make two curves, and the one left over is ignored.
    if (points.size() < 6) {
      continuePath(steps);
      state_.position = points[2];
    }
  }
}

/// Counterclockwise on the image, whichever way the axes run.
double Device::sweepDirection() const {
  const gui::Transform transform = mapping();
  // A negative determinant means that the mapping flips the image.
  const bool mirrored = transform.xx * transform.yy - transform.xy * transform.yx < 0;
  // With y running down and nothing flipped, growing angles turn clockwise, so the usual
  // counterclockwise arc needs -1. Flipping and clockwise arcs each reverse that, and together
  // cancel out.
  return mirrored == state_.clockwiseArcs ? -1 : 1;
}

/// Appends curves of at most a quarter turn; angles grow from the x axis towards the y axis.
void Device::appendArc(gui::Path& path, const Bounds& box, double start, double sweep) const {
  const gui::Transform transform = mapping();
  const gui::PointF center{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  const auto at = [&](double x, double y) {
    return clamped(transform.map({center.x + x * box.width() / 2, center.y + y * box.height() / 2}));
  };
  // A sweep of 100 degrees gives two parts of 50. The small subtraction keeps rounding from
  // splitting an exact quarter turn, and a sweep of 0 still gives one part.
  const int parts = std::clamp(static_cast<int>(std::ceil(std::abs(sweep) / (kFullTurn / 4) - 1e-9)), 1, 4);
  const double step = sweep / parts;
  // Distance of the control points along the tangents for a circle of radius 1, about 0.5523 for a
  // quarter turn. It takes the sign of the step, so backward arcs work too.
  const double reach = 4.0 / 3 * std::tan(step / 4);
  // On a path that has begun, a line leads to the start of the arc. Pies and rounded corners get
  // their straight sides this way.
  path.push_back({path.empty() ? Kind::kMove : Kind::kLine, at(std::cos(start), std::sin(start)), {}, {}});
  for (int i = 0; i < parts; ++i, start += step) {
    const double end = start + step;
    path.push_back({Kind::kCurve, at(std::cos(end), std::sin(end)),
                    at(std::cos(start) - reach * std::sin(start), std::sin(start) + reach * std::cos(start)),
                    at(std::cos(end) + reach * std::sin(end), std::sin(end) - reach * std::cos(end))});
  }
}

void Device::ellipse(const Bounds& box) {
  gui::Path path;
  appendArc(path, box, 0, kFullTurn);
  path.push_back({.kind = Kind::kClose});
  draw(path, true);
}

void Device::roundRectangle(const Bounds& given, Extent corner) {
  // Sorted edges are needed because the corners below are placed inwards from each side.
  const Bounds box{std::min(given.left, given.right), std::min(given.top, given.bottom),
                   std::max(given.left, given.right), std::max(given.top, given.bottom)};
  // The corner is the full size of its ellipse, not the radius, so at the size of the box the
  // shape becomes an ellipse.
  const double width = std::min(std::abs(corner.width), box.width());
  const double height = std::min(std::abs(corner.height), box.height());
  gui::Path path;
  const double quarter = kFullTurn / 4;
  // The corners follow in the order of growing angles, so each arc starts where the side from the
  // one before ends.
  appendArc(path, {box.right - width, box.bottom - height, box.right, box.bottom}, 0, quarter);
  appendArc(path, {box.left, box.bottom - height, box.left + width, box.bottom}, quarter, quarter);
  appendArc(path, {box.left, box.top, box.left + width, box.top + height}, 2 * quarter, quarter);
  appendArc(path, {box.right - width, box.top, box.right, box.top + height}, 3 * quarter, quarter);
  path.push_back({.kind = Kind::kClose});
  draw(path, true);
}

void Device::arc(const Bounds& box, gui::PointF start, gui::PointF end, ArcShape shape, bool fromPosition) {
  // The angles below are divided by both sizes.
  if (box.width() == 0 || box.height() == 0) return;
  const gui::PointF center{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  const auto angleOf = [&](gui::PointF point) {
    // Scaling by the box gives the angle on the circle that is stretched into the ellipse, which
    // is what `appendArc` expects.
    return std::atan2((point.y - center.y) / box.height(), (point.x - center.x) / box.width());
  };
  // A box that is given from right to left mirrors the angles with it.
  const double direction = sweepDirection() * (box.width() * box.height() < 0 ? -1 : 1);
  const double from = angleOf(start);
  // Two full turns are added because `fmod` keeps the sign of a negative number. From 90 to 0
  // degrees forwards, -90 + 720 leaves 270.
  double sweep = std::fmod((angleOf(end) - from) * direction + 2 * kFullTurn, kFullTurn);
  // Equal directions for start and end mean the whole ellipse.
  if (sweep < 1e-9) sweep = kFullTurn;

  gui::Path path;
  if (shape == ArcShape::kPie) path.push_back({Kind::kMove, map(center), {}, {}});
  if (fromPosition)
    path.push_back({recording_ && !path_.empty() ? Kind::kLine : Kind::kMove, map(state_.position), {}, {}});
  appendArc(path, box, from, sweep * direction);
  if (shape != ArcShape::kOpen) path.push_back({.kind = Kind::kClose});
  draw(path, shape != ArcShape::kOpen);
  if (!fromPosition) return;
  const double last = from + sweep * direction;
  // The arc ends on the ellipse, while the given end point only sets a direction and may lie
  // elsewhere.
  state_.position = {center.x + std::cos(last) * box.width() / 2, center.y + std::sin(last) * box.height() / 2};
}

void Device::angleArc(gui::PointF center, double radius, double start, double sweep) {
  if (!std::isfinite(start) || !std::isfinite(sweep)) return;
  constexpr double kDegree = kFullTurn / 360;
  const double direction = sweepDirection();
  const double first = start * kDegree * direction;
  // More than a full turn is cut to one, so 450 degrees draw a circle and leave the position where
  // the arc began.
  const double turn = std::clamp(sweep * kDegree, -kFullTurn, kFullTurn) * direction;
  gui::Path path = {{recording_ && !path_.empty() ? Kind::kLine : Kind::kMove, map(state_.position), {}, {}}};
  appendArc(path, {center.x - radius, center.y - radius, center.x + radius, center.y + radius}, first, turn);
  draw(path, false);
  state_.position = {center.x + radius * std::cos(first + turn), center.y + radius * std::sin(first + turn)};
}

void Device::setPixel(gui::PointF point, gui::Color color) {
  // The box is one logical unit wide, so it can cover several pixels or less than one.
  fillBox({point.x, point.y, point.x + 1, point.y + 1}, {.color = color}, gui::BitMix::kCopy);
}

// This goes around `draw`, so the box is painted even while a path is being recorded.
void Device::fillBox(const Bounds& box, const gui::Brush& brush, gui::BitMix mix) { fill(boxOutline(box), brush, mix); }

// ---- Painting

void Device::measure(gui::PointF pixel) { extend(extent_, pixel); }

bool Device::startPainting() {
  if (!output_.painter) return false;
  // Set before each painting, since `restore` and the clip functions change only the state.
  output_.painter->setClip(state_.clip.value_or(gui::Region(wholeImage())));
  return true;
}

bool Device::mayFill(const gui::Path& path) {
  std::optional<Bounds> bounds;
  for (const gui::PathStep& step : path) {
    if (step.kind != Kind::kClose) extend(bounds, step.end);
  }
  if (!bounds) return false;
  // Only the part of the bounding box within the image counts, so shapes outside cost nothing.
  const double width = std::min<double>(bounds->right, output_.size.width) - std::max(bounds->left, 0.0);
  const double height = std::min<double>(bounds->bottom, output_.size.height) - std::max(bounds->top, 0.0);
  if (width > 0 && height > 0) filledPixels_ += width * height;
  // The sum never falls, so once it reaches the limit all later fills are refused. An image of 100
  // by 100 pixels has a limit of 50 million.
  return filledPixels_ < kMostFills * output_.size.width * output_.size.height;
}

bool Device::mayMake(gui::Size size) {
  // Multiplied in 64 bits, as the product may not fit into 32. Refused sizes stay in the sum.
  madePixels_ += int64_t{size.width} * size.height;
  return madePixels_ <= output_.mostPixels;
}

void Device::fill(const gui::Path& path, const gui::Brush& brush, gui::BitMix mix) {
  for (const gui::PathStep& step : path) {
    if (step.kind != Kind::kClose) measure(step.end);
  }
  // The painter is asked for first, so a run that only measures uses up none of the allowance.
  if (startPainting() && mayFill(path)) output_.painter->fill(path, brush, state_.fillRule, mix);
}

void Device::outline(const gui::Path& path) {
  for (const gui::PathStep& step : path) {
    if (step.kind != Kind::kClose) measure(step.end);
  }
  if (state_.pen.style == gui::PenStyle::kNone || !startPainting()) return;
  const gui::Transform transform = mapping();
  // The root of the area scale is a mean of both axes: scales of 2 and 8 widen the pen by 4.
  const double scale = std::sqrt(std::abs(transform.xx * transform.yy - transform.xy * transform.yx));
  gui::Stroke stroke = state_.pen;
  // The lower limit keeps a pen of width 0 visible.
  stroke.width = std::clamp(stroke.width * scale, output_.hairline, kFarthestPixel);
  output_.painter->stroke(path, stroke, state_.mix);
}

void Device::draw(const gui::Path& path, bool filled) {
  if (recording_) {
    // Whether it is to be filled is not recorded; `drawPath` decides that for the path as a whole.
    path_.insert(path_.end(), path.begin(), path.end());
    return;
  }
  // The fill comes first, so that the outline lies on top of it.
  if (filled && !state_.brush.hollow) fill(path, state_.brush, state_.mix);
  outline(path);
}

// ---- Paths

void Device::beginPath() {
  path_.clear();
  recording_ = true;
}

void Device::closeFigure() {
  if (!path_.empty()) path_.push_back({.kind = Kind::kClose});
}

void Device::abortPath() {
  path_.clear();
  recording_ = false;
}

void Device::drawPath(bool filled, bool outlined) {
  recording_ = false;
  // The path is used up, so a second call finds an empty one.
  const gui::Path path = std::exchange(path_, {});
  if (filled && !state_.brush.hollow) fill(path, state_.brush, state_.mix);
  if (outlined) outline(path);
}

void Device::clipToPath(ClipMode mode) {
  recording_ = false;
  // Recorded points are pixels already and must not be mapped again.
  clip(gui::pathRegion(std::exchange(path_, {}), state_.fillRule, wholeImage()), mode);
}

// ---- Clipping

void Device::clip(const gui::Region& region, ClipMode mode) {
  const gui::Region all(wholeImage());
  // No clip counts as the whole image, so that a first intersection or subtraction has something
  // to work on.
  gui::Region result = combined(state_.clip.value_or(all), region, mode);
  result.intersect(all);
  // Without a painter the clip stays unset, as measuring does not use it.
  if (output_.painter) state_.clip = result;
}

void Device::clipToBox(const Bounds& box, ClipMode mode) {
  clip(gui::pathRegion(boxOutline(box), gui::FillRule::kAlternate, wholeImage()), mode);
}

void Device::clipToRegion(const RegionObject& rects) {
  gui::Path path;
  for (const gui::Rect& rect : rects) {
    const gui::Path part = boxOutline({double(rect.left), double(rect.top), double(rect.right), double(rect.bottom)});
    path.insert(path.end(), part.begin(), part.end());
  }
  // With the winding rule overlapping rectangles unite, where the alternate rule would leave
  // holes.
  clip(gui::pathRegion(path, gui::FillRule::kWinding, wholeImage()), ClipMode::kCopy);
}

gui::Region Device::deviceRegion(std::span<const gui::Rect> rects) const {
  gui::Region region;
  for (const gui::Rect& rect : rects) {
    // These rectangles are in device units, so neither the world transform nor the page scale
    // applies. Clamping comes before rounding, so the cast cannot overflow.
    const gui::PointF corner = clamped(output_.placement.map({double(rect.left), double(rect.top)}));
    const gui::PointF opposite = clamped(output_.placement.map({double(rect.right), double(rect.bottom)}));
    const auto round = [](double value) { return static_cast<int32_t>(std::lround(value)); };
    region.unite(gui::Region({round(corner.x), round(corner.y), round(opposite.x), round(opposite.y)}));
  }
  return region;
}

void Device::offsetClip(Extent by) {
  if (!state_.clip) return;
  const gui::Transform transform = mapping();
  // The difference of two mapped points is the distance alone, without the offsets of the mapping.
  const gui::PointF origin = clamped(transform.map({}));
  const gui::PointF moved = clamped(transform.map({by.width, by.height}));
  state_.clip->translate(static_cast<int32_t>(moved.x - origin.x), static_cast<int32_t>(moved.y - origin.y));
}

}  // namespace metafile
