/*
 * Lays out the rows of a tree on pages and has the tree draw them. CountTiles must run first: it
 * sets the rows per page and, for a selection, the list that DrawPage reads. That list holds keys
 * and not row numbers, so rows that others add in between don't change what is printed.
 */
#include "apps/folionix/print/tree_print_view.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "apps/folionix/categories/tree_view.h"

namespace {

/// From the top.
std::vector<CategoryKey> selectedCategoriesOf(const CategoryOutline& outline) {
  // The map sorts by row. Categories without a row all land on kNoRow and are dropped together.
  std::map<int32_t, CategoryKey> byRow;
  for (const CategoryKey& key : outline.selection().keys()) byRow[outline.GetRowOfCategory(key)] = key;
  byRow.erase(kNoRow);
  const auto keys = std::views::values(byRow);
  return {keys.begin(), keys.end()};
}

}  // namespace

CTreePrintView::CTreePrintView(CTreeView& tree, const CXString& title, bool selectionOnly)
    : CPrintView(title, !tree.GetOutline().selection().empty(), selectionOnly), tree_(tree) {}

void CTreePrintView::CountTiles(ZT_Printer*, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  const CategoryOutline& outline = tree_.GetOutline();
  // The body is in points and a row in pixels, so the height is converted before dividing.
  rowsPerPage_ = std::max(static_cast<int32_t>(GetBody(area).Height() / kPointsPerPixel) / tree_.GetRowHeight(), 1);
  if (GetDialogOption()) printList_ = selectedCategoriesOf(outline);
  *across = 1;
  *down = PagesFor(GetDialogOption() ? std::ssize(printList_) : outline.CountRows(), rowsPerPage_);
}

void CTreePrintView::DrawPage(const ZT_Rect& body, int32_t page) {
  const ErrorSilencer silence;
  const CategoryOutline& outline = tree_.GetOutline();
  const int32_t start = (page - 1) * rowsPerPage_;
  DrawScaled(body.GetLeftTop(), [&](gui::Port& port) {
    int32_t line = 0;
    const auto print = [&](const CategoryRow& row) {
      tree_.PrintRow(port, row, line++ * tree_.GetRowHeight());
      return true;
    };
    if (!GetDialogOption()) return outline.EnumerateRows(start, rowsPerPage_, print);
    const auto end = std::min<ptrdiff_t>(start + rowsPerPage_, std::ssize(printList_));
    for (ptrdiff_t index = start; index < end; ++index) {
      const int32_t row = outline.GetRowOfCategory(printList_[index]);
      // The row is looked up anew for each key. A category that has gone uses up no line, so no
      // gap is left.
      if (row != kNoRow) outline.EnumerateRows(row, 1, print);
    }
  });
}
