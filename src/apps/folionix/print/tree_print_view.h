// Prints the rows of a category tree that are expanded into sight, or those of them that are selected. The tree draws
// them, and must outlive the view. Main thread only.
#pragma once

#include "apps/folionix/categories/category_row.h"
#include "apps/folionix/print/print_view.h"

class CTreeView;

class CTreePrintView final : public CPrintView {
 public:
  CTreePrintView(CTreeView& tree, const CXString& title, bool selectionOnly);

  void CountTiles(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down) override;

 protected:
  void DrawPage(const ZT_Rect& body, int32_t page) override;

 private:
  CTreeView& tree_;
  int32_t rowsPerPage_ = 1;
  /// The selected categories from the top, when only those are printed. Others may add rows between two pages.
  std::vector<CategoryKey> printList_;
};
