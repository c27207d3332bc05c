/*
 * Turns the records of a sheet, fed to add in stream order, into tab-separated lines. Cells pass
 * through addCell, which pads the row with tabs, and cellText, which decodes the value. Their
 * texts wait in rows_ until endBlock moves them to text_, since a later record may still add to
 * any row of the block. The text of a formula comes in a record of its own, so awaitsString_ and
 * stringRow_ carry it from one call of add to the next. take ends the last block and so belongs
 * after the last add.
 */
#include "plugins/filters/office/excel_sheet_text.h"

#include <bit>

#include "plugins/filters/office/excel_reader.h"

namespace {

constexpr std::u16string_view kLineBreak = u"\r\n";

// A code that is not listed gives an empty text, so the cell keeps its column but shows nothing.
std::u16string errorText(uint8_t code) {
  switch (code) {
    case 0x00:
      return u"#NULL!";
    case 0x07:
      return u"#DIV/0!";
    case 0x0F:
      return u"#VALUE!";
    case 0x17:
      return u"#REF!";
    case 0x1D:
      return u"#NAME?";
    case 0x24:
      return u"#NUM!";
    case 0x2A:
      return u"#N/A!";
    default:
      return {};
  }
}

std::u16string truthText(bool value) { return value ? u"TRUE" : u"FALSE"; }

/// A whole number or the upper half of a double, either of which may stand for a hundredth.
double decodeRK(uint32_t rk) {
  constexpr uint32_t kHundredth = 1;
  constexpr uint32_t kInteger = 2;
  // The signed shift drops the two flag bits and keeps the sign; otherwise the flags are cleared
  // and the low half of the double is zero. 0x134B has both flags set: 0x134B >> 2 is 1234, and a
  // hundredth of that is 12.34.
  const double value =
      (rk & kInteger) ? static_cast<int32_t>(rk) >> 2 : std::bit_cast<double>(uint64_t{rk & ~3u} << 32);
  return (rk & kHundredth) ? value / 100 : value;
}

// Each type listed must begin with a row and a column, since addCell reads these two before it
// looks at the type.
bool isCell(ExcelRecord type) {
  switch (type) {
    case ExcelRecord::kFormula:
    case ExcelRecord::kMulRK:
    case ExcelRecord::kMulBlank:
    case ExcelRecord::kRichString:
    case ExcelRecord::kSharedLabel:
    case ExcelRecord::kBlank:
    case ExcelRecord::kNumber:
    case ExcelRecord::kLabel:
    case ExcelRecord::kBoolOrError:
    case ExcelRecord::kRK:
      return true;
    default:
      return false;
  }
}

}  // namespace

void CMSExcelSheetText::add(ExcelRecord type, ExcelRecordReader data) {
  if (type == ExcelRecord::kString) {
    if (awaitsString_) {
      const std::u16string text = data.ReadExcelString(globals_.version);
      rows_[stringRow_].text += text;
      pending_ += text.size();
    }
    // A formula takes one string at most; a second one in a row is ignored.
    awaitsString_ = false;
  } else if (type == ExcelRecord::kRow) {
    // A ROW record after cells starts the next block. Several in a row, before any cell, belong to
    // the same block.
    if (blockHasCells_) endBlock();
    addRow(data.u16());
  } else if (isCell(type)) {
    // Must come before addCell, which may set the flag again when the cell is a formula.
    awaitsString_ = false;
    addCell(type, data);
  } else if (type != ExcelRecord::kSharedFormula && type != ExcelRecord::kArray && type != ExcelRecord::kTable) {
    // The three types excepted above may stand between a formula and its string, so they leave the
    // flag alone.
    awaitsString_ = false;
  }
}

void CMSExcelSheetText::addRow(uint16_t index) {
  // A repeated index keeps its first place and text. The size is taken before the push, so it is
  // the place of the new row.
  if (places_.try_emplace(index, rows_.size()).second) rows_.push_back({index});
}

void CMSExcelSheetText::addCell(ExcelRecord type, ExcelRecordReader data) {
  const uint16_t rowIndex = data.u16();
  const uint16_t column = data.u16();
  if (!data.ok()) return;
  addRow(rowIndex);  // Some programs leave the ROW records out.
  blockHasCells_ = true;

  stringRow_ = places_.at(rowIndex);
  CMSExcelRow& row = rows_[stringRow_];
  const size_t before = row.text.size();
  // With texts in columns 0 and 3, the second is preceded by three tabs. A cell that lies further
  // left than the last one gets none.
  if (column > row.column) row.text.append(column - row.column, u'\t');
  row.column = std::max<size_t>(row.column, column);

  const std::u16string cell = cellText(type, data);
  row.text += cell;
  if (type == ExcelRecord::kMulRK || type == ExcelRecord::kMulBlank) {
    // The tabs within the text of a multiple cell moved the row on to the last of its columns.
    row.column += std::ranges::count(cell, u'\t');
  }
  pending_ += row.text.size() - before;
}

/// `data` is placed behind the row and the column.
std::u16string CMSExcelSheetText::cellText(ExcelRecord type, ExcelRecordReader data) {
  const bool isOldest = globals_.version == ExcelVersion::kBiff2;
  const uint16_t style = data.peek<uint16_t>();
  if (type == ExcelRecord::kMulBlank) {
    // Two bytes for each column, and two for the number of the last one.
    const size_t columns = data.remaining() / 2;
    // Three blank cells take 8 bytes, which is 4 units here, and give the 2 tabs between them.
    return std::u16string(columns > 2 ? columns - 2 : 0, u'\t');
  }
  if (type == ExcelRecord::kMulRK) {
    constexpr size_t kPairSize = 6;
    std::u16string texts;
    // The number of the last column, 2 bytes at the end, is too short for a pair and ends the
    // loop.
    for (bool isFirst = true; data.has(kPairSize); isFirst = false) {
      if (!isFirst) texts += u'\t';
      const uint16_t each = data.u16();
      texts += globals_.FormatValue(each, decodeRK(data.u32()));
    }
    return texts;
  }
  data.skip(2);
  switch (type) {
    case ExcelRecord::kNumber: {
      const double value = data.f64();
      return data.ok() ? globals_.FormatValue(style, value) : std::u16string();
    }
    case ExcelRecord::kRK: {
      const uint32_t value = data.u32();
      return data.ok() ? globals_.FormatValue(style, decodeRK(value)) : std::u16string();
    }
    case ExcelRecord::kLabel:
      if (isOldest) data.skip(1);
      return data.ReadExcelString(globals_.version, isOldest);
    case ExcelRecord::kRichString:
      return data.ReadExcelString(globals_.version);
    case ExcelRecord::kSharedLabel: {
      const uint32_t index = data.u32();
      return data.ok() && index < globals_.sharedStrings.size() ? globals_.sharedStrings[index] : std::u16string();
    }
    case ExcelRecord::kBoolOrError: {
      const uint8_t value = data.u8();
      const bool isError = data.u8() != 0;
      if (!data.ok()) return {};
      return isError ? errorText(value) : truthText(value == 1);
    }
    case ExcelRecord::kFormula:
      return formulaText(style, data);
    default:
      return u" ";  // A blank cell.
  }
}

std::u16string CMSExcelSheetText::formulaText(uint16_t style, ExcelRecordReader data) {
  enum Kind : uint8_t { kText = 0, kTruth = 1, kErrorCode = 2 };
  constexpr uint16_t kNoNumber = 0xFFFF;
  ByteReader parts = data.subReader(sizeof(double));
  if (!parts.ok()) return {};
  // The same eight bytes are either a double or a kind, a value and the mark 0xFFFF at the end, so
  // the number is peeked before the parts are read.
  const double number = parts.peek<double>();
  const uint8_t kind = parts.u8();
  parts.skip(1);
  const uint8_t value = parts.u8();
  parts.skip(3);
  if (parts.u16() != kNoNumber) return globals_.FormatValue(style, number);
  // The text is still to come; add appends it to the row that addCell noted in stringRow_.
  awaitsString_ = kind == kText;
  return kind == kTruth ? truthText(value == 1) : kind == kErrorCode ? errorText(value) : std::u16string();
}

void CMSExcelSheetText::endBlock() {
  size_t expected = rowsBefore_;
  for (const CMSExcelRow& row : rows_) {
    std::u16string line = row.text;
    if (row.index != expected) line += kLineBreak;
    if (!line.empty()) text_ += line.append(kLineBreak);
    expected = row.index + 1;
  }
  rowsBefore_ += rows_.size();
  rows_.clear();
  places_.clear();
  pending_ = 0;
  blockHasCells_ = false;
  // stringRow_ points into the rows just cleared, so a string that comes now must not be used.
  awaitsString_ = false;
}

std::u16string CMSExcelSheetText::take() {
  endBlock();
  // isFull does not count the line breaks still to be added, so the text can be longer than the
  // limit.
  if (text_.size() > limit_) text_.resize(limit_);
  return std::move(text_);
}
