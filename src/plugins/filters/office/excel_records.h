// The records of a workbook stream, each whole with its continuations, and the texts in them.
#pragma once

#include <optional>
#include <string>

#include "plugins/sdk/compound/block_reader.h"

enum class ExcelRecord : uint16_t {
  kFormula = 0x0006,
  kEndOfFile = 0x000A,
  kDateSystem = 0x0022,
  kFilePassword = 0x002F,
  kContinue = 0x003C,
  kBoundSheet = 0x0085,
  kSharedFormula = 0x00BC,
  kMulRK = 0x00BD,
  kMulBlank = 0x00BE,
  kRichString = 0x00D6,
  kXF = 0x00E0,
  kSharedStrings = 0x00FC,
  kSharedLabel = 0x00FD,
  kBlank = 0x0201,
  kNumber = 0x0203,
  kLabel = 0x0204,
  kBoolOrError = 0x0205,
  kString = 0x0207,
  kRow = 0x0208,
  kArray = 0x0221,
  kTable = 0x0236,
  kRK = 0x027E,
  kFormat = 0x041E,
  kBeginOfFile = 0x0809,
};

/// The versions of the format, as far as they differ here.
enum class ExcelVersion { kBiff2, kBiff5, kBiff8 };

/// Walks the data of one record. In BIFF8, a text that goes on in the next piece says anew how wide its characters are.
class ExcelRecordReader : public ByteReader {
 public:
  /// `ends` holds where each piece of the data ends, and outlives this.
  ExcelRecordReader(ByteSpan data, std::span<const size_t> ends) : ByteReader(data), ends_(ends) {}

  /// With CR LF for each line feed. What a damaged record lacks is missing.
  std::u16string ReadExcelString(ExcelVersion version, bool shortLength = false);

 private:
  size_t leftInPiece();

  std::span<const size_t> ends_;
};

class CMSExcelRecordIterator {
 public:
  explicit CMSExcelRecordIterator(BlockReader& stream, uint64_t position = 0) : stream_(stream), next_(position) {}

  /// False at the end of the stream. The record is valid until the next call.
  bool Next();
  ExcelRecord type() const { return type_; }
  /// Where the next record begins.
  uint64_t position() const { return next_; }
  ExcelRecordReader data() const { return {data_, ends_}; }

 private:
  BlockReader& stream_;
  uint64_t next_;
  ExcelRecord type_{};
  ByteSpan data_;
  std::vector<size_t> ends_;
  std::vector<uint8_t> joined_;
};
