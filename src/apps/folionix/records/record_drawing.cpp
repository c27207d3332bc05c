#include "apps/folionix/records/record_drawing.h"

#include <algorithm>

#include "apps/folionix/records/rating.h"
#include "framework/graphics/theme.h"
#include "platform/gui/port.h"

using gui::Alignment;

namespace record_drawing {
namespace {

constexpr int32_t kNarrowestTile = 96;
constexpr int32_t kLinePadding = 3;
constexpr int32_t kPicturePadding = 6;
constexpr int32_t kCellMargin = 6;
constexpr int32_t kLabelCorner = 10;
constexpr int32_t kIconEdge = 48;

constexpr int32_t kStarEdge = 14;
constexpr int32_t kEmptyStarPercent = 18;

constexpr int32_t kNameWidth = 220;
constexpr int32_t kTextWidth = 140;
constexpr int32_t kDateWidth = 170;
constexpr int32_t kNumberWidth = 90;
constexpr int32_t kTitleMargins = 28;

constexpr int32_t kHintPercent = 60;
constexpr int32_t kHintMargin = 20;
constexpr int32_t kHintTitlePixels = 20;

int32_t heightOf(const tViewFieldInfo& field) {
  return field.isPicture() ? field.pictureSize + kPicturePadding : field.lines * field.font.lineHeight() + kLinePadding;
}

gui::Rect placed(gui::Size size, const gui::Rect& area, Alignment alignment) {
  const int32_t left = alignment == Alignment::kCenter ? area.left + (area.width() - size.width) / 2 : area.left;
  return gui::Rect::at({left, area.top + (area.height() - size.height) / 2}, size);
}

void drawText(gui::Port& port, const gui::Rect& area, const CXString& text, const gui::Font& font, gui::Color color,
              const gui::TextFormat& format) {
  const gui::PortStateGuard state(port);
  port.state().font = font;
  port.state().textColor = color;
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText(area, text.view(), format);
}

void drawPicture(gui::Port& port, const gui::Rect& area, const gui::Image& picture, int32_t edge) {
  const gui::Image shown = picture.isNull() ? gui::Image::standardIcon(gui::StandardIcon::kFile, kIconEdge) : picture;
  if (shown.isNull()) return;
  gui::Size size = shown.size();
  if (const int32_t longer = std::max(size.width, size.height); longer > edge) {
    size = {std::max(size.width * edge / longer, 1), std::max(size.height * edge / longer, 1)};
  }
  port.drawImage(shown, shown.bounds(), placed(size, area, Alignment::kCenter));
}

void drawStars(gui::Port& port, const gui::Rect& area, const ShownValue& value, Alignment alignment,
               gui::Color background) {
  const gui::Rect row = placed({value.mostStars * kStarEdge, area.height()}, area, alignment);
  rating::drawStars(
      port, row, value.stars, value.mostStars,
      {.width = kStarEdge, .empty = theme::mixed(background, theme::inkOn(background), kEmptyStarPercent)});
}

void drawLabel(gui::Port& port, const gui::Rect& area, gui::Color color) {
  const gui::PortStateGuard state(port);
  port.state().pen = {theme::mixed(color, gui::kBlack, kEmptyStarPercent)};
  port.state().brush = {color};
  port.drawRoundedRectangle(area, {kLabelCorner, kLabelCorner});
}

struct Style {
  Alignment alignment;
  gui::Color background;
  /// Lies behind the text.
  std::optional<gui::Color> label;
  CXString prefix;
};

void drawValue(gui::Port& port, gui::Rect area, const tViewFieldInfo& field, const ShownValue& value,
               const Style& style) {
  const gui::PortStateGuard state(port);
  port.intersectClip(area);
  if (field.isPicture()) return drawPicture(port, area, value.picture, field.pictureSize);

  area = placed({area.width(), std::min(heightOf(field), area.height())}, area, Alignment::kLeft);
  const auto label = value.color ? value.color : style.label;
  if (label) drawLabel(port, {area.left + 1, area.top, area.right - 1, area.bottom}, *label);
  area.left += kCellMargin;
  area.right -= kCellMargin;
  const gui::Color background = label.value_or(style.background);
  drawStars(port, area, value, style.alignment, background);
  if (value.text.isEmpty()) return;
  const bool single = field.lines == 1;
  drawText(port, area, style.prefix + value.text, field.font, field.color.value_or(theme::inkOn(background)),
           {.alignment = style.alignment,
            .wordBreak = !single,
            .singleLine = single,
            .centerVertically = single,
            .endEllipsis = single});
}

/// The record's label colours the first field that is no picture.
std::optional<gui::Color> labelBehind(const CViewFields& view, int32_t index, const ShownRecord& record) {
  const auto first = std::ranges::find_if_not(view.fields, &tViewFieldInfo::isPicture);
  return first - view.fields.begin() == index ? record.label : std::nullopt;
}

}  // namespace

gui::Size tileSize(const CViewFields& view) {
  gui::Size size{kNarrowestTile, kLinePadding};
  for (const tViewFieldInfo& field : view.fields) {
    size.width = std::max(size.width, field.pictureSize);
    size.height += heightOf(field);
  }
  return size;
}

void drawTile(gui::Port& port, const gui::Rect& area, const CViewFields& view, const ShownRecord& record,
              gui::Color background) {
  gui::Rect line{area.left, area.top, area.right, area.top};
  for (int32_t index = 0; index < view.CountFields(); ++index) {
    const tViewFieldInfo& field = view.fields[index];
    line.top = std::exchange(line.bottom, line.bottom + heightOf(field));
    drawValue(port, line, field, record.values[index],
              {Alignment::kCenter, background, labelBehind(view, index, record),
               view.showNames ? field.displayName + u": " : CXString()});
  }
}

int32_t rowHeight(const CViewFields& view) {
  int32_t height = gui::Font().lineHeight();
  for (const tViewFieldInfo& field : view.fields) height = std::max(height, heightOf(field));
  return height + view.spacing;
}

int32_t columnWidth(const tViewFieldInfo& field) {
  int32_t width = kTextWidth;
  if (field.uid == record_field_uid::kRecordName) width = kNameWidth;
  if (field.type == BaseType::kDate) width = kDateWidth;
  if (field.isNumber() || field.type == BaseType::kStringList) width = kNumberWidth;
  if (field.isPicture()) width = field.pictureSize + 2 * kCellMargin;
  return std::max(width, gui::Font().width(field.displayName.view()) + kTitleMargins);
}

void drawCell(gui::Port& port, const gui::Rect& area, const CViewFields& view, int32_t column,
              const ShownRecord& record, gui::Color background) {
  const tViewFieldInfo& field = view.fields[column];
  drawValue(
      port, area, field, record.values[column],
      {field.isNumber() ? Alignment::kRight : Alignment::kLeft, background, labelBehind(view, column, record), {}});
}

void drawHint(gui::Port& port, const gui::Rect& area, const CXString& title, const CXString& advice,
              gui::Color background) {
  const gui::Color ink = theme::mixed(background, theme::inkOn(background), kHintPercent);
  const gui::Font titleFont({.pixelSize = kHintTitlePixels});
  const int32_t middle = (area.top + area.bottom) / 2;
  const gui::TextFormat format{.alignment = Alignment::kCenter, .wordBreak = true};
  drawText(port, {area.left, middle - titleFont.lineHeight() - kCellMargin, area.right, middle}, title, titleFont, ink,
           format);
  drawText(port, {area.left + kHintMargin, middle, area.right - kHintMargin, area.bottom}, advice, {}, ink, format);
}

}  // namespace record_drawing
