#include "apps/folionix/print/tree_print_view.h"

#include <algorithm>

#include "apps/folionix/categories/tree_view.h"

namespace {

std::vector<int32_t> selectedRowsOf(const CategoryOutline& outline) {
  std::vector<int32_t> rows;
  for (const CategoryKey& key : outline.selection().keys()) rows.push_back(outline.GetRowOfCategory(key));
  std::erase(rows, kNoRow);
  std::ranges::sort(rows);
  return rows;
}

}  // namespace

CTreePrintView::CTreePrintView(CTreeView& tree, const CXString& title, bool selectionOnly)
    : CPrintView(title, !tree.GetOutline().selection().empty(), selectionOnly), tree_(tree) {}

void CTreePrintView::CountTiles(ZT_Printer*, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  const CategoryOutline& outline = tree_.GetOutline();
  rowsPerPage_ = std::max(static_cast<int32_t>(GetBody(area).Height() / kPointsPerPixel) / tree_.GetRowHeight(), 1);
  if (GetDialogOption()) printList_ = selectedRowsOf(outline);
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
    for (ptrdiff_t index = start; index < end; ++index) outline.EnumerateRows(printList_[index], 1, print);
  });
}
