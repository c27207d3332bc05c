// Opens a file whose table of objects is missing or damaged, by looking for the objects themselves.
#include "plugins/filters/pdf/document/parse_at.h"

namespace {

/// Calls `use` with the position of each such word.
template <class Use>
void forEachWord(ByteSpan bytes, std::string_view word, Use use) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  for (size_t at = text.find(word); at != std::string_view::npos; at = text.find(word, at + word.size())) use(at);
}

/// The number that stands before `end`, which becomes its start.
std::optional<uint64_t> takeNumberBefore(ByteSpan bytes, size_t& end) {
  while (end > 0 && pdf_syntax::isBlank(bytes[end - 1])) --end;
  const size_t last = end;
  while (end > 0 && bytes[end - 1] >= '0' && bytes[end - 1] <= '9') --end;
  return PdfParser(bytes.subspan(end, last - end)).readUnsigned();
}

}  // namespace

std::vector<CPDFDoc::FoundObject> CPDFDoc::findObjects() {
  constexpr size_t kBlock = 32000;
  constexpr size_t kOverlap = 100;  // Longer than what is looked for.
  constexpr uint64_t kWorkPerBlock = kBlock / 4;
  std::vector<FoundObject> found;
  for (uint64_t start = 0; start < size_ && spendWork(kWorkPerBlock); start += kBlock) {
    const ByteSpan bytes = bytesAt(start, kBlock + kOverlap);
    forEachWord(bytes, "trailer", [&](size_t at) { found.push_back({{}, start + at}); });
    forEachWord(bytes, "obj", [&](size_t at) {
      const auto generation = takeNumberBefore(bytes, at);
      const auto number = generation ? takeNumberBefore(bytes, at) : std::nullopt;
      if (!number || *number == 0 || *number > UINT32_MAX || *generation > UINT16_MAX) return;
      if (at == 0 && start > 0) return;  // The number may begin in the block before, which has found it.
      found.push_back({{static_cast<uint32_t>(*number), static_cast<uint16_t>(*generation)}, start + at});
    });
  }
  std::ranges::sort(found, std::greater(), &FoundObject::offset);
  return found;
}

void CPDFDoc::takeTrailer(const PdfValue& dictionary) {
  if (!trailer_.root && dictionary.dictionary()) trailer_ = ReadTrailer(*dictionary.dictionary());
}

bool CPDFDoc::Recover() {
  const std::vector<FoundObject> found = findObjects();
  xref_ = ObjectTable(mostObjects());
  trailer_ = {};
  pages_.clear();
  objectStreams_.clear();
  objectStreamBytes_ = 0;
  for (const auto& [id, offset] : found) {
    if (id) xref_.define(id.number, {.offset = offset, .generation = id.generation, .kind = CXRefEntry::Kind::kInUse});
  }

  std::vector<uint32_t> containers;
  PDFReference catalog;
  for (const auto& [id, offset] : found) {
    if (!spendWork(1)) return false;
    if (!id) {
      takeTrailer(parseAt(offset, [](PdfParser& parser) {
                    parser.consumeWord("trailer");
                    return parser.readValue();
                  }).value_or(PdfValue()));
    } else if (const auto object = readObjectAt(offset)) {
      const PdfValue& type = object->dictionary()["Type"];
      if (type.isName("XRef")) takeTrailer(object->value);
      if (type.isName("ObjStm")) containers.push_back(id.number);
      if (type.isName("Catalog") && !catalog) catalog = id;
    }
  }
  if (isEncrypted()) ReadEncryptDictionary();
  for (const uint32_t container : containers) {
    const ObjectStream* contents = objectStream(container);
    const std::vector<uint32_t> numbers = contents ? contents->numbers : std::vector<uint32_t>();
    for (uint32_t i = 0; i < numbers.size(); ++i) {
      xref_.define(numbers[i],
                   {.objectStream = container, .indexInStream = i, .kind = CXRefEntry::Kind::kInObjectStream});
      if (trailer_.root || catalog) continue;
      const PDFReference id{numbers[i], 0};
      if (resolveDictionary(id)["Type"].isName("Catalog")) catalog = id;
    }
  }
  if (!trailer_.root) trailer_.root = catalog;
  return LoadPageTree() || !pages_.empty();
}
