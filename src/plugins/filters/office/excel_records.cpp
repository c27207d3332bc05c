/*
 * Walks the records of a workbook stream and decodes the strings in them. A record too long for
 * one piece goes on in records of type kContinue, which Next joins into one run of bytes while
 * noting where each piece ends. The string reader needs those ends, since a text that crosses one
 * may change between narrow and wide characters there.
 */
#include "plugins/filters/office/excel_records.h"

namespace {

constexpr uint64_t kHeaderSize = 4;

struct Header {
  ExcelRecord type{};
  uint16_t size = 0;
};

std::optional<Header> readHeader(BlockReader& stream, uint64_t position) {
  ByteReader reader = stream.at(position, kHeaderSize);
  // Braces make the two reads run from left to right, type first; the arguments of a call have no
  // fixed order.
  const Header header{static_cast<ExcelRecord>(reader.u16()), reader.u16()};
  return reader.ok() ? std::optional(header) : std::nullopt;
}

}  // namespace

bool CMSExcelRecordIterator::Next() {
  const uint64_t start = next_;
  const auto header = readHeader(stream_, start);
  if (!header) return false;
  type_ = header->type;
  ends_.assign(1, header->size);
  next_ = start + kHeaderSize + header->size;
  while (const auto more = readHeader(stream_, next_)) {
    if (more->type != ExcelRecord::kContinue) break;
    // The ends add up: pieces of 8224 and 100 bytes give 8224 and 8324.
    ends_.push_back(ends_.back() + more->size);
    next_ += kHeaderSize + more->size;
  }

  if (ends_.size() == 1) {
    ByteReader whole = stream_.at(start + kHeaderSize, header->size);
    data_ = whole.rest();
    return whole.ok();
  }
  joined_.clear();
  uint64_t position = start + kHeaderSize;
  for (const size_t end : ends_) {
    const size_t size = end - joined_.size();
    const ByteReader piece = stream_.at(position, size);
    if (!piece.ok()) return false;
    const ByteSpan bytes = piece.rest();
    joined_.insert(joined_.end(), bytes.begin(), bytes.end());
    position += size + kHeaderSize;
  }
  data_ = joined_;
  return true;
}

size_t ExcelRecordReader::leftInPiece() {
  while (!ends_.empty() && ends_.front() < position()) ends_ = ends_.subspan(1);
  return ends_.empty() ? 0 : ends_.front() - position();
}

std::u16string ExcelRecordReader::ReadExcelString(ExcelVersion version, bool shortLength) {
  constexpr uint8_t kWide = 1;
  constexpr uint8_t kExtended = 4;
  constexpr uint8_t kRich = 8;
  constexpr uint64_t kRunSize = 4;

  size_t left = shortLength ? u8() : u16();
  const uint8_t options = version == ExcelVersion::kBiff8 ? u8() : 0;
  uint64_t trailer = (options & kRich) ? kRunSize * u16() : 0;
  if (options & kExtended) trailer += u32();

  std::u16string text;
  bool isWide = options & kWide;
  while (left > 0 && ok() && !atEnd()) {
    size_t piece = leftInPiece();
    if (piece == 0) {
      if (ends_.empty()) break;
      ends_ = ends_.subspan(1);
      // A new piece opens with its own options byte, which is no character of the text.
      if (version == ExcelVersion::kBiff8) isWide = u8() & kWide;
      piece = leftInPiece();
    }
    const size_t width = isWide ? 2 : 1;
    // At least one character, even where a lone byte is left for a wide one; a count of 0 would
    // keep the loop from moving on.
    const size_t count = std::min(left, std::max<size_t>(piece / width, 1));
    for (size_t i = 0; i < count && has(width); ++i) {
      const char16_t c = isWide ? u16() : u8();
      if (c == u'\n') text += u'\r';
      text += c;
    }
    left -= count;
  }
  skip(std::min<uint64_t>(trailer, remaining()));
  return text;
}
