// How a record view prints.
#include "apps/folionix/print/catalog_print_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "framework/windows/window.h"

// Column widths go along only for the details view; other kinds of view hand over an empty list.
// Without a containing window the title is empty.
std::unique_ptr<CPrintView> CRecordView::MakePrintView(bool selectionOnly) {
  const ZT_Window* window = GetContainingWindow();
  const bool details = viewKind_ == tPreferredView::kDetails;
  return std::make_unique<CCatalogPrintView>(*data_, list_->GetViewFields(),
                                             details ? list_->GetColumnWidths() : std::vector<int32_t>(),
                                             window ? window->GetTitle_Unicode() : CXString(), selectionOnly);
}

// Each call makes a new print view from the current fields and gives up its ownership to
// PrintOrPreview.
bool CRecordView::Print(bool preview, bool selectionOnly, const tPrintViewSet* set) {
  return CPrintView::PrintOrPreview(preview, MakePrintView(selectionOnly), GetContainingWindow(), set);
}
