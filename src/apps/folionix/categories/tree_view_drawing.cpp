// Where the rows of a category tree lie, how they scroll, and how they look.
#include "apps/folionix/categories/tree_view.h"
#include "framework/graphics/canvas_scope.h"
#include "framework/graphics/theme.h"
#include "framework/scrolling/scroll_bar.h"
#include "framework/text/text_field.h"
#include "platform/gui/input.h"
#include "platform/gui/port.h"
#include "platform/gui/region.h"
#include "platform/gui/typing_guard.h"
#include "platform/gui/wheel.h"

namespace {

constexpr int32_t kBarThickness = ZT_ScrollBar::kThickness;
constexpr int32_t kTopMargin = 2;
// Serves both as the indentation of a level and as the width of the arrow's place to the left of
// the text.
constexpr int32_t kIndent = 18;
// Also the least height of a row.
constexpr int32_t kArrowSize = 16;
constexpr int32_t kRowPadding = 4;
constexpr int32_t kTextMargin = 3;
constexpr int16_t kHorizontalStep = 10;

void place(gui::Widget& bar, bool shown, const gui::Rect& frame) {
  bar.move({frame.left, frame.top});
  bar.resize(frame.size());
  bar.setVisible(shown);
}

int32_t scrollTarget(const gui::Message& message, int32_t position, int32_t line, int32_t page) {
  return static_cast<int32_t>(ZT_ScrollTarget(message.scroll, message.value, position, line, page, true));
}

}  // namespace

void CTreeView::SetAppearance(const TreeAppearance& appearance) {
  appearance_ = appearance;
  gui::FontDescription bold = appearance.font;
  gui::FontDescription italic = appearance.font;
  bold.bold = true;
  italic.italic = true;
  plainFont_ = gui::Font(appearance.font);
  rootFont_ = gui::Font(bold);
  relatedFont_ = gui::Font(italic);
  // Places recorded with the old row height would point to the wrong rows.
  drawn_.clear();
  // Goes by the plain font alone. A line height of 11 gives 15 and is raised to 16 for the arrow;
  // 15 gives 19.
  rowHeight_ = std::max(kArrowSize, plainFont_.lineHeight() + kRowPadding);
  editField_->GetPlatformWindow()->setFont(plainFont_);
  Refresh();
}

// ---- Places

const gui::Font& CTreeView::FontOf(const CategoryRow& row) const {
  if (row.isRoot()) return rootFont_;
  return row.isRelated() ? relatedFont_ : plainFont_;
}

// Depends on both bar flags, so the result changes while UpdateScrollBars is still deciding on
// them.
ZT_Rect CTreeView::GetContentBounds() const {
  return {0, 0, Width() - (hasVerticalBar_ ? kBarThickness : 0), Height() - (hasHorizontalBar_ ? kBarThickness : 0)};
}

ZT_Rect CTreeView::GetArrowRect(const CategoryRow& row) const {
  const ZT_Rect text = GetTextRect(row);
  return {text.left() - kIndent, text.top(), text.left(), text.bottom()};
}

ZT_Rect CTreeView::GetTextRect(const CategoryRow& row) const {
  // The cap leaves room in the 16-bit range for the width that is added. At level 2, without
  // horizontal scrolling, the text starts at 36.
  const int32_t left = std::min(kIndent * row.level - hScroll_, INT16_MAX / 2);
  // Rows out of sight are placed just beyond the page, which keeps coordinates small in a long
  // tree: with row 100 at the top, row 5 counts as -1. With a row height of 20, the third visible
  // row starts at 2 + 40 = 42.
  const int32_t top = kTopMargin + std::clamp(row.row - topRow_, -1, pageRows_ + 1) * rowHeight_;
  return {left, top, left + FontOf(row).width(row.name) + 2 * kTextMargin, top + rowHeight_};
}

// The top margin counts as part of the first row. With a row height of 20 and row 10 at the top, a
// height of 45 gives 43 / 20 = 2 and so row 12. The result may lie beyond the last row.
int32_t CTreeView::RowAtHeight(int32_t v) const { return topRow_ + std::max(v - kTopMargin, 0) / rowHeight_; }

std::optional<CategoryKey> CTreeView::KeyAt(const ZT_Point& point) const {
  const auto row = RowAt(point);
  return row ? std::optional(row->key) : std::nullopt;
}

std::optional<CategoryRow> CTreeView::SeenAt(const ZT_Point& point, std::chrono::steady_clock::time_point time) const {
  // Painting records which key was drawn at which place and when. A click thus reaches the
  // category that the user saw, even if rows have been inserted above it since. Without such a
  // record, the present row at that height counts.
  const int32_t now = RowAtHeight(point.v());
  const auto seen = drawn_.find(now - topRow_, time);
  return Hit(point, seen ? RowOf(seen) : now);
}

std::optional<CategoryRow> CTreeView::ClickedAt(const ZT_Point& point) const {
  return SeenAt(point, gui::timeOfPress());
}

bool CTreeView::IsClickedAgain(const ZT_Point& point) const {
  // Two clicks that both miss the rows count as the same place too.
  const auto row = ClickedAt(point);
  return row ? clicked_ == row->key : !clicked_;
}

std::optional<CategoryRow> CTreeView::Hit(const ZT_Point& point, int32_t index) const {
  // A hit reaches from the arrow to the end of the text, so the empty space beside a name is a
  // miss. The height isn't tested, as the index already stands for it.
  const auto row = GetContentBounds().Contains(point) ? outline_.GetRowInfo(index) : std::nullopt;
  const bool hit = row && point.h() >= GetArrowRect(*row).left() && point.h() <= GetTextRect(*row).right();
  return hit ? row : std::nullopt;
}

// ---- Scrolling

/// Each bar takes room from the other direction, so this starts without either and adds what is needed.
void CTreeView::UpdateScrollBars() {
  const int32_t rows = outline_.CountRows();
  // Kept because the first pass may clamp too far. With 30 rows and a wanted top of 21, a page of
  // 10 allows only 20; if the horizontal bar then shortens the page to 9, 21 is right after all.
  const int32_t wantedTop = topRow_;
  int32_t widest = 0;
  hasVerticalBar_ = hasHorizontalBar_ = false;
  // Runs twice at most: a second pass comes only when the horizontal bar is added, and that bar
  // isn't taken away again. The bar lowers the content, so the page, the top row and the vertical
  // bar have to be worked out once more.
  for (bool again = true; again;) {
    pageRows_ = std::max((GetContentBounds().Height() - kTopMargin) / rowHeight_, 1);
    topRow_ = std::clamp(wantedTop, 0, std::max(rows - pageRows_, 0));
    hasVerticalBar_ = rows > pageRows_;
    outline_.EnumerateRows(topRow_, pageRows_, [&](const CategoryRow& row) {
      // GetTextRect has subtracted the horizontal scrolling, so it is added back to get the full
      // width. Only the rows on the page are measured, so the horizontal range changes with
      // vertical scrolling.
      widest = std::max(widest, GetTextRect(row).right() + hScroll_);
      return true;
    });
    again = !hasHorizontalBar_ && widest > GetContentBounds().Width();
    hasHorizontalBar_ |= again;
  }

  const gui::Rect content = GetContentBounds();
  hScroll_ = std::clamp(hScroll_, 0, std::max(widest - content.right, 0));
  place(verticalBar_, hasVerticalBar_, {content.right, 0, content.right + kBarThickness, content.bottom});
  place(horizontalBar_, hasHorizontalBar_, {0, content.bottom, content.right, content.bottom + kBarThickness});
  verticalBar_.setRange(0, rows - 1, pageRows_);
  verticalBar_.setValue(topRow_);
  horizontalBar_.setRange(0, widest - 1, content.right);
  horizontalBar_.setValue(hScroll_);
}

void CTreeView::ScrollTo(int32_t topRow, int32_t left) {
  // Callers may pass positions out of range, as UpdateScrollBars clamps them. The edit ends first,
  // because its row is about to move.
  if (topRow == topRow_ && left == hScroll_) return;
  EndInPlaceEdit();
  topRow_ = topRow;
  hScroll_ = left;
  UpdateScrollBars();
  Invalidate();
}

void CTreeView::ShowRow(int32_t row) {
  // Twice, since the rows that come into sight may bring the horizontal bar with them.
  for (int32_t pass = 0; pass < 2 && row != kNoRow; ++pass) {
    // Scrolls no further than needed: with a page of 10 and row 0 at the top, row 14 brings the
    // top to 5, while row 3 leaves it alone.
    ScrollTo(std::clamp(topRow_, row - pageRows_ + 1, row), hScroll_);
  }
}

void CTreeView::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  Refresh();
}

gui::Result CTreeView::HandleWinProcMessage(const gui::Message& message) {
  if (message.code == gui::MessageCode::kVerticalScroll) {
    ScrollTo(scrollTarget(message, topRow_, 1, pageRows_), hScroll_);
  } else if (message.code == gui::MessageCode::kHorizontalScroll) {
    ScrollTo(topRow_, scrollTarget(message, hScroll_, kHorizontalStep, GetContentBounds().Width()));
  } else if (message.code == gui::MessageCode::kMouseWheel) {
    gui::Message lines = message;
    lines.value *= gui::wheelScrollLines();
    return ZT_View::HandleWinProcMessage(lines);
  } else if (message.code == gui::MessageCode::kLeftDoubleClick && !IsClickedAgain(ZT_Point(message.position))) {
    // The two clicks fell on different categories, so the second one is sent through here again as
    // a first press.
    return HandleWinProcMessage(gui::asFirstPress(message));
  } else {
    return ZT_View::HandleWinProcMessage(message);
  }
  return 0;
}

// ---- Painting

void CTreeView::OnDrawSelf(ZT_Region&) {
  const ErrorSilencer silence;
  // One time for the whole painting, so that all its rows are recorded as drawn together.
  const auto now = std::chrono::steady_clock::now();
  int32_t drawn = 0;
  const ZT_CanvasPrep drawing(this);
  gui::Port* port = drawing.GetPlatformPort();
  if (!port) return;
  const gui::PortStateGuard state(*port);
  port->fill(gui::Rect(GetVisibleBounds()), {theme::face()});
  port->intersectClip(GetContentBounds());
  port->fill(gui::Rect(GetContentBounds()), {appearance_.background});
  port->state().textBackground = gui::TextBackground::kTransparent;
  // One row more than fits, for the one cut off at the bottom. Places are counted from 0 at the
  // top, which is how SeenAt looks them up.
  outline_.EnumerateRows(topRow_, pageRows_ + 1, [&](const CategoryRow& row) {
    DrawRow(*port, row);
    drawn_.note(drawn++, row.key, now);
    return true;
  });
  drawn_.noteEnd(drawn, now);
}

gui::Color CTreeView::TextColorOf(const CategoryRow& row, bool forPaper) const {
  const gui::Color background = forPaper ? gui::kWhite : gui::Color(appearance_.background);
  // The first test that applies decides, so an inaccessible master gets the colour for
  // inaccessible rows. A chosen text colour is used unchanged only on a background that was chosen
  // as well.
  if (row.isInaccessible()) return ZT_RGB_GRAY_5_COLOR;
  if (row.isMaster()) return theme::hintOn(background, ZT_RGB_BLUE_COLOR);
  if (appearance_.text.followsTheme()) return theme::inkOn(background);
  // A colour that was chosen for another background would be lost on paper.
  if (forPaper && !appearance_.background.followsTheme()) return gui::kBlack;
  return appearance_.background.followsTheme() ? theme::hintOn(background, appearance_.text)
                                               : gui::Color(appearance_.text);
}

const CUI_Image& CTreeView::ArrowOf(const CategoryRow& row) const {
  if (row.isExpanded()) return expandedImage_;
  return row.isExpandable() ? expandableImage_ : nodeImage_;
}

void CTreeView::PrintRow(gui::Port& port, const CategoryRow& row, int32_t top) const {
  // The same layout as on screen, but at the given top and without scrolling, selection or focus.
  // The name may run on to the right instead of ending at its measured width.
  const int32_t left = std::min(kIndent * row.level, INT16_MAX / 2);
  ZT_Canvas canvas(&port);
  ArrowOf(row).DrawCentered(&canvas, {left - kIndent, top, left, top + rowHeight_});
  port.state().font = FontOf(row);
  port.state().textColor = TextColorOf(row, true);
  port.drawText({left + kTextMargin, top, INT16_MAX, top + rowHeight_}, row.name,
                {.singleLine = true, .centerVertically = true});
}

void CTreeView::DrawRow(gui::Port& port, const CategoryRow& row) {
  ArrowOf(row).DrawCentered(GetCanvas(), GetArrowRect(row));
  // The arrow is still drawn, but the name is left to the edit field.
  if (row.key == edited_) return;

  ZT_Rect text = GetTextRect(row);
  // A drop target looks active even while the tree isn't the current target.
  const bool active = IsCurrentTarget() || row.key == dropTarget_;
  port.state().font = FontOf(row);
  port.state().textColor = TextColorOf(row, false);
  if (row.key == dropTarget_ || outline_.selection().contains(row.key)) {
    port.fill(gui::Rect(text), {theme::selection(active)});
    port.state().textColor = theme::selectedText(active);
  }
  // Framed before the left edge moves in for the name, so that the frame encloses the same area as
  // the selection.
  if (IsCurrentTarget() && HasKeyboard(row)) port.frame(gui::Region(text), {theme::focusFrame()}, 1);
  text.SetLeft(text.left() + kTextMargin);
  port.drawText(text, row.name, {.singleLine = true, .centerVertically = true});
}
