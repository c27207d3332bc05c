// Prints a set of panes, which it does not own: asks how many pages they need, and has each draw
// itself on each chosen page. It shows nothing on screen. Main thread only.
#pragma once

#include <functional>

#include "framework/panes/view.h"

class ZT_PrintView : public ZT_View {
 public:
  /// Hears before each page, and after the last, how many are done, of how many. False cancels the job.
  using PageObserver = std::function<bool(size_t done, size_t total)>;

  ZT_PrintView(const ZT_Rect& frame, ZT_Printer* printer) : ZT_View(frame), printer_(printer) {}

  /// The place and the size are those that the pane has on paper.
  void AddSubpane(ZT_Pane* pane, const ZT_Point& location, const ZT_Size& size);
  ZT_Printer* GetPrinter() const { return printer_; }
  void SetPageObserver(PageObserver observer) { observer_ = std::move(observer); }

  /// Prints the job that the print dialog has prepared, and ends it. False when it could not be printed whole.
  virtual bool DoPrint(ZT_Printer* printer);

 protected:
  void GetMaximumTilesNeeded(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down);

 private:
  bool PrintPages(ZT_Printer& printer);

  ZT_Printer* printer_;
  PageObserver observer_;
  std::vector<ZT_Pane*> printedPanes_;
};
