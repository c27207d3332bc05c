// The tables and streams that say where the objects lie. They are read from the newest to the oldest, and the newest
// word on an object counts.
#include "plugins/filters/pdf/document/parse_at.h"

namespace {

using Kind = CXRefEntry::Kind;

uint64_t readField(ByteSpan row, size_t start, size_t width) {
  uint64_t value = 0;
  for (size_t i = start; i < start + width; ++i) value = value << 8 | row[i];
  return value;
}

}  // namespace

std::optional<uint64_t> CPDFDoc::findStartOfXRef() {
  constexpr uint64_t kTailBytes = 1024;
  constexpr std::string_view kMark = "startxref";
  const uint64_t start = size_ - std::min(size_, kTailBytes);
  const ByteSpan tail = bytesAt(start, kTailBytes);
  const auto mark = std::ranges::find_end(tail, kMark);
  if (mark.empty()) return std::nullopt;
  return PdfParser(tail.subspan(mark.end() - tail.begin())).readUnsigned();
}

bool CPDFDoc::ReadCrossReference() {
  std::optional<uint64_t> offset = findStartOfXRef();
  std::set<uint64_t> visited;
  for (bool isNewest = true; offset; isNewest = false) {
    CXRefTrailer trailer;
    if (!visited.insert(*offset).second || !ReadXRefSection(*offset, trailer)) return false;
    if (isNewest) trailer_ = trailer;
    if (trailer.previous == 0) return true;
    offset = trailer.previous;
  }
  return false;
}

bool CPDFDoc::ReadXRefSection(uint64_t offset, CXRefTrailer& trailer) {
  std::vector<std::pair<uint64_t, CXRefEntry>> entries;
  PdfValue dictionary;
  const bool isTable = parseAt(offset, [](PdfParser& parser) { return parser.consumeWord("xref"); });
  if (!isTable) return ReadXRefStream(offset, &trailer);
  if (!parseAt(offset, [&](PdfParser& parser) { return readXRefTable(parser, entries, dictionary); })) return false;
  for (const auto& [number, entry] : entries) define(number, entry);
  trailer = ReadTrailer(*dictionary.dictionary());
  return trailer.xrefStream == 0 || ReadXRefStream(trailer.xrefStream, nullptr);
}

bool CPDFDoc::readXRefTable(PdfParser& parser, std::vector<std::pair<uint64_t, CXRefEntry>>& entries,
                            PdfValue& trailer) {
  constexpr uint64_t kUsualEntry = 18;  // Bytes. Some programs write shorter ones, but never many.
  entries.clear();
  parser.consumeWord("xref");
  while (!parser.consumeWord("trailer")) {
    const auto first = parser.readUnsigned();
    const auto count = parser.readUnsigned();
    if (!first || !count) return false;
    for (uint64_t i = 0; i < *count; ++i) {
      const auto offset = parser.readUnsigned();
      const auto generation = parser.readUnsigned();
      const bool isInUse = parser.consumeWord("n");
      if (!offset || !generation || (!isInUse && !parser.consumeWord("f"))) return false;
      if (entries.size() >= size_ / kUsualEntry) return false;
      entries.emplace_back(*first + i, CXRefEntry{.offset = *offset,
                                                  .generation = static_cast<uint16_t>(*generation),
                                                  .kind = isInUse ? Kind::kInUse : Kind::kFree});
    }
  }
  const auto value = parser.readValue();
  trailer = value.value_or(PdfValue());
  return trailer.dictionary() != nullptr;
}

void CPDFDoc::define(uint64_t number, const CXRefEntry& entry) {
  // Files number their objects closely, and none is smaller than this, however well it is compressed.
  constexpr uint64_t kSmallestObject = 4;
  constexpr uint64_t kAlwaysTaken = 65536;
  constexpr uint64_t kMostObjects = 8'388'607;
  if (number > kMostObjects || number > std::max(size_ / kSmallestObject, kAlwaysTaken)) return;
  if (number >= xref_.GetCount()) xref_.Resize(number + 1);
  if (!xref_[number].isDefined()) xref_[number] = entry;
}

CXRefTrailer CPDFDoc::ReadTrailer(const PdfDictionary& dictionary) {
  CXRefTrailer trailer{
      .size = dictionary["Size"].count().value_or(0),
      .info = dictionary["Info"].reference(),
      .root = dictionary["Root"].reference(),
      .encrypt = dictionary["Encrypt"].reference(),
      .previous = static_cast<uint64_t>(std::max<int64_t>(dictionary["Prev"].integer().value_or(0), 0)),
      .xrefStream = dictionary["XRefStm"].count().value_or(0)};
  const PdfValue ids = resolve(dictionary["ID"]);
  for (size_t i = 0; ids.array() && i < std::min(ids.array()->size(), std::size(trailer.ids)); ++i) {
    if (const CPDFText* id = (*ids.array())[i].text()) trailer.ids[i] = *id;
  }
  return trailer;
}

bool CPDFDoc::ReadXRefStream(uint64_t offset, CXRefTrailer* trailer) {
  const auto object = readObjectAt(offset);
  if (!object || !object->dictionary()["Type"].isName("XRef")) return false;
  const auto data = ReadStream(*object);
  if (!data || !DecodeXRefStream(object->dictionary(), *data)) return false;
  if (trailer) *trailer = ReadTrailer(object->dictionary());
  return true;
}

bool CPDFDoc::DecodeXRefStream(const PdfDictionary& dictionary, ByteSpan data) {
  constexpr uint32_t kWidestField = 8;
  const PdfArray* widthValues = dictionary["W"].array();
  if (!widthValues || widthValues->empty()) return false;
  std::array<uint32_t, 3> widths{};
  for (size_t i = 0; i < std::min(widths.size(), widthValues->size()); ++i) {
    widths[i] = (*widthValues)[i].count().value_or(UINT32_MAX);
    if (widths[i] > kWidestField) return false;
  }
  const size_t rowBytes = widths[0] + widths[1] + widths[2];
  if (rowBytes == 0) return false;

  const PdfArray whole = {PdfValue(0.0), dictionary["Size"]};
  const PdfArray& sections = dictionary["Index"].array() ? *dictionary["Index"].array() : whole;
  for (size_t i = 0; i + 1 < sections.size(); i += 2) {
    const uint64_t first = sections[i].count().value_or(0);
    const uint64_t count = sections[i + 1].count().value_or(0);
    for (uint64_t number = first; number < first + count && data.size() >= rowBytes; ++number) {
      const ByteSpan row = data.first(rowBytes);
      data = data.subspan(rowBytes);
      const uint64_t type = widths[0] == 0 ? 1 : readField(row, 0, widths[0]);
      const uint64_t second = readField(row, widths[0], widths[1]);
      const uint64_t third = readField(row, widths[0] + widths[1], widths[2]);
      if (type > 2) return false;
      CXRefEntry entry;
      if (type == 2) {
        entry.objectStream = static_cast<uint32_t>(second);
        entry.indexInStream = static_cast<uint32_t>(third);
        entry.kind = Kind::kInObjectStream;
      } else {
        entry.offset = second;
        entry.generation = static_cast<uint16_t>(third);
        entry.kind = type == 1 ? Kind::kInUse : Kind::kFree;
      }
      define(number, entry);
    }
  }
  return true;
}
