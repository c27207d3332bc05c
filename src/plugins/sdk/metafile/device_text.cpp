#include <cmath>
#include <numbers>
#include <numeric>

#include "plugins/sdk/metafile/device.h"

namespace metafile {
namespace {

constexpr uint32_t kUpdatePosition = 1;
constexpr uint32_t kHorizontal = 6;
constexpr uint32_t kRight = 2;
constexpr uint32_t kCenter = 6;
constexpr uint32_t kVertical = 24;
constexpr uint32_t kBottom = 8;
constexpr uint32_t kBaseline = 24;

constexpr int32_t kBoldWeight = 600;
constexpr double kLargestFont = 8192;
constexpr int32_t kMeasuringSize = 256;
constexpr double kDefaultHeight = 12;

double lengthOf(gui::PointF vector) { return std::hypot(vector.x, vector.y); }

/// Symbols have become the characters that they show, which a symbol font does not have under their own codes.
gui::FontDescription describe(const FontObject& font, int32_t pixelSize) {
  constexpr std::u16string_view kOrdinary = u"Times New Roman";
  return {.family = font.characterSet == FontObject::kSymbols ? std::u16string(kOrdinary) : font.family,
          .pixelSize = pixelSize,
          .bold = font.weight >= kBoldWeight,
          .italic = font.italic,
          .underline = font.underline,
          .strikeOut = font.strikeOut};
}

/// The share of a cell's height that is the font's size.
double sizeInCell(const FontObject& font) {
  return double(kMeasuringSize) / gui::Font(describe(font, kMeasuringSize)).cellHeight();
}

double averageWidth(const gui::Font& font) {
  constexpr std::u16string_view kUsualLetters = u"the and of to in is that it was for on are";
  return double(font.width(kUsualLetters)) / kUsualLetters.size();
}

/// Whether each character stands for itself, without joining or marking its neighbours.
bool standsAlone(char16_t unit) {
  constexpr std::pair<char16_t, char16_t> kJoining[] = {{0x0300, 0x036F}, {0x0590, 0x1DFF}, {0xD800, 0xDFFF}};
  return std::ranges::none_of(kJoining, [&](auto range) { return unit >= range.first && unit <= range.second; });
}

void moveBy(gui::PointF& point, gui::PointF direction, double distance) {
  point = {point.x + direction.x * distance, point.y + direction.y * distance};
}

gui::PointF downFrom(gui::PointF along) { return {-along.y, along.x}; }

}  // namespace

void Device::drawText(const TextOutput& output) {
  const auto clip = state_.clip;
  if (output.box && output.clipToBox) clipToBox(*output.box, ClipMode::kAnd);
  if (output.box && output.fillBox) fillBox(*output.box, {.color = state_.backgroundColor}, gui::BitMix::kCopy);
  if (!output.text.empty() && !recording_) drawLine(output);
  state_.clip = clip;
}

/// Without a font when the text is too small to see, or too large to be meant.
std::optional<gui::Font> Device::pixelFont(double scale) const {
  const FontObject& font = state_.font;
  double size = std::abs(font.height == 0 ? kDefaultHeight : font.height) * scale;
  if (!(size >= 1 && size <= kLargestFont)) return std::nullopt;
  if (font.height > 0) size *= sizeInCell(font);
  return gui::Font(describe(font, std::max(static_cast<int32_t>(std::lround(size)), 1)));
}

void Device::drawLine(const TextOutput& output) {
  const gui::Transform transform = mapping();
  const double scale = lengthOf({transform.xx, transform.yx});
  const auto font = pixelFont(lengthOf({transform.xy, transform.yy}));
  if (!font) return;
  const double average = state_.font.width == 0 ? 0 : averageWidth(*font);
  const double stretch = average > 0 ? std::clamp(std::abs(state_.font.width) * scale / average, 0.1, 10.0) : 1;
  const double natural = font->width(output.text) * stretch;
  const double spaced = std::accumulate(output.advances.begin(), output.advances.end(), 0.0) * scale;
  const bool isSpaced = output.advances.size() == output.text.size() && spaced > 0;
  const double width = isSpaced ? spaced : natural;

  // Text turns with the axes, but is never mirrored.
  const double side = pageScale().width < 0 ? -1 : 1;
  const double angle =
      std::atan2(transform.yx * side, transform.xx * side) - state_.font.angle / 1800 * std::numbers::pi;
  const gui::PointF along{std::cos(angle), std::sin(angle)};

  const uint32_t alignment = state_.textAlignment;
  const bool movesOn = alignment & kUpdatePosition;
  gui::PointF start = map(movesOn ? state_.position : output.reference);
  if ((alignment & kHorizontal) == kCenter) moveBy(start, along, -width / 2);
  if ((alignment & kHorizontal) == kRight) moveBy(start, along, -width);
  if ((alignment & kVertical) == 0) moveBy(start, downFrom(along), font->ascent());
  if ((alignment & kVertical) == kBottom) moveBy(start, downFrom(along), font->ascent() - font->cellHeight());
  if (movesOn) state_.position.x += width / scale;

  if (!fillCell(start, along, width, *font)) return;
  gui::TextRun run{start, angle * 180 / std::numbers::pi, stretch, *font, state_.textColor};
  if (isSpaced && std::ranges::all_of(output.text, standsAlone)) return drawCharacters(run, output, scale);
  if (natural > 0) run.stretch *= width / natural;
  output_.painter->drawText(run, output.text);
}

/// False when nothing is to be drawn in it.
bool Device::fillCell(gui::PointF start, gui::PointF along, double width, const gui::Font& font) {
  gui::Path cell;
  moveBy(start, downFrom(along), -font.ascent());
  for (const auto& [direction, distance] :
       {std::pair(along, 0.0), std::pair(along, width), std::pair(downFrom(along), double(font.cellHeight())),
        std::pair(along, -width)}) {
    moveBy(start, direction, distance);
    measure(start);
    cell.push_back({cell.empty() ? gui::PathStep::Kind::kMove : gui::PathStep::Kind::kLine, start, {}, {}});
  }
  if (state_.opaqueBackground) fill(cell, {.color = state_.backgroundColor}, gui::BitMix::kCopy);
  return startPainting() && mayFill(cell);
}

void Device::drawCharacters(gui::TextRun run, const TextOutput& output, double scale) {
  const double angle = run.angle / 180 * std::numbers::pi;
  for (size_t i = 0; i < output.text.size(); ++i) {
    output_.painter->drawText(run, std::u16string_view(output.text).substr(i, 1));
    moveBy(run.start, {std::cos(angle), std::sin(angle)}, output.advances[i] * scale);
  }
}

}  // namespace metafile
