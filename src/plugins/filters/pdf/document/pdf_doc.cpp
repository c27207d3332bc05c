#include "plugins/filters/pdf/document/pdf_doc.h"

#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "plugins/filters/pdf/document/parse_at.h"

using pdf_streams::kLargestStream;

namespace {

constexpr size_t kHeaderBytes = 1024;
constexpr uint64_t kSmallestFile = 5;
constexpr size_t kWindow = 32768;

}  // namespace

const PdfDictionary& PdfObject::dictionary() const {
  static const PdfDictionary kEmpty;
  return value.dictionary() ? *value.dictionary() : kEmpty;
}

bool CPDFDoc::Open(IDataStream* stream) {
  constexpr uint64_t kWorkPerByte = 10;
  constexpr uint64_t kWorkPerByteToOpen = 3;  // Most of a sound file is what its pages show.
  stream_ = CInterfacePtr<IDataStream>(stream);
  size_ = streams::size(stream).value_or(0);
  work_ = pdf_streams::WorkBudget(pdf_streams::WorkBudget::kOfSmallFile / 2 + kWorkPerByteToOpen * size_);
  if (size_ < kSmallestFile || !ReadHeader()) return false;
  isWhole_ = OpenByTables();
  if (!isWhole_) {
    work_ = pdf_streams::WorkBudget(pdf_streams::WorkBudget::kOfSmallFile / 2 + kWorkPerByteToOpen * size_);
    if (!Recover()) return false;
  }
  work_ = pdf_streams::WorkBudget(pdf_streams::WorkBudget::kOfSmallFile + kWorkPerByte * size_);
  return true;
}

bool CPDFDoc::OpenByTables() {
  xref_ = ObjectTable(mostObjects());
  if (!ReadCrossReference()) return false;
  // A file whose strings and streams stay closed still has pages.
  if (isEncrypted()) ReadEncryptDictionary();
  return LoadPageTree();
}

bool CPDFDoc::ReadHeader() {
  constexpr std::string_view kMark = "%PDF-";
  const ByteSpan head = bytesAt(0, kHeaderBytes);
  const auto mark = std::ranges::search(head, kMark);
  if (mark.empty()) return false;
  PdfParser parser(head.subspan(mark.end() - head.begin()));
  const auto major = parser.readUnsigned();
  parser.skip(1);
  const auto minor = parser.readUnsigned();
  if (!major || !minor) return false;
  auto fraction = static_cast<double>(*minor);
  while (fraction > 0.9) fraction /= 10;
  version_ = static_cast<double>(*major) + fraction;
  return true;
}

ByteSpan CPDFDoc::bytesAt(uint64_t offset, size_t count) {
  if (offset >= size_) return {};
  count = static_cast<size_t>(std::min<uint64_t>(count, size_ - offset));
  if (offset < windowStart_ || offset + count > windowStart_ + window_.size()) {
    const size_t size = std::min<uint64_t>(std::max(count, kWindow), size_ - offset);
    pdf_streams::makeRoom(window_, size - std::min(size, window_.size()), size);
    window_.resize(size);
    windowStart_ = offset;
    if (!streams::readAt(stream_, offset, window_)) window_.clear();
    if (window_.empty()) return {};
  }
  return ByteSpan(window_).subspan(offset - windowStart_, count);
}

std::optional<PdfObject> CPDFDoc::readObjectAt(uint64_t offset) {
  return parseAt(offset, [&](PdfParser& parser) -> std::optional<PdfObject> {
    const auto number = parser.readUnsigned();
    const auto generation = parser.readUnsigned();
    if (!number || !generation || *number > UINT32_MAX || *generation > UINT16_MAX || !parser.consumeWord("obj")) {
      return std::nullopt;
    }
    auto value = parser.readValue();
    if (!value) return std::nullopt;
    PdfObject object{{static_cast<uint32_t>(*number), static_cast<uint16_t>(*generation)}, *std::move(value)};
    if (object.value.dictionary() && parser.consumeWord("stream")) {
      parser.skipLineEnd();
      object.data = offset + parser.position();
    }
    return object;
  });
}

std::optional<PdfObject> CPDFDoc::GoToObject(PDFReference id) {
  if (!id || work_.left() == 0) return std::nullopt;
  const CXRefEntry entry = xref_[id.number];
  if (entry.kind == CXRefEntry::Kind::kInObjectStream) {
    const ObjectStream* container = objectStream(entry.objectStream);
    if (!container || entry.indexInStream + size_t{1} >= container->offsets.size()) return std::nullopt;
    const size_t start = container->offsets[entry.indexInStream];
    const size_t end = container->offsets[entry.indexInStream + 1];
    if (start >= end) return std::nullopt;
    PdfParser parser(ByteSpan(container->data).subspan(start, end - start));
    auto value = parser.readValue();
    if (!spendWork(parser.work()) || !value) return std::nullopt;
    return PdfObject{id, *std::move(value)};
  }
  if (entry.kind != CXRefEntry::Kind::kInUse) return std::nullopt;
  auto object = readObjectAt(entry.offset);
  if (!object || object->id != id) return std::nullopt;
  if (isEncrypted() && id != trailer_.encrypt) object->value = decrypted(object->value, id);
  return object;
}

PdfValue CPDFDoc::resolve(const PdfValue& value) {
  constexpr int32_t kMostSteps = 10;
  PdfValue found = value;
  for (int32_t step = 0; found.reference(); ++step) {
    auto object = step < kMostSteps ? GoToObject(found.reference()) : std::nullopt;
    if (!object) return {};
    found = std::move(object->value);
  }
  return found;
}

PdfDictionary CPDFDoc::resolveDictionary(const PdfValue& value) {
  const PdfValue found = resolve(value);
  return found.dictionary() ? *found.dictionary() : PdfDictionary();
}

std::optional<std::vector<double>> CPDFDoc::resolveNumbers(const PdfValue& list, size_t count) {
  const PdfValue found = resolve(list);
  if (!found.array() || found.array()->size() < count) return std::nullopt;
  std::vector<double> numbers;
  for (size_t i = 0; i < count; ++i) {
    const auto number = resolve((*found.array())[i]).number();
    if (!number) return std::nullopt;
    numbers.push_back(*number);
  }
  return numbers;
}

std::optional<CPDFRect> CPDFDoc::resolveBox(const PdfValue& corners) {
  const auto sides = resolveNumbers(corners, 4);
  if (!sides) return std::nullopt;
  const auto [left, right] = std::minmax((*sides)[0], (*sides)[2]);
  const auto [bottom, top] = std::minmax((*sides)[1], (*sides)[3]);
  return CPDFRect(left, bottom, right, top);
}

const CPDFDoc::ObjectStream* CPDFDoc::objectStream(uint32_t number) {
  constexpr size_t kMostBytesKept = 64 << 20;
  constexpr uint64_t kWorkPerObject = 8;
  if (const auto known = objectStreams_.find(number); known != objectStreams_.end()) return &known->second;
  // An object stream lies in the file itself.
  if (xref_[number].kind != CXRefEntry::Kind::kInUse) return nullptr;
  const auto object = GoToObject({number, 0});
  if (!object || !object->dictionary()["Type"].isName("ObjStm")) return nullptr;
  const auto count = object->dictionary()["N"].count();
  const auto first = object->dictionary()["First"].count();
  const auto makeRoomFor = [&](size_t bytes) {
    if (objectStreamBytes_ + bytes <= kMostBytesKept) return;
    objectStreams_.clear();
    objectStreamBytes_ = 0;
  };
  makeRoomFor(0);
  auto data = ReadStream(*object, kMostBytesKept);
  if (!data || !count || !first || *first > data->size() || *count > *first || !spendWork(kWorkPerObject * *count)) {
    return nullptr;
  }

  ObjectStream contents;
  PdfParser header(ByteSpan(*data).first(*first));
  for (uint32_t i = 0; i < *count; ++i) {
    const auto id = header.readUnsigned();
    const auto offset = header.readUnsigned();
    if (!id || !offset || *offset > data->size() - *first) break;
    contents.numbers.push_back(static_cast<uint32_t>(*id));
    contents.offsets.push_back(*first + static_cast<size_t>(*offset));
  }
  contents.offsets.push_back(data->size());
  contents.data = *std::move(data);

  makeRoomFor(contents.data.size());
  objectStreamBytes_ += contents.data.size();
  return &objectStreams_.emplace(number, std::move(contents)).first->second;
}
