/*
 * Runs a print job over the added panes. DoPrint opens the document, PrintPages draws every pane
 * on each chosen page, and the result decides whether the document is closed or aborted. The job
 * ends either way, so another needs the printer prepared again.
 */
#include "framework/printing/print_view.h"

#include "base/util/scope_guard.h"
#include "framework/graphics/canvas.h"
#include "framework/printing/printer.h"

void ZT_PrintView::AddSubpane(ZT_Pane* pane, const ZT_Point& location, const ZT_Size& size) {
  printedPanes_.push_back(pane);
  pane->SetPrintLocation(location);
  pane->SetPrintSize(size);
}

void ZT_PrintView::GetMaximumTilesNeeded(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down) {
  *across = 1;
  *down = 1;
  // Each direction takes its own maximum: panes of 2 by 1 and 1 by 3 make 2 by 3, six pages.
  for (ZT_Pane* pane : printedPanes_) {
    uint16_t h = 1;
    uint16_t v = 1;
    pane->CountTiles(printer, area, &h, &v);
    *across = std::max(*across, h);
    *down = std::max(*down, v);
  }
}

bool ZT_PrintView::DoPrint(ZT_Printer* printer) {
  const ScopeGuard endJob([&] { printer->EndPrinting(); });
  // The copies make one document, as each of several would replace the last in a file.
  if (!printer->OpenDocument()) return false;
  if (PrintPages(*printer)) return printer->CloseDocument();
  printer->AbortDocument();
  return false;
}

bool ZT_PrintView::PrintPages(ZT_Printer& printer) {
  uint16_t across = 1;
  uint16_t down = 1;
  GetMaximumTilesNeeded(&printer, printer.GetPrintAreaRect(), &across, &down);

  ZT_Canvas canvas(printer.GetPrinterPort());
  bool pagesOpened = true;
  for (ZT_Pane* pane : printedPanes_) pane->OnBeginPrinting(&printer);
  // Widened first, as two 16-bit counts can multiply beyond 32 bits.
  const std::vector<uint16_t> pages = printer.GetPageSequence(int64_t{across} * down);
  for (size_t done = 0; done < pages.size(); ++done) {
    pagesOpened = (!observer_ || observer_(done, pages.size())) && printer.OpenPage();
    if (!pagesOpened) break;
    PrepareDraw(&canvas);
    for (ZT_Pane* pane : printedPanes_) {
      // Made anew for each pane, since OnPrint could change the region it is given.
      ZT_Region region = printer.GetPageRect();
      pane->OnPrint(region, &canvas, pages[done]);
    }
    printer.ClosePage();
  }
  // Also reached after a cancel, so every OnBeginPrinting has its match.
  for (ZT_Pane* pane : printedPanes_) pane->OnEndPrinting(&printer);
  return pagesOpened && (!observer_ || observer_(pages.size(), pages.size()));
}
