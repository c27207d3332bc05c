// Prints records as a record view shows them: a grid of thumbnails, or a table whose titles head every page. It takes
// the records that are found, or selected, when the pages are counted. Main thread only.
#pragma once

#include "apps/folionix/print/print_view.h"
#include "apps/folionix/records/shown_record.h"

class CCatalogPrintView final : public CPrintView {
 public:
  /// `columnWidths` are in screen pixels, one for each field. Without any, thumbnails are printed.
  CCatalogPrintView(CCollectionData& data, CViewFields fields, std::vector<int32_t> columnWidths, const CXString& title,
                    bool selectionOnly);

  void CountTiles(ZT_Printer* printer, const ZT_Rect& area, uint16_t* across, uint16_t* down) override;

 protected:
  void DrawPage(const ZT_Rect& body, int32_t page) override;

 private:
  bool IsTable() const { return !columnWidths_.empty(); }
  void LayOutGrid(const ZT_Size& body);
  void LayOutTable(const ZT_Size& body);
  std::optional<ShownRecord> Read(const tRecordRec& record);
  void DrawColumnTitles(gui::Port& port) const;
  void DrawRecord(gui::Port& port, const ShownRecord& record, int32_t placeOnPage) const;

  CCollectionData& data_;
  const CViewFields fields_;
  const std::vector<int32_t> columnWidths_;
  std::vector<tRecordRec> records_;

  /// The page is laid out in the screen's pixels, and shrunk where it would not fit otherwise.
  double pointsPerUnit_ = kPointsPerPixel;
  gui::Size cell_;
  int32_t titlesHeight_ = 0;
  int32_t perLine_ = 1;
  int32_t perPage_ = 1;
};
