// The tables and streams that say where the objects lie. They are read from the newest to the oldest, and the newest
// word on an object counts.
#include "plugins/filters/pdf/document/parse_at.h"

namespace {

using Kind = CXRefEntry::Kind;

// The highest byte comes first, so 01 2C is 300. A width of 0 gives 0, and fieldWidths allows no
// more than the 8 bytes that fit the result.
uint64_t readField(ByteSpan row, size_t start, size_t width) {
  uint64_t value = 0;
  for (size_t i = start; i < start + width; ++i) value = value << 8 | row[i];
  return value;
}

struct Lines {
  std::vector<CXRefEntry> entries;
  // How far the parser got from where it began, for the caller to add to its offset.
  size_t bytes = 0;
};

/// Nothing when one of them is damaged.
std::optional<Lines> readLines(PdfParser& parser, uint64_t count) {
  Lines lines;
  for (uint64_t i = 0; i < count; ++i) {
    const auto offset = parser.readUnsigned();
    const auto generation = parser.readUnsigned();
    const bool isInUse = parser.consumeWord("n");
    // One line that lacks a number or its letter discards the whole batch.
    if (!offset || !generation || (!isInUse && !parser.consumeWord("f"))) return std::nullopt;
    lines.entries.push_back({.offset = *offset,
                             .generation = static_cast<uint16_t>(*generation),
                             .kind = isInUse ? Kind::kInUse : Kind::kFree});
  }
  lines.bytes = parser.position();
  return lines;
}

/// How wide the three fields of a row are; nothing when that makes no sense.
std::optional<std::array<uint32_t, 3>> fieldWidths(const PdfDictionary& dictionary) {
  constexpr uint32_t kWidestField = 8;
  const PdfArray* given = dictionary["W"].array();
  std::array<uint32_t, 3> widths{};
  for (size_t i = 0; given && i < std::min(widths.size(), given->size()); ++i) {
    // A width that is no count turns into the largest number, and so fails the check below.
    widths[i] = (*given)[i].count().value_or(UINT32_MAX);
    if (widths[i] > kWidestField) return std::nullopt;
  }
  // A row without bytes is refused here because DecodeXRefStream divides by the size of a row.
  return widths[0] + widths[1] + widths[2] > 0 ? std::optional(widths) : std::nullopt;
}

}  // namespace

std::optional<uint64_t> CPDFDoc::findStartOfXRef() {
  constexpr uint64_t kTailBytes = 1024;
  constexpr std::string_view kMark = "startxref";
  // A file shorter than 1024 bytes is searched from its beginning.
  const uint64_t start = size_ - std::min(size_, kTailBytes);
  const ByteSpan tail = bytesAt(start, kTailBytes);
  // The last mark counts, since each update appended to a file brings its own.
  const auto mark = std::ranges::find_end(tail, kMark);
  if (mark.empty()) return std::nullopt;
  return PdfParser(tail.subspan(mark.end() - tail.begin())).readUnsigned();
}

bool CPDFDoc::ReadCrossReference() {
  std::optional<uint64_t> offset = findStartOfXRef();
  std::set<uint64_t> visited;
  for (bool isNewest = true; offset; isNewest = false) {
    CXRefTrailer trailer;
    // An offset seen before means that the sections refer to each other in a circle, which would
    // never end.
    if (!visited.insert(*offset).second || !ReadXRefSection(*offset, trailer)) return false;
    if (isNewest) trailer_ = trailer;
    // ReadTrailer gives 0 for a missing or negative Prev, so this is the regular end of the chain.
    if (trailer.previous == 0) return true;
    offset = trailer.previous;
  }
  return false;
}

bool CPDFDoc::ReadXRefSection(uint64_t offset, CXRefTrailer& trailer) {
  constexpr uint64_t kWorkPerSection = 1024;
  // A fixed charge for each section, so that a long chain of tiny ones is counted too.
  if (!spendWork(kWorkPerSection)) return false;
  const auto start = parseAt(offset, [](PdfParser& parser) -> std::optional<size_t> {
    return parser.consumeWord("xref") ? std::optional(parser.position()) : std::nullopt;
  });
  // Without the word "xref" at the offset, the section can only be a stream.
  if (!start) return ReadXRefStream(offset, &trailer);
  const auto end = readXRefTable(offset + *start);
  const auto dictionary = end ? parseAt(*end, [](PdfParser& parser) { return parser.readValue(); }) : std::nullopt;
  if (!dictionary || !dictionary->dictionary()) return false;
  trailer = ReadTrailer(*dictionary->dictionary());
  // A table may name a stream with further entries, which is read before any older section. It
  // gets no trailer to fill, so that the table's own stays in force.
  return trailer.xrefStream == 0 || ReadXRefStream(trailer.xrefStream, nullptr);
}

std::optional<uint64_t> CPDFDoc::readXRefTable(uint64_t offset) {
  constexpr uint64_t kMostLines = 128;  // At a time, since tables can be long.
  for (;;) {
    bool isTrailer = false;
    std::optional<uint64_t> number;
    std::optional<uint64_t> count;
    // Each subsection begins with its first object number and its count; the word "trailer" in
    // their place ends the table.
    offset += parseAt(offset, [&](PdfParser& parser) {
      isTrailer = parser.consumeWord("trailer");
      number = parser.readUnsigned();
      count = parser.readUnsigned();
      return parser.position();
    });
    if (isTrailer) return offset;
    if (!number || !count) return std::nullopt;
    // A subsection of 300 lines is read as 128, 128 and 44, with the number and the offset carried
    // from batch to batch.
    while (*count > 0) {
      const auto lines =
          parseAt(offset, [&](PdfParser& parser) { return readLines(parser, std::min(*count, kMostLines)); });
      if (!lines) return std::nullopt;
      for (const CXRefEntry& entry : lines->entries) xref_.define(static_cast<uint32_t>((*number)++), entry);
      *count -= lines->entries.size();
      offset += lines->bytes;
    }
  }
}

uint64_t CPDFDoc::mostObjects() const {
  // Files number their objects closely, and however well they are compressed, hardly any is as small as this.
  constexpr uint64_t kSmallObject = 6;
  constexpr uint64_t kAlwaysTaken = 262'144;
  constexpr uint64_t kMostObjects = 8'388'608;
  // A file of 12,000,000 bytes may have 2,000,000 objects. One of 1,200,000 would get 200,000 and
  // is raised to 262,144, and beyond about 50 million bytes the upper limit holds.
  return std::min(kMostObjects, std::max(size_ / kSmallObject, kAlwaysTaken));
}

CXRefTrailer CPDFDoc::ReadTrailer(const PdfDictionary& dictionary) {
  // Numbers that are missing become 0, which the callers take as "there is none" for previous and
  // xrefStream.
  CXRefTrailer trailer{
      .size = dictionary["Size"].count().value_or(0),
      .info = dictionary["Info"].reference(),
      .root = dictionary["Root"].reference(),
      .encrypt = dictionary["Encrypt"].reference(),
      .previous = static_cast<uint64_t>(std::max<int64_t>(dictionary["Prev"].integer().value_or(0), 0)),
      .xrefStream = dictionary["XRefStm"].count().value_or(0)};
  // The identifiers may stand in an object of their own, hence the resolving. When they are no
  // array, the loop does not run and they stay empty.
  const PdfValue ids = resolve(dictionary["ID"]);
  for (size_t i = 0; ids.array() && i < std::min(ids.array()->size(), std::size(trailer.ids)); ++i) {
    if (const CPDFText* id = (*ids.array())[i].text()) trailer.ids[i] = *id;
  }
  return trailer;
}

bool CPDFDoc::ReadXRefStream(uint64_t offset, CXRefTrailer* trailer) {
  constexpr uint64_t kAlwaysRead = 16 << 20;
  const auto object = readObjectAt(offset);
  if (!object || !object->dictionary()["Type"].isName("XRef")) return false;
  const auto widths = fieldWidths(object->dictionary());
  if (!widths) return false;
  const uint64_t rowBytes = (*widths)[0] + (*widths)[1] + (*widths)[2] + 1;  // With the mark of a predictor.
  // Bounds what the stream may unpack to. Widths of 1, 4 and 2 make 8 bytes with the mark, so the
  // largest files get 64 MiB and small ones the fixed 16 MiB.
  const auto data = ReadStream(*object, std::max(kAlwaysRead, rowBytes * mostObjects()));
  if (!data || !DecodeXRefStream(object->dictionary(), *widths, *data)) return false;
  // Filled only once the entries have been decoded, so a failed stream leaves the caller's trailer
  // alone.
  if (trailer) *trailer = ReadTrailer(object->dictionary());
  return true;
}

bool CPDFDoc::DecodeXRefStream(const PdfDictionary& dictionary, const std::array<uint32_t, 3>& widths, ByteSpan data) {
  constexpr uint64_t kWorkPerRow = 4;
  const size_t rowBytes = widths[0] + widths[1] + widths[2];
  // Paid for all rows in advance, before the first entry is defined.
  if (!spendWork(kWorkPerRow * (data.size() / rowBytes))) return false;

  // Without an Index there is one section, from object 0 up to Size.
  const PdfArray whole = {PdfValue(0.0), dictionary["Size"]};
  const PdfArray& sections = dictionary["Index"].array() ? *dictionary["Index"].array() : whole;
  for (size_t i = 0; i + 1 < sections.size(); i += 2) {
    const uint64_t first = sections[i].count().value_or(0);
    // Never more rows than are left, since data shrinks with each one: with 70 bytes in rows of 7,
    // a count of 50 becomes 10. This keeps the split below within the data.
    const uint64_t count = std::min<uint64_t>(sections[i + 1].count().value_or(0), data.size() / rowBytes);
    for (uint64_t number = first; number < first + count; ++number) {
      const ByteSpan row = data.first(rowBytes);
      data = data.subspan(rowBytes);
      // A row without a type field describes an object in use.
      const uint64_t type = widths[0] == 0 ? 1 : readField(row, 0, widths[0]);
      const uint64_t second = readField(row, widths[0], widths[1]);
      const uint64_t third = readField(row, widths[0] + widths[1], widths[2]);
      if (type > 2) return false;
      CXRefEntry entry;
      // The meaning of the other two fields depends on the type: here the number of the object
      // stream and the place in it, otherwise an offset and a generation.
      if (type == 2) {
        entry.objectStream = static_cast<uint32_t>(second);
        entry.indexInStream = static_cast<uint32_t>(third);
        entry.kind = Kind::kInObjectStream;
      } else {
        entry.offset = second;
        entry.generation = static_cast<uint16_t>(third);
        entry.kind = type == 1 ? Kind::kInUse : Kind::kFree;
      }
      xref_.define(static_cast<uint32_t>(number), entry);
    }
  }
  return true;
}
