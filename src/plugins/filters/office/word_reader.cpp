#include "plugins/filters/office/word_reader.h"

#include <unordered_set>

#include "plugins/filters/office/foreign_text.h"
#include "plugins/filters/office/linked_files.h"

namespace {

constexpr size_t kHeaderSize = 898;
constexpr uint16_t kEncrypted = 0x0100;
constexpr uint16_t kSecondTable = 0x0200;
constexpr uint16_t kWord95 = 105;

/// In the order of the parts. The header counts the text of macros between that of headers and comments.
constexpr std::array<size_t, kWordPartCount> kLengthOffsets = {76, 80, 84, 92, 96, 100, 104};
constexpr std::array<size_t, kWordPartCount> kFieldOffsets = {282, 298, 290, 306, 538, 610, 626};

}  // namespace

std::optional<CMSWordReader> CMSWordReader::Open(const CStructStorage& storage) {
  auto stream = storage.OpenStream(u"WordDocument");
  if (!stream) return std::nullopt;
  CMSWordReader reader(std::move(stream));
  return reader.readHeader(storage) ? std::optional(std::move(reader)) : std::nullopt;
}

bool CMSWordReader::readHeader(const CStructStorage& storage) {
  ByteReader header = document_.at(0, kHeaderSize);
  const auto rangeAt = [&](size_t offset) {
    header.seek(offset);
    return Range{header.u32(), header.u32()};
  };
  header.seek(2);
  const uint16_t version = header.u16();
  header.seek(10);
  const uint16_t flags = header.u16();
  header.seek(24);
  const uint32_t textStart = header.u32();
  if (!header.ok() || version <= kWord95 || (flags & kEncrypted)) return false;

  for (size_t part = 0; part < kWordPartCount; ++part) {
    header.seek(kLengthOffsets[part]);
    lengths_[part] = header.u32();
    fields_[part] = rangeAt(kFieldOffsets[part]);
  }
  characterPages_ = rangeAt(250);
  fileNames_ = rangeAt(730);
  const Range clx = rangeAt(418);
  if (clx.size == 0) {
    const uint64_t size = document_.size();
    if (textStart < size) pieces_.push_back({0, static_cast<uint32_t>(size - textStart), textStart, false});
    return true;
  }
  tables_ = BlockReader(storage.OpenStream(flags & kSecondTable ? u"1Table" : u"0Table"));
  return ReadClx(clx);
}

bool CMSWordReader::ReadClx(Range clx) {
  constexpr uint8_t kProperties = 1;
  constexpr uint8_t kPieceTable = 2;
  ByteReader reader = tables_.at(clx.offset, clx.size);
  while (reader.ok() && !reader.atEnd()) {
    const uint8_t type = reader.u8();
    if (type == kPieceTable) {
      const uint64_t size = reader.u32();
      addPieces(reader.subReader(std::min(size, reader.remaining())));
      return !pieces_.empty();
    }
    if (type != kProperties) return false;
    reader.skip(reader.u16());
  }
  return false;
}

void CMSWordReader::addPieces(ByteReader table) {
  constexpr size_t kPositionSize = 4;
  constexpr size_t kDescriptorSize = 8;
  constexpr uint32_t kNarrow = 0x40000000;
  const size_t count = table.remaining() / (kPositionSize + kDescriptorSize);
  ByteReader descriptors = table.readerAt((count + 1) * kPositionSize, count * kDescriptorSize);
  uint32_t start = table.u32();
  for (size_t i = 0; i < count; ++i) {
    const uint32_t end = table.u32();
    descriptors.skip(2);
    const uint32_t position = descriptors.u32();
    descriptors.skip(2);
    if (!descriptors.ok() || end <= start) return;
    const bool isWide = !(position & kNarrow);
    pieces_.push_back({start, end, isWide ? position : (position & ~kNarrow) / 2, isWide});
    start = end;
  }
}

uint32_t CMSWordReader::startOf(WordPart part) const {
  uint32_t start = 0;
  for (size_t earlier = 0; earlier < static_cast<size_t>(part); ++earlier) start += lengths_[earlier];
  return start;
}

/// Fewer characters when the document ends before.
std::vector<CMSWordReader::Character> CMSWordReader::ReadCharacters(uint32_t start, uint32_t count) {
  std::vector<Character> characters;
  auto piece = std::ranges::upper_bound(pieces_, start, {}, &Piece::end);
  for (; piece != pieces_.end() && characters.size() < count; ++piece) {
    const uint32_t first = start + static_cast<uint32_t>(characters.size());
    if (first < piece->start) break;
    const uint64_t width = piece->isWide ? 2 : 1;
    const uint64_t position = piece->position + (first - piece->start) * width;
    const uint64_t present = position < document_.size() ? (document_.size() - position) / width : 0;
    const uint64_t wanted = std::min<uint64_t>(piece->end - first, count - characters.size());
    ByteReader text = document_.at(position, std::min(wanted, present) * width);
    for (uint64_t i = 0; text.has(width); ++i) {
      const char16_t unit = piece->isWide ? static_cast<char16_t>(text.u16()) : foreign_text::fromLatin(text.u8());
      characters.push_back({unit, position + i * width});
    }
    if (present < wanted) break;
  }
  return characters;
}

CXString CMSWordReader::GetText(WordPart part, uint32_t limit) {
  const uint32_t length = lengths_[static_cast<size_t>(part)];
  // Every part but the first ends with a paragraph mark of its own.
  const uint32_t count = part == WordPart::kMain ? length : length - std::min(length, 1u);
  return ReadCleanText(startOf(part), count, limit);
}

std::u16string CMSWordReader::ReadCleanText(uint32_t start, uint32_t count, size_t limit) {
  constexpr uint32_t kChunk = 1024;
  enum : char16_t {
    kCell = 0x07,
    kFormFeed = 0x0C,
    kLineBreak = 0x0B,
    kColumnBreak = 0x0E,
    kFieldBegin = 0x13,
    kFieldSeparator = 0x14,
    kFieldEnd = 0x15,
    kHardHyphen = 0x1E,
    kSoftHyphen = 0x1F,
    kSymbol = 0x28,
  };
  // Pieces may overlap in a damaged document, so there is no telling its length from theirs.
  count = static_cast<uint32_t>(std::min<uint64_t>(count, document_.size()));

  std::u16string text;
  uint32_t depth = 0;
  size_t resultStart = 0;  ///< Where the text after the last field code begins.
  bool afterRow = false;
  for (uint32_t done = 0; done < count && text.size() < limit; done += kChunk) {
    const uint32_t wanted = std::min(kChunk, count - done);
    const auto characters = ReadCharacters(start + done, wanted + 1);  // One more, to look ahead.
    for (size_t i = 0; i < std::min<size_t>(wanted, characters.size()); ++i) {
      char16_t c = characters[i].unit;
      if (std::exchange(afterRow, false)) continue;
      if (c == kFieldBegin) {
        ++depth;
        continue;
      }
      if (depth > 0) {
        if ((c == kFieldSeparator || c == kFieldEnd) && --depth == 0) resultStart = text.size();
        continue;
      }
      if (c == kFieldSeparator) {
        // What followed a field inside of a field's code was still code.
        text.resize(std::min(text.size(), resultStart));
        continue;
      }
      if ((c >= 0x01 && c <= 0x05) || c == 0x08 || c == kFieldEnd) continue;
      if (c == kCell) {
        afterRow = i + 1 < characters.size() && characters[i + 1].unit == kCell;
        c = afterRow ? u'\r' : u' ';
      } else if (c == kLineBreak || c == kColumnBreak || c == kFormFeed) {
        c = u'\r';
      } else if (c == kHardHyphen) {
        c = u'-';
      } else if (c == kSoftHyphen) {
        c = u'\u00AD';
      } else if (c == kSymbol) {
        c = FindSymbolChar(characters[i].position);
      }
      if (text.size() < limit) text += c;
    }
    if (characters.size() < wanted) break;
  }
  return text;
}

void CMSWordReader::readCharacterPages() {
  constexpr uint32_t kEntrySize = 8;
  const Range range = std::exchange(characterPages_, {});
  if (range.size < kEntrySize) return;
  const uint32_t count = (range.size - 4) / kEntrySize;
  ByteReader starts = tables_.at(range.offset, range.size);
  ByteReader numbers = starts;
  numbers.seek(uint64_t{count + 1} * 4);
  for (uint32_t i = 0; i < count && numbers.ok(); ++i) pages_.emplace_back(starts.u32(), numbers.u32());
}

char16_t CMSWordReader::FindSymbolChar(uint64_t position) {
  constexpr char16_t kParenthesis = u'(';
  constexpr uint64_t kPageSize = 512;
  constexpr uint16_t kSymbolProperty = 0x6A09;
  constexpr std::array<uint8_t, 8> kOperandSizes = {1, 1, 2, 4, 2, 2, 0, 3};

  readCharacterPages();
  const auto after = std::ranges::upper_bound(pages_, position, {}, &std::pair<uint32_t, uint32_t>::first);
  if (after == pages_.begin()) return kParenthesis;
  const ByteReader page = document_.at(std::prev(after)->second * kPageSize, kPageSize);
  const size_t runCount = page.readerAt(kPageSize - 1, 1).u8();
  ByteReader runs = page;
  size_t run = 0;
  for (runs.skip(4); run < runCount && runs.u32() <= position; ++run) {
  }
  if (run == runCount) return kParenthesis;
  const size_t offset = size_t{2} * page.readerAt((runCount + 1) * 4 + run, 1).u8();
  if (offset == 0) return kParenthesis;

  ByteReader block = page;
  block.seek(offset);
  ByteReader properties = block.subReader(block.u8());
  while (properties.has(sizeof(uint16_t))) {
    const uint16_t code = properties.u16();
    if (code == kSymbolProperty) {
      properties.skip(2);
      const uint16_t symbol = properties.u16();
      return properties.ok() ? foreign_text::SymbolToUnicode(symbol) : kParenthesis;
    }
    const size_t kind = code >> 13;
    properties.skip(kind == 6 ? properties.u8() : kOperandSizes[kind]);
  }
  return kParenthesis;
}

std::vector<CXString> CMSWordReader::GetFieldLinks() {
  constexpr WordPart kOrder[] = {WordPart::kMain,           WordPart::kFootnotes, WordPart::kHeaders,
                                 WordPart::kComments,       WordPart::kEndnotes,  WordPart::kTextBoxes,
                                 WordPart::kHeaderTextBoxes};
  std::vector<CXString> links;
  std::unordered_set<CXString> seen;
  for (const WordPart part : kOrder) {
    ReadFieldPlc(fields_[static_cast<size_t>(part)], startOf(part), [&](const CXString& link) {
      if (seen.insert(link).second) links.push_back(link);
      return links.size() < kMostLinkedFiles;
    });
  }
  return links;
}

/// Until `addLink` is false.
void CMSWordReader::ReadFieldPlc(Range table, uint32_t firstCharacter,
                                 const std::function<bool(const CXString&)>& addLink) {
  constexpr uint8_t kBegin = 0x13;
  constexpr uint8_t kKindBits = 0x1F;
  constexpr uint32_t kEntrySize = 6;
  constexpr uint32_t kLongestCode = 4096;
  if (table.size < 4) return;
  const uint32_t count = (table.size - 4) / kEntrySize;
  ByteReader positions = tables_.at(table.offset, table.size);
  ByteReader kinds = positions;
  kinds.seek(uint64_t{count + 1} * 4);
  uint32_t start = positions.u32();
  for (uint32_t i = 0; i < count && kinds.ok(); ++i) {
    const uint32_t end = positions.u32();
    const uint8_t kind = kinds.u8() & kKindBits;
    kinds.skip(1);
    if (end < start) return;
    if (kind == kBegin) {
      std::u16string code;
      for (const Character& each : ReadCharacters(firstCharacter + start, std::min(end - start, kLongestCode)))
        code += each.unit;
      if (const CXString path = ExtractFieldPath(code); !path.isEmpty() && !addLink(path)) return;
    }
    start = end;
  }
}

std::vector<CXString> CMSWordReader::GetAssociatedFileNames() {
  constexpr uint16_t kWideMark = 0xFFFF;
  if (fileNames_.size == 0) return {};
  ByteReader reader = tables_.at(fileNames_.offset, fileNames_.size);
  const uint16_t mark = reader.u16();
  const bool isWide = mark == kWideMark;
  const uint16_t count = isWide ? reader.u16() : mark;
  const uint16_t extraBytes = reader.u16();
  std::vector<CXString> names;
  for (uint16_t i = 0; i < count && reader.ok(); ++i) {
    const std::u16string name = isWide ? reader.utf16(reader.u16()) : foreign_text::fromLatin(reader.text(reader.u8()));
    reader.skip(extraBytes);
    if (reader.ok()) names.emplace_back(name);
  }
  return names;
}
