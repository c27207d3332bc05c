// Prints the rows of an information view as they are shown, as many on a page as fit. It prints nothing once the
// contents are gone. Main thread only.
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

  CInfoContents& contents_;
  const std::weak_ptr<gui::Widget> contentsAlive_;
  /// The first row of each page.
  std::vector<size_t> pageStarts_;
};
