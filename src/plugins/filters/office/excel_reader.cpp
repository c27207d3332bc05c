/*
 * Reads the workbook stream in two passes. The first runs to the end of the globals and gathers
 * the shared strings, the styles, the number formats and the places of the worksheets. The second
 * jumps to the worksheets in turn and collects their text, which needs the globals to be complete.
 * Both the characters given out and the bytes walked are on a budget, so a damaged file ends early
 * with the text found so far.
 */
#include "plugins/filters/office/excel_reader.h"

#include "plugins/filters/office/excel_sheet_text.h"

namespace {

struct BuiltInFormat {
  uint16_t index;
  std::u16string_view text;
};
constexpr BuiltInFormat kBuiltInFormats[] = {
    {0, u"#.###############"},
    {1, u"0"},
    {2, u"0.00"},
    {3, u"#,##0"},
    {4, u"#,##0.00"},
    {9, u"0%"},
    {10, u"0.00%"},
    {11, u"0.00E+00"},
    {12, u"# ?/?"},
    {13, u"# ?\?/?\?"},
    {14, u"M/D/YY"},
    {15, u"D-MMM-YY"},
    {16, u"D-MMM"},
    {17, u"MMM-YY"},
    {18, u"h:mm AM/PM"},
    {19, u"h:mm:ss AM/PM"},
    {20, u"h:mm"},
    {21, u"h:mm:ss"},
    {22, u"M/D/YY h:mm"},
    {37, u"_(#,##0_);(#,##0)"},
    {38, u"_(#,##0_);[Red](#,##0)"},
    {39, u"_(#,##0.00_);(#,##0.00)"},
    {40, u"_(#,##0.00_);[Red](#,##0.00)"},
    {45, u"mm:ss"},
    {46, u"[h]:mm:ss"},
    {47, u"mm:ss.0"},
    {48, u"##0.0E+0"},
    {49, u"@"},
};

std::optional<ExcelVersion> versionOf(uint16_t number) {
  switch (number) {
    case 0x0000:
    case 0x0007:
    case 0x0200:
      return ExcelVersion::kBiff2;
    case 0x0300:
    case 0x0400:
    case 0x0500:
      return ExcelVersion::kBiff5;
    case 0x0600:
      return ExcelVersion::kBiff8;
    default:
      return std::nullopt;
  }
}

}  // namespace

std::u16string CMSExcelDocumentGlobals::FormatValue(uint16_t style, double value) const {
  if (style >= cellFormats.size()) return {};
  const uint16_t index = cellFormats[style];
  std::u16string_view format;
  const auto* builtIn = std::ranges::find(kBuiltInFormats, index, &BuiltInFormat::index);
  if (builtIn != std::end(kBuiltInFormats)) {
    format = builtIn->text;
  } else if (const auto own = numberFormats.find(index); own != numberFormats.end()) {
    format = own->second;
  }
  return FormatExcelNumber(dates, format, value).value_or(u"");
}

std::optional<CMSExcelReader> CMSExcelReader::ReadWorkbook(const CStructStorage& storage) {
  auto stream = storage.OpenStream(u"Workbook");
  const bool isOld = !stream;
  if (isOld) stream = storage.OpenStream(u"Book");
  if (!stream) return std::nullopt;
  CMSExcelReader reader(std::move(stream));
  // Must come before readGlobals, which reads strings by version and keeps this one when the file
  // names none it knows.
  if (isOld) reader.globals_.version = ExcelVersion::kBiff5;
  return reader.readGlobals() ? std::optional(std::move(reader)) : std::nullopt;
}

bool CMSExcelReader::readGlobals() {
  constexpr uint16_t kWorkbookGlobals = 5;
  for (CMSExcelRecordIterator record(stream_); record.Next() && record.type() != ExcelRecord::kEndOfFile;) {
    ExcelRecordReader data = record.data();
    switch (record.type()) {
      case ExcelRecord::kFilePassword:
        return false;
      case ExcelRecord::kBeginOfFile: {
        const auto version = versionOf(data.u16());
        if (data.u16() == kWorkbookGlobals && version) globals_.version = *version;
        break;
      }
      case ExcelRecord::kDateSystem:
        globals_.dates = data.u16() == 1 ? ExcelDates::kFrom1904 : ExcelDates::kFrom1900;
        break;
      case ExcelRecord::kXF:
        data.skip(2);
        // The order of these records numbers the styles, and FormatValue uses a style as an index
        // here, so none may be left out.
        globals_.cellFormats.push_back(data.u16());
        break;
      case ExcelRecord::kFormat: {
        const uint16_t index = data.u16();
        // The first format given for an index stays. Before kBiff8 its length takes one byte.
        globals_.numberFormats.try_emplace(
            index, data.ReadExcelString(globals_.version, globals_.version != ExcelVersion::kBiff8));
        break;
      }
      case ExcelRecord::kSharedStrings:
        readSharedStrings(data);
        break;
      case ExcelRecord::kBoundSheet:
        readSheet(data);
        break;
      default:
        break;
    }
  }
  return true;
}

void CMSExcelReader::readSharedStrings(ExcelRecordReader data) {
  constexpr size_t kLeastStringSize = 3;
  data.skip(4);
  // The count comes from the file, so it is capped by what the bytes can hold before memory is
  // reserved: 3000 bytes have room for 1000 strings of 3 bytes, two for the length and one for the
  // options.
  const uint32_t count = std::min<uint32_t>(data.u32(), data.remaining() / kLeastStringSize);
  auto& strings = globals_.sharedStrings;
  strings.reserve(count);
  while (strings.size() < count && data.ok() && !data.atEnd()) {
    strings.push_back(data.ReadExcelString(globals_.version));
  }
}

void CMSExcelReader::readSheet(ExcelRecordReader data) {
  constexpr uint8_t kWorksheet = 0;
  const uint32_t position = data.u32();
  data.skip(1);
  if (data.u8() != kWorksheet || !data.ok()) return;
  sheets_.push_back({position, data.ReadExcelString(globals_.version, /*shortLength=*/true)});
}

CXString CMSExcelReader::GetText(uint32_t limit) {
  // Cells share their strings, so a small file could ask for a text of any length.
  constexpr uint64_t kMostPerByte = 4;
  constexpr uint64_t kAlwaysAllowed = 64 << 10;
  // A stream of 10,000 bytes may give 65,536 characters, one of 1,000,000 bytes up to 4,000,000,
  // and `limit` can lower either.
  size_t left = std::min<uint64_t>(limit, std::max(stream_.size() * kMostPerByte, kAlwaysAllowed));
  std::u16string text;
  // Set afresh for each call, since sheetText uses it up.
  unread_ = stream_.size();
  for (const CMSExcelSheet& sheet : sheets_) {
    if (left == 0 || unread_ == 0) break;
    const std::u16string cells = sheetText(sheet, left);
    if (cells.empty()) continue;
    if (!text.empty()) text += u"\r\n";
    text += sheet.name + u":\r\n\r\n" + cells;
    // Counts on sheetText to return no more than `left`, or the unsigned number would wrap.
    left -= cells.size();
  }
  return text;
}

std::u16string CMSExcelReader::sheetText(const CMSExcelSheet& sheet, size_t limit) {
  CMSExcelSheetText text(globals_, limit);
  // A chart in the sheet has a beginning and an end of its own.
  int depth = 0;
  uint64_t position = sheet.position;
  for (CMSExcelRecordIterator record(stream_, position); unread_ > 0 && !text.isFull() && record.Next();) {
    // Charges the distance from the last record; min stops the budget at 0 where it would wrap.
    unread_ -= std::min(unread_, record.position() - std::exchange(position, record.position()));
    if (record.type() == ExcelRecord::kBeginOfFile) {
      ++depth;
    } else if (record.type() == ExcelRecord::kEndOfFile) {
      // An end without a beginning takes the depth below 0 and stops the loop as well.
      if (--depth <= 0) break;
    } else if (depth == 0) {
      break;  // No sheet starts here.
    } else if (depth == 1) {
      text.add(record.type(), record.data());
    }
  }
  return text.take();
}
