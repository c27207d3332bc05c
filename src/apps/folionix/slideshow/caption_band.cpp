/*
 * Draws a caption once into an image and then only moves that image, so scrolling needs no new
 * text layout. The constructor fixes the font and the size in which text is set; setText picks a
 * font size that fits and stamps shadow, outline and text on top of each other. For each frame,
 * offsetAt turns the time into a shift and draw paints the image there, clipped to the band. A new
 * caption therefore needs setText before the next draw.
 */
#include "apps/folionix/slideshow/caption_band.h"

#include <cmath>

#include "platform/gui/font_families.h"
#include "platform/gui/image_scaling.h"
#include "platform/gui/port.h"

namespace slideshow {
namespace {

constexpr int32_t kSmallestFont = 8;
constexpr int32_t kLargestFont = 200;
constexpr int32_t kSideMargin = 4;
constexpr double kScrollSeconds = 1;
constexpr gui::Point kNeighbours[] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};

gui::FontDescription fontOf(const Settings& settings) {
  const auto families = gui::fontFamilies();
  // A number can't be turned back into a name, so the installed families are numbered until one
  // matches. If two share a number, the first in the list wins.
  const auto family = std::ranges::find(families, settings.fontNumber, fontNumberOf);
  const int32_t pixels = settings.fontSize * gui::kPixelsPerInch / gui::kPointsPerInch;
  return {.family = family == families.end() ? u"" : *family,
          .pixelSize = std::clamp(pixels, kSmallestFont, kLargestFont),
          .bold = (settings.fontStyle & kBold) != 0,
          .italic = (settings.fontStyle & kItalic) != 0,
          .underline = (settings.fontStyle & kUnderline) != 0};
}

// Condensed text is set in a wider image that is later squeezed to the band, and extended text in
// a narrower one that is stretched. A band 400 wide gives 500 for condensed, 320 for extended, and
// 400 when both are set, as the factors cancel out.
gui::Size setSizeFor(uint8_t style, gui::Size band) {
  constexpr double kWidthFactor = 1.25;
  const double factor = (style & kCondensed ? kWidthFactor : 1) / (style & kExtended ? kWidthFactor : 1);
  return {static_cast<int32_t>(std::lround(band.width * factor)), band.height};
}

}  // namespace

int16_t fontNumberOf(std::u16string_view family) {
  constexpr uint32_t kFirstNumber = 1024;
  constexpr uint32_t kMultiplier = 31;
  uint32_t hash = 0;
  for (const char16_t unit : family) hash = hash * kMultiplier + unit;
  // The unsigned hash may wrap around, which is well defined. The remainder keeps the result from
  // 1024 to 32766, so it fits an int16_t and is never negative: "A" is 65 and gives 1089. Other
  // constants would no longer match the numbers in saved settings.
  return static_cast<int16_t>(kFirstNumber + hash % (INT16_MAX - kFirstNumber));
}

int32_t CaptionBand::heightFor(const Settings& settings) {
  const int32_t height =
      std::clamp(settings.captionLines, 1, kMostCaptionLines) * gui::Font(fontOf(settings)).lineHeight();
  // Many players want movies with even sides.
  return height + height % 2;
}

CaptionBand::CaptionBand(const Settings& settings, const gui::Rect& bounds)
    : settings_(settings),
      bounds_(bounds),
      font_(fontOf(settings)),
      setSize_(setSizeFor(settings.fontStyle, bounds.size())) {}

gui::TextFormat CaptionBand::format() const {
  using enum gui::Alignment;
  // has() wants all the flags it is given, so either scroll direction will do here, but sideways
  // and reverse must both be set.
  const bool mirrored = (has(kScrollIn) || has(kScrollOut)) && has(kScrollSideways | kScrollReverse);
  // The comparison swaps the sides when mirrored: right-justified text then goes to the left.
  // Centred text is not affected.
  const bool atLeft = (settings_.justification == Justification::kLeft) != mirrored;
  const bool oneLine = settings_.captionLines <= 1;
  return {.alignment = settings_.justification == Justification::kCenter ? kCenter : (atLeft ? kLeft : kRight),
          .wordBreak = !oneLine,
          .singleLine = oneLine,
          .endEllipsis = oneLine && has(kNoAutoScale)};
}

// Goes down one pixel at a time until the text fits the set width and the band's height. The
// smallest size is taken without measuring, so a very long text may still not fit. With
// kNoAutoScale the size of the settings stays, and a single line ends in an ellipsis instead.
gui::Font CaptionBand::fontFor(const CXString& text) const {
  const int32_t width = setSize_.width - 2 * kSideMargin;
  gui::FontDescription description = font_;
  for (; !has(kNoAutoScale) && description.pixelSize > kSmallestFont; --description.pixelSize) {
    const gui::Size needed = gui::Font(description).measure(text.view(), width, format());
    if (needed.width <= width && needed.height <= bounds_.height()) break;
  }
  return gui::Font(description);
}

void CaptionBand::setText(const CXString& text) {
  if (bounds_.isEmpty()) return;
  text_ = gui::Image(setSize_, settings_.background);
  const gui::Font font = fontFor(text);
  const bool outlined = (settings_.fontStyle & kOutline) != 0;
  // The outline reaches one pixel in each direction, so a shadow at distance 1 would vanish
  // beneath it.
  const int32_t shadowDistance = outlined ? 2 : 1;
  if (has(kDropShadow) || (settings_.fontStyle & kShadow))
    stamp(text, font, {shadowDistance, shadowDistance}, gui::kBlack);
  // The order matters, as later stamps cover earlier ones. Eight shifted copies in the text
  // colour, with the background colour stamped over their middle, leave just the outline.
  if (outlined) {
    for (const gui::Point shift : kNeighbours) stamp(text, font, shift, settings_.textColor);
  }
  stamp(text, font, {}, outlined ? settings_.background : settings_.textColor);
  // From here on the image has the size of the band, which draw relies on to copy it without
  // scaling.
  if (setSize_ != bounds_.size()) text_ = gui::resampled(text_, bounds_.size());
}

void CaptionBand::stamp(const CXString& text, const gui::Font& font, gui::Point shift, gui::Color color) {
  const auto write = [&](gui::Image& image, gui::Color ink) {
    gui::Port port(image);
    port.state().font = font;
    port.state().textColor = ink;
    port.state().textBackground = gui::TextBackground::kTransparent;
    const gui::Size size{setSize_.width - 2 * kSideMargin, bounds_.height()};
    port.drawText(gui::Rect::at({kSideMargin + shift.x, shift.y}, size), text.view(), format());
  };
  if (has(kAntiAliased)) return write(text_, color);

  // Without anti-aliasing, the text is first written white on black, so that a pixel's green value
  // tells how much of it the text covers. From 110 of 255 the pixel gets the full colour, below
  // that it stays as it was, and no mixed colours arise.
  constexpr uint8_t kLeastCover = 110;
  gui::Image cover(setSize_, gui::kBlack);
  write(cover, gui::kWhite);
  for (int32_t y = 0; y < bounds_.height(); ++y) {
    for (int32_t x = 0; x < setSize_.width; ++x) {
      if (cover.pixel({x, y}).green >= kLeastCover) text_.setPixel({x, y}, color);
    }
  }
}

// `length` must be above 0, as it is used as a divisor. With both scroll flags the text moves all
// the time: in 4 seconds it goes from 1 through 0 at second 2 to -1. With one flag it moves for a
// second at most and rests otherwise: scrolling in, it is at 0.75 after a quarter of a second,
// which is 30 pixels in a band 40 high.
gui::Point CaptionBand::offsetAt(double seconds, double length) const {
  const double scrollTime = std::min(kScrollSeconds, length);
  // From 1, before the text has come in, to -1, when it has left.
  double away = 0;
  if (has(kScrollIn | kScrollOut)) {
    away = 1 - 2 * seconds / length;
  } else if (has(kScrollIn)) {
    away = std::max(0.0, 1 - seconds / scrollTime);
  } else if (has(kScrollOut)) {
    away = std::min(0.0, (length - seconds) / scrollTime - 1);
  }
  const auto along = [&](int32_t side) {
    return static_cast<int32_t>(std::lround((has(kScrollReverse) ? -away : away) * side));
  };
  return has(kScrollSideways) ? gui::Point{along(bounds_.width()), 0} : gui::Point{0, along(bounds_.height())};
}

void CaptionBand::draw(gui::Port& port, gui::Point offset) const {
  if (bounds_.isEmpty()) return;
  const gui::PortStateGuard guard(port);
  // Text that is partly scrolled out would otherwise be painted over the picture above the band.
  port.intersectClip(bounds_);
  port.fill(bounds_, {settings_.background});
  port.drawImage(text_, text_.bounds(),
                 gui::Rect::at({bounds_.left + offset.x, bounds_.top + offset.y}, bounds_.size()));
}

}  // namespace slideshow
