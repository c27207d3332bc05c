// The cells of a workbook as plain text: a heading for each worksheet, a line for each row, tabs between columns.
// Formulas show their last result. One thread uses a reader.
#pragma once

#include <unordered_map>

#include "plugins/filters/office/excel_format.h"
#include "plugins/filters/office/excel_records.h"
#include "plugins/sdk/compound/struct_storage.h"

/// What a workbook defines for all its sheets.
struct CMSExcelDocumentGlobals {
  ExcelVersion version = ExcelVersion::kBiff8;
  ExcelDates dates = ExcelDates::kFrom1900;
  std::vector<std::u16string> sharedStrings;
  std::vector<uint16_t> cellFormats;  ///< The number formats of the cell styles.
  std::unordered_map<uint16_t, std::u16string> numberFormats;

  /// Empty when the style is unknown, or its format cannot show the value.
  std::u16string FormatValue(uint16_t style, double value) const;
};

class CMSExcelReader {
 public:
  /// Nothing when the file holds no workbook, or an encrypted one.
  static std::optional<CMSExcelReader> ReadWorkbook(const CStructStorage& storage);

  /// At most `limit` characters, not counting the headings.
  CXString GetText(uint32_t limit);

 private:
  struct CMSExcelSheet {
    uint32_t position = 0;
    std::u16string name;
  };

  explicit CMSExcelReader(CInterfacePtr<IDataStream> stream) : stream_(std::move(stream)) {}

  bool readGlobals();
  void readSharedStrings(ExcelRecordReader data);
  void readSheet(ExcelRecordReader data);
  std::u16string sheetText(const CMSExcelSheet& sheet, size_t limit);

  BlockReader stream_;
  CMSExcelDocumentGlobals globals_;
  std::vector<CMSExcelSheet> sheets_;
  uint64_t unread_ = 0;  ///< Sheets overlap only in damaged files, and may not take longer than the whole.
};
