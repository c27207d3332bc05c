// How a list view paints its rows and tiles. The pane's backing image keeps that free of flicker.
#include "base/error/error.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/theme.h"
#include "ui/application/main_window.h"
#include "ui/list/list_view.h"

namespace {

constexpr int16_t kTextMargin = 2;
constexpr int16_t kSelectionFrame = 2;
constexpr int16_t kTileFrameRoom = 3;
constexpr int32_t kScreenScale = 1;
constexpr int32_t kScreenPass = 1;

gui::Alignment alignmentOf(const tItemInfo& info) {
  if (info.justification == tItemInfo::kCenter) return gui::Alignment::kCenter;
  return info.justification == tItemInfo::kRight ? gui::Alignment::kRight : gui::Alignment::kLeft;
}

gui::Font fontOf(const tItemInfo& info) {
  ZT_Font font;
  font.SetNameAndSize(info.fontName, static_cast<int16_t>(info.fontSize));
  font.SetFace(static_cast<int16_t>(info.fontFace));
  return font.GetWinFontObject();
}

gui::Font printerFont(const gui::Font& font, int32_t scale, const gui::Port& port) {
  gui::FontDescription description = font.description();
  // Scaling comes first and the conversion to points second: a 12 pixel font at scale 4 counts as
  // 48 pixels, which a printer port then takes as points.
  description.pixelSize = font.pixelSize() * scale;
  if (port.isPrinter()) description.pixelSize = description.pixelSize * gui::kPointsPerInch / gui::kPixelsPerInch;
  return gui::Font(description);
}

}  // namespace

// The colours of one item, settled once by ColorsOf before the item is painted. `fill` is the
// final choice for the item as a whole. `own` is kept beside it because DrawRow may need it for a
// single column even when the row is selected.
struct CUI_Listview::ItemColors {
  bool selected;
  ZT_RGBColor fill;
  /// What the owner asked for, and where.
  std::optional<ZT_RGBColor> own;
  int32_t ownColumn;
};

// ---- Marking what must be painted

void CUI_Listview::InvalAll() {
  if (GetDrawing()) InvalLocalRect(GetVisibleBounds());
}

void CUI_Listview::InvalItems(int32_t from, int32_t to) {
  // Cuts the range to the items drawn: with first_ at 10 and 5 items drawn, 3 to 12 becomes 10 to
  // 12. A range wholly out of sight ends up with from > to and marks nothing.
  from = std::max(from, first_);
  to = std::min(to, first_ + GetDrawnItems() - 1);
  if (from > to || !GetDrawing()) return;
  const ZT_Rect lines(0, PlaceOf(from).top(), GetContentBounds().right(), PlaceOf(to).bottom());
  InvalLocalRect(from == to ? PlaceOf(from) : lines);
}

void CUI_Listview::DrawSelectedItems() {
  if (!m_bDisableDrawSelectedItems) InvalAll();
}

void CUI_Listview::DrawFocus2WithCanvasPrep() {
  // Without a focused item the frame stands at first_, the same place that DrawFocus chooses.
  if (focusTracking_) InvalItem(focused_ == kNoItem ? first_ : focused_);
}

void CUI_Listview::EnableDrawing(bool enable, bool refresh) {
  if (!enable) {
    // Must come before the counter rises, since InvalAll does nothing while drawing is off.
    if (refresh) InvalAll();
    ++drawingDisabled_;
  } else if (drawingDisabled_ > 0 && --drawingDisabled_ == 0) {
    RecalcScrollBars();
    InvalAll();
  }
}

// ---- Colours

ZT_RGBColor CUI_Listview::SelectionFill(int32_t index) const {
  // A drop target gets the colour of a focused selection even when the list does not look focused.
  ZT_RGBColor fill = theme::selection(looksFocused_ || index == dropTargetItem_);
  if (!IsReport() && looksFocused_ && index == focused_ && CountSelected() > 1) fill.Lighten();
  // Comes last, since lightening may also have led to the background colour, and the selection
  // would then not show.
  if (gui::Color(fill) == gui::Color(look().background.get())) fill.Darken();
  return fill;
}

CUI_Listview::ItemColors CUI_Listview::ColorsOf(int32_t index) const {
  ItemColors colors{IsSelected(index) || index == dropTargetItem_, look().background.get(), std::nullopt, kAllColumns};
  if (colorFunc_) colors.own = colorFunc_(index, userData_, colors.ownColumn);
  // Selection wins over the owner's colour. `own` keeps its value all the same, for the one column
  // that DrawRow may still paint with it.
  colors.fill = colors.selected ? SelectionFill(index) : colors.own.value_or(look().background.get());
  return colors;
}

ZT_RGBColor CUI_Listview::TextColorOf(const tListItemRec* record, const tItemInfo& info, bool selected) const {
  if (!info.valid && record && italicIDs_.contains(record->data))
    return theme::hintOn(look().background.get(), ZT_RGB_RED_COLOR);
  // The order of these tests is the order of precedence: selection beats a colour given by the
  // text callback, and that colour also holds in a disabled list.
  if (selected) return theme::selectedText(looksFocused_);
  if (info.valid) return info.color.get();
  if (!IsEnabled()) return theme::text(false);
  return !textFunc_ && GetTextTrait() ? ZT_RGBColor(theme::inkFor(GetTextTrait()->GetColor()))
                                      : ZT_RGBColor(theme::inkOn(look().background.get()));
}

/// The owner's callbacks find the colour as the canvas's background.
void CUI_Listview::Fill(const ZT_Rect& area, const ZT_RGBColor& color) {
  // Set even when the area is not valid and nothing is filled, because callbacks read it.
  GetCanvas()->SetBackgroundColor(color);
  if (area.IsValid()) GetCanvas()->GetPlatformPort()->fill(area, {color});
}

// ---- Painting

void CUI_Listview::OnDrawSelf(ZT_Region& region) {
  if (denyDrawing_) return;
  CUI_MDIMainWindow::m_bForceNextDrawListView = false;
  // Comes before any painting, since the bars decide the content bounds and may correct first_.
  RecalcScrollBars();
  const ZT_Rect content = GetContentBounds();
  // The corner where both scroll bars meet, which neither the bars nor the items cover.
  Fill({content.GetRightBottom(), GetVisibleBounds().GetRightBottom()}, theme::face());
  DrawItems(&region, first_, GetDrawnItems());
}

void CUI_Listview::DrawItems(const ZT_Region* region, int32_t from, int32_t count) {
  if (!IsVisible()) return;
  const ZT_CanvasPrep drawing(this);
  ZT_Rect below = GetContentBounds();
  // Summed in 64 bits, so that a very large count cannot overflow. With drawing off the end is 0,
  // no item is drawn, and the background alone is filled.
  const int64_t end =
      GetDrawing() ? std::min({int64_t{from} + count, int64_t{count_}, int64_t{first_} + GetDrawnItems()}) : 0;
  // DrawItem returns the bottom of the item, so `below` shrinks to what lies under the last one.
  for (int32_t index = std::max(from, first_); index < end; ++index) below.SetTop(DrawItem(region, index));
  Fill(below, look().background.get());
  if (focused_ == kNoItem) DrawFocus(region);
}

void CUI_Listview::DrawAllItemsInRow(int32_t index) {
  // With 3 tiles to a line, index 7 gives items 6 to 8. DrawItem refuses the places past the last
  // item.
  const int32_t lineStart = index / perLine_ * perLine_;
  for (int32_t item = lineStart; item < lineStart + perLine_; ++item) DrawItem(nullptr, item);
}

int32_t CUI_Listview::DrawItem(const ZT_Region* region, int32_t index, bool eraseToEnd) {
  if (index == kNoItem) return kNotDrawn;
  if (!IsVisible() || !GetDrawing()) return 0;
  ZT_Rect place;
  if (!GetItemRect(index, place)) return kNotDrawn;

  const ZT_CanvasPrep drawing(this);
  // No region means that the item is drawn in any case. An item outside the region is not painted,
  // but its bottom is still returned, which DrawItems needs to find the space below.
  if (!region || region->Contains(place)) {
    const ErrorSilencer silence;
    if (IsReport()) {
      DrawRow(index, place);
    } else {
      DrawTile(index, place, eraseToEnd);
    }
    if (index == focused_) DrawFocus(region);
  }
  // The last tile of a line also clears the strip to its right, which belongs to no tile.
  if (!IsReport() && eraseToEnd && (ItemIsInLastColumn(index) || ItemIsLastItem(index))) {
    Fill({place.right(), place.top(), GetContentBounds().right(), place.bottom()}, look().background.get());
  }
  return place.bottom();
}

void CUI_Listview::DrawRow(int32_t index, const ZT_Rect& place) {
  const ItemColors colors = ColorsOf(index);
  const bool colorsOneColumn = colors.own && colors.ownColumn != kAllColumns;
  // A colour meant for one column must not spread over the row, so the rest keeps the background.
  // A selected row keeps its selection fill around that column.
  const ZT_RGBColor rowFill = colorsOneColumn && !colors.selected ? look().background.get() : colors.fill;
  Fill(place, rowFill);

  const int32_t columns = dummyHeader_ ? 0 : GetColumnCount();
  int32_t right = place.left() - hScroll_;
  for (int32_t column = 0; column < columns && right < place.right(); ++column) {
    // Header columns count from 1, fields from 0. `right` runs along as the edge of the last
    // column: scrolled by 120, columns of 100 and 80 lie at -120 to -20, which is skipped, and at
    // -20 to 60, which is drawn.
    const int32_t left = std::exchange(right, right + header_->GetColumnWidth(column + 1));
    if (right <= place.left()) continue;
    ZT_Rect field(left, place.top(), std::min<int32_t>(right, INT16_MAX), place.top() + textHeight_);
    const bool isOwnColumn = colorsOneColumn && column == colors.ownColumn;
    if (isOwnColumn) Fill(field, *colors.own);
    GetCanvas()->SetBackgroundColor(isOwnColumn ? *colors.own : rowFill);
    // The owner's column keeps its own colour in a selected row, so its text must not take the
    // selection's colour.
    DrawSingleField(index, column, field, GetCanvas(), kScreenScale, kScreenPass, colors.selected && !isOwnColumn,
                    false);
  }
}

void CUI_Listview::DrawTile(int32_t index, const ZT_Rect& place, bool eraseToEnd) {
  Fill(place, look().background.get());
  if (!drawTileFunc_) return;
  const ItemColors colors = ColorsOf(index);
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  ZT_Rect inner = place;
  inner.Inset(1, 1);
  Fill(inner, colors.fill);
  // Leaves a border of the fill around the tile's content. A tile from 0 to 100 is filled from 1
  // to 99 and its content lies within 3 to 97, or 6 to 94 with a frame.
  inner.Inset(kSelectionFrame, kSelectionFrame);
  if (look().showFrame) {
    if (!colors.selected) port.frame(gui::Region(inner), {theme::line()}, 1);
    // Also done for a selected tile, which has no line, so that its content does not shift when
    // the selection changes.
    inner.Inset(kTileFrameRoom, kTileFrameRoom);
  }
  drawTileFunc_(index, inner, colors.selected, eraseToEnd, userData_);
}

bool CUI_Listview::DrawSingleField(int32_t index, int32_t column, ZT_Rect& field, ZT_Canvas* canvas, int32_t scale,
                                   int32_t pass, bool selected, bool forPrinting) {
  tListItemRec* record = RecordAt(index);
  CXString text;
  tItemInfo info;
  // The text callback takes precedence and is called even without a record. The record's own text
  // serves when there is no callback.
  if (textFunc_) {
    textFunc_(index, column, record, text, &info, forPrinting, userData_);
  } else if (record) {
    text = record->text;
  }
  if (drawFieldFunc_ &&
      drawFieldFunc_(index, column, record, field, selected, forPrinting, scale, pass, canvas, userData_)) {
    return true;
  }
  gui::Port* port = canvas ? canvas->GetPlatformPort() : nullptr;
  if (!port || text.isEmpty()) return true;

  ZT_Rect room = field;
  if (!forPrinting) room.Inset(kTextMargin, 0);
  const gui::Font font = info.valid ? fontOf(info) : FontFor(GetTextTrait());
  // Font and colours are set for this field alone; the guard puts the port's state back on
  // leaving.
  const gui::PortStateGuard state(*port);
  port->state().font = forPrinting ? printerFont(font, scale, *port) : font;
  port->state().textColor = TextColorOf(record, info, selected);
  port->state().textBackground = gui::TextBackground::kTransparent;
  port->drawText(room, text.view(),
                 {.alignment = alignmentOf(info), .singleLine = true, .centerVertically = true, .endEllipsis = true});
  return true;
}

/// A solid frame, since drawing it twice must not take it away.
void CUI_Listview::DrawFocus(const ZT_Region* region) {
  const int32_t index = focused_ == kNoItem && focusTracking_ ? first_ : focused_;
  if (!looksFocused_ || !IsItemDrawn(index) || !IsVisible() || !GetDrawing()) return;
  const ZT_Rect place = PlaceOf(index);
  if (region && !region->Contains(place)) return;
  const ZT_CanvasPrep drawing(this);
  drawing.GetPlatformPort()->frame(gui::Region(place), {theme::focusFrame()}, 1);
}
