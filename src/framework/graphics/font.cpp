/*
 * Turns a name, a point size and style bits into a platform font and installs it in the port of
 * the current canvas. The setters of name, size, face and description end in UpdateFont, which
 * builds the font from description_, sends it through WrapFont to UseInCanvas, and then gives it
 * to the control being kept up to date, if that still exists. The port's earlier font waits in
 * previous_ until ResetCanvas puts it back.
 */
#include "framework/graphics/font.h"

#include <atomic>

#include "framework/graphics/canvas.h"
#include "platform/gui/widget.h"

namespace {

constexpr std::u16string_view kFixedSystemFontName = u"SYSTEM_FIXED";
constexpr int16_t kHeightWithoutPort = 13;

std::atomic<bool> ignoreSystemSizing = false;

}  // namespace

void ZT_Font::SetIgnoreSystemSizing(bool ignore) { ignoreSystemSizing = ignore; }

void ZT_Font::SetUpdateWindow(gui::Widget* window) {
  updateWindow_ = window ? window->weak() : std::weak_ptr<gui::Widget>();
}

void ZT_Font::SetCanvas(ZT_Canvas* canvas) {
  canvas_ = canvas;
  if (const gui::Port* port = ZT_Canvas::PortOf(canvas)) description_ = port->state().font.description();
}

void ZT_Font::UseInCanvas(ZT_Canvas* canvas) {
  canvas_ = canvas;
  gui::Port* port = ZT_Canvas::PortOf(canvas);
  if (!port) return;
  // Saved on the first install only; a later change of size or face would otherwise record this
  // object's own font as the one to restore.
  if (!previous_) previous_ = port->state().font;
  port->state().font = font_;
}

void ZT_Font::ResetCanvas() {
  if (gui::Port* port = ZT_Canvas::PortOf(canvas_)) port->state().font = previous_.value_or(gui::Font());
  previous_.reset();
  canvas_ = nullptr;
}

bool ZT_Font::IsFixedSystemFont() const { return name_.view() == kFixedSystemFontName; }

int32_t ZT_Font::PixelSize() const {
  if (printing_ || ignoreSystemSizing) return pointSize_;
  // Half the divisor is added to round to the nearest pixel: at 96 pixels and 72 points per inch,
  // 11 points are 14.67 pixels and become 15.
  return (pointSize_ * gui::kPixelsPerInch + gui::kPointsPerInch / 2) / gui::kPointsPerInch;
}

void ZT_Font::DescribePlainFace() {
  // Replaces the whole description, so earlier style bits go; SetFace relies on this and sets its
  // bits afterwards.
  description_ = {.pixelSize = PixelSize()};
  if (name_.view() != kZT_DialogFontName) description_.family = name_.view();
}

void ZT_Font::SetNameAndSize(const CXString& name, int16_t points) {
  name_ = name;
  pointSize_ = points;
  if (!IsFixedSystemFont()) DescribePlainFace();
  description_.pixelSize = PixelSize();
  UpdateFont();
}

void ZT_Font::SetName(const CXString& name) {
  name_ = name;
  if (!IsFixedSystemFont()) DescribePlainFace();
  UpdateFont();
}

void ZT_Font::SetSize(int16_t points) {
  pointSize_ = points;
  if (!IsFixedSystemFont()) description_.pixelSize = PixelSize();
  UpdateFont();
}

void ZT_Font::SetFace(int16_t face) {
  face_ = face;
  if (!IsFixedSystemFont()) {
    DescribePlainFace();
    description_.bold = face & kFace_Bold;
    description_.italic = face & kFace_Italic;
    description_.underline = face & kFace_Underline;
    description_.strikeOut = face & kFace_StrikeOut;
  }
  UpdateFont();
}

void ZT_Font::SetFromTextTrait(const ZT_TextTrait& trait) {
  // The face must come last, because SetNameAndSize describes a plain font.
  SetNameAndSize(trait.GetFontName(), trait.GetFontSize());
  SetFace(trait.GetFontStyle());
  if (gui::Port* port = ZT_Canvas::PortOf(canvas_)) port->state().textColor = trait.GetColor();
}

void ZT_Font::SetLogFont(const gui::FontDescription& description) {
  description_ = description;
  UpdateFont();
}

void ZT_Font::WrapLogFont(const gui::FontDescription* description) {
  if (description) description_ = *description;
  // SetFace rebuilds the description from name_, so the family would be lost there if the name
  // were not taken over.
  name_ = description_.family;
  UpdateFont();
}

void ZT_Font::WrapFont(const gui::Font& font) {
  font_ = font;
  UseInCanvas(canvas_);
}

void ZT_Font::UpdateFont() {
  WrapFont(description_.family == kFixedSystemFontName ? gui::Font() : gui::Font(description_));
  if (const auto window = updateWindow_.lock()) window->setFont(font_);
}

int16_t ZT_Font::Height() const {
  const gui::Port* port = ZT_Canvas::PortOf(canvas_);
  return port ? static_cast<int16_t>(port->state().font.lineHeight()) : kHeightWithoutPort;
}

int16_t ZT_Font::AscentHeight() const {
  const gui::Port* port = ZT_Canvas::PortOf(canvas_);
  return port ? static_cast<int16_t>(port->state().font.cellHeight()) : kHeightWithoutPort;
}
