// Puts the cells of one worksheet into lines. Rows come in blocks: some ROW records, and then the cells of these rows.
#pragma once

#include <unordered_map>

#include "plugins/filters/office/excel_records.h"

struct CMSExcelDocumentGlobals;

class CMSExcelSheetText {
 public:
  CMSExcelSheetText(const CMSExcelDocumentGlobals& globals, size_t limit) : globals_(globals), limit_(limit) {}

  /// Takes the records of the sheet in their order; those that show nothing are passed over.
  void add(ExcelRecord type, ExcelRecordReader data);
  bool isFull() const { return text_.size() + pending_ >= limit_; }
  /// The text, cut to the limit.
  std::u16string take();

 private:
  struct CMSExcelRow {
    uint16_t index = 0;
    size_t column = 0;  ///< That of the next text, which is also the number of tabs.
    std::u16string text{};
  };

  void addRow(uint16_t index);
  void addCell(ExcelRecord type, ExcelRecordReader data);
  void endBlock();
  std::u16string cellText(ExcelRecord type, ExcelRecordReader data);
  std::u16string formulaText(uint16_t style, ExcelRecordReader data);

  const CMSExcelDocumentGlobals& globals_;
  const size_t limit_;
  std::u16string text_;
  std::vector<CMSExcelRow> rows_;
  std::unordered_map<uint16_t, size_t> places_;  ///< In `rows_`, by index.
  size_t pending_ = 0;                           ///< The length of the texts in `rows_`.
  size_t rowsBefore_ = 0;                        ///< In earlier blocks.
  bool blockHasCells_ = false;
  bool awaitsString_ = false;  ///< The last formula's text is in a record that follows.
  size_t stringRow_ = 0;
};
