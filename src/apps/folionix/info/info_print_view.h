// Prints the rows of an information view as they are shown, as many on a page as fit. A text that is taller than a page
// goes on on the next one. It prints nothing once the contents are gone. Main thread only.
#pragma once

#include <vector>

#include "apps/folionix/print/print_view.h"

class CInfoContents;
class CInfoItem;

class CInfoPrintView final : public CPrintView {
 public:
  explicit CInfoPrintView(CInfoContents& contents);

  void CountTiles(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down) override;

 private:
  void DrawPage(const ZT_Rect& body, int32_t page) override;
  std::vector<CInfoItem*> Rows() const;
  static gui::Size RoomIn(const ZT_Rect& body);
  /// What a page takes of a row that is taller: whole lines.
  static int32_t PartOf(const CInfoItem& row, gui::Size room);

  CInfoContents& contents_;
  const std::weak_ptr<gui::Widget> contentsAlive_;
  struct PageStart {
    size_t row = 0;
    int32_t printed = 0;  ///< Of that row, on the pages before.
  };
  std::vector<PageStart> pageStarts_;
};
