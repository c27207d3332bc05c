/*
 * Reads one property set out of a stream and decodes its values on demand. Open loads the whole
 * stream, finds the section by its format id, and then reads the property list, the code page and
 * the dictionary of names, in that order, as each needs the one before. Read seeks to a property's
 * offset and parses the value from there. The ByteReader carries failure: the parsing helpers
 * invalidate it, and Read then drops the whole value.
 */
#include "plugins/sdk/compound/property_sets.h"

#include "base/bytes/byte_reader.h"
#include "base/values/stream_access.h"

namespace {

constexpr uint32_t kDictionary = 0;
constexpr uint32_t kCodePage = 1;
// Enum leaves out the ids from here on, but Read still answers for them.
constexpr uint32_t kFirstReserved = 0x80000000;
constexpr uint32_t kLongestName = 256;
// The value itself is at depth 0, so lists may open at depths 0 to 3.
constexpr int kDeepestNesting = 4;
/// Room for any document, though each item takes more memory than it does in a file.
constexpr uint32_t kMostItems = 1 << 16;

struct KnownSet {
  GUID format;
  std::u16string_view name;
};
// The document summary must stay ahead of the user-defined set: they share a name, and a search by
// name takes the first match.
constexpr KnownSet kKnownSets[] = {
    {property_set::kSummary, u"\5SummaryInformation"},
    {property_set::kDocumentSummary, u"\5DocumentSummaryInformation"},
    {property_set::kUserDefined, u"\5DocumentSummaryInformation"},
    {property_set::kImageContents, u"\5Image Contents"},
    {property_set::kGlobalInfo, u"\5Global Info"},
};

/// The numbers by which files tell the types of values.
enum class PropType : uint32_t {
  kEmpty = 0,
  kNull = 1,
  kInt16 = 2,
  kInt32 = 3,
  kFloat = 4,
  kDouble = 5,
  kBool = 11,
  kInt8 = 16,
  kUInt8 = 17,
  kUInt16 = 18,
  kUInt32 = 19,
  kInt64 = 20,
  kUInt64 = 21,
  kInt = 22,
  kUInt = 23,
  kText = 30,
  kWideText = 31,
  kTime = 64,
  kBlob = 65,
  kClipboard = 71,
  kValues = 0x100C,
  kTexts = 0x101E,
  kWideTexts = 0x101F,
};

ByteSpan readSized(ByteReader& reader) { return reader.bytes(reader.u32()); }

// The flag isUnicode stays false, so the code page of the set decides how the bytes are decoded.
CPropVariant::Text readText(ByteReader& reader) { return {readSized(reader)}; }

/// UTF-16, filled up to a multiple of four bytes.
CPropVariant::Text readWideText(ByteReader& reader) {
  // The count is in characters. Widened to 64 bits, 0x80000000 of them stay 4 GB, where 32 bits
  // would wrap to 0.
  const ByteSpan bytes = reader.bytes(uint64_t{reader.u32()} * sizeof(char16_t));
  // Three characters take six bytes, so two more are skipped. The filler may be absent at the end
  // of the data, and skipping it blindly would fail a text that is complete.
  if (bytes.size() % sizeof(uint32_t) != 0 && reader.has(sizeof(char16_t))) reader.skip(sizeof(char16_t));
  return {bytes, /*isUnicode=*/true};
}

ClipboardData readClipboard(ByteReader& reader) {
  const uint32_t size = reader.u32();
  // The size includes the tag. Anything below four would wrap around in the subtraction below.
  if (size < sizeof(int32_t)) reader.invalidate();
  const int32_t tag = reader.i32();
  return {tag, reader.ok() ? reader.bytes(size - sizeof tag) : ByteSpan()};
}

// Declared early because lists of values and single values call each other.
CPropVariant ReadValue(ByteReader& reader, int depth = 0);

/// Each item takes four bytes or more.
template <class Item, class Read>
std::vector<Item> readItems(ByteReader& reader, Read read) {
  const uint32_t count = reader.u32();
  // The count is checked against the bytes that are left before anything is stored, so a claim of
  // 0x7FFFFFFF items ends here.
  if (!reader.has(count, sizeof(uint32_t)) || count > kMostItems) reader.invalidate();
  std::vector<Item> items;
  // Stops at the first item that fails. The items read so far are returned, but the failed reader
  // makes Read discard them.
  for (uint32_t i = 0; reader.ok() && i < count; ++i) items.push_back(read());
  return items;
}

std::vector<CPropVariant> readValues(ByteReader& reader, int depth) {
  // Invalidating the reader is enough: readItems then adds nothing, and the recursion ends.
  if (depth >= kDeepestNesting) reader.invalidate();
  return readItems<CPropVariant>(reader, [&] { return ReadValue(reader, depth + 1); });
}

// Reads the type word and then the value, leaving the reader behind it, where the next item of a
// list begins.
CPropVariant ReadValue(ByteReader& reader, int depth) {
  switch (static_cast<PropType>(reader.u32())) {
    case PropType::kEmpty:
    case PropType::kNull:
      return {};
    case PropType::kInt8:
      return {int64_t{reader.i8()}};
    case PropType::kInt16:
      return {int64_t{reader.i16()}};
    case PropType::kInt:
    case PropType::kInt32:
      return {int64_t{reader.i32()}};
    case PropType::kInt64:
      return {reader.i64()};
    case PropType::kUInt8:
      return {uint64_t{reader.u8()}};
    case PropType::kUInt16:
      return {uint64_t{reader.u16()}};
    case PropType::kUInt:
    case PropType::kUInt32:
      return {uint64_t{reader.u32()}};
    case PropType::kUInt64:
      return {reader.u64()};
    case PropType::kFloat:
      return {double{reader.f32()}};
    case PropType::kDouble:
      return {reader.f64()};
    case PropType::kBool:
      // Stored as 16 bits, where any number other than zero counts as true.
      return {reader.i16() != 0};
    case PropType::kTime:
      return {FileTime{reader.u64()}};
    case PropType::kText:
      return {readText(reader)};
    case PropType::kWideText:
      return {readWideText(reader)};
    case PropType::kBlob:
      return {CPropVariant::Blob{readSized(reader)}};
    case PropType::kClipboard:
      return {readClipboard(reader)};
    case PropType::kValues:
      return {readValues(reader, depth)};
    case PropType::kTexts:
      return {readItems<CPropVariant::Text>(reader, [&] { return readText(reader); })};
    case PropType::kWideTexts:
      return {readItems<CPropVariant::Text>(reader, [&] { return readWideText(reader); })};
  }
  // The length of an unknown type is unknown too, so whatever follows it could not be found.
  reader.invalidate();
  return {};
}

/// From the start of the stream; 0 when it lacks the set.
uint32_t sectionOffset(ByteSpan stream, const GUID& format) {
  constexpr size_t kHeaderSize = 28;
  ByteReader reader(stream);
  reader.seek(kHeaderSize);
  const GUID first = reader.guid();
  const uint32_t firstOffset = reader.u32();
  if (first == format) return firstOffset;
  // Only these two share a stream.
  if (format != property_set::kDocumentSummary && format != property_set::kUserDefined) return 0;
  const GUID second = reader.guid();
  const uint32_t secondOffset = reader.u32();
  return reader.ok() && second == format ? secondOffset : 0;
}

}  // namespace

std::optional<CXString> FmtidToStreamName(const GUID& format) {
  const auto* found = std::ranges::find(kKnownSets, format, &KnownSet::format);
  return found != std::end(kKnownSets) ? std::optional<CXString>(found->name) : std::nullopt;
}

std::optional<GUID> StreamNameToFmtid(const CXString& name) {
  const auto* found = std::ranges::find(kKnownSets, name.view(), &KnownSet::name);
  return found != std::end(kKnownSets) ? std::optional(found->format) : std::nullopt;
}

std::optional<CStructPropertyStorage> CStructPropertyStorage::Open(IDataStream* stream, const GUID& format) {
  auto bytes = streams::readAll(stream);
  const uint32_t offset = bytes ? sectionOffset(*bytes, format) : 0;
  // If the stream could not be read, the offset is 0, and bytes is not dereferenced.
  if (offset == 0 || offset > bytes->size()) return std::nullopt;
  CStructPropertyStorage set;
  // The bytes move to shared memory before any span is taken. Copies of the set share them, so
  // section_ and the names stay valid in each copy.
  set.bytes_ = std::make_shared<const std::vector<uint8_t>>(*std::move(bytes));
  set.section_ = ByteSpan(*set.bytes_).subspan(offset);
  if (!set.LoadPropertyList() || !set.ReadPropertySetCodePage()) return std::nullopt;
  // The result of this step is not checked: a damaged dictionary costs names, but not the set.
  set.ReadDictionary();
  return set;
}

bool CStructPropertyStorage::LoadPropertyList() {
  ByteReader reader(section_);
  // Skips the size of the section; the bounds come from the stream instead.
  reader.skip(sizeof(uint32_t));
  const uint32_t count = reader.u32();
  // Each entry is an id and an offset, eight bytes in all, so the list must fit before it is read.
  if (!reader.has(count, 2 * sizeof(uint32_t))) return false;
  for (uint32_t i = 0; i < count && i < kMostItems; ++i) {
    const uint32_t id = reader.u32();
    // When an id comes twice, the first wins. The offset is read in either case, which keeps the
    // reader in step, and order_ gets no id that properties_ lacks.
    if (properties_.try_emplace(id, Property{reader.u32()}).second) order_.push_back(id);
  }
  return true;
}

bool CStructPropertyStorage::ReadPropertySetCodePage() {
  const auto found = properties_.find(kCodePage);
  // Without this property the set keeps the default page.
  if (found == properties_.end()) return true;
  ByteReader reader(section_);
  // Steps over the type word. The sum is done in 64 bits so that an offset near the 32-bit limit
  // does not wrap.
  reader.seek(uint64_t{found->second.offset} + sizeof(uint32_t));
  // Read as unsigned, since a page such as 65001 would be negative in a signed 16-bit number.
  codePage_ = reader.u16();
  return reader.ok() && isKnownCodePage(codePage_);
}

void CStructPropertyStorage::ReadDictionary() {
  const auto dictionary = properties_.find(kDictionary);
  if (dictionary == properties_.end()) return;
  ByteReader reader(section_);
  // The dictionary has no type word; it starts with the number of its entries.
  reader.seek(dictionary->second.offset);
  for (uint32_t left = reader.u32(); left > 0 && reader.ok(); --left) {
    // An id that is not in the list still has its name read, so that the next entry is found.
    const auto named = properties_.find(reader.u32());
    const uint32_t length = reader.u32();
    // Names found before an overlong one are kept. The limit also keeps the doubling below from
    // overflowing.
    if (length > kLongestName) return;
    // The length counts characters, which take two bytes each in the Unicode page.
    const ByteSpan name = reader.bytes(codePage_ == kUnicodePage ? 2 * length : length);
    // Only Unicode names are filled up to four bytes: three characters are six bytes and two of
    // filler.
    if (codePage_ == kUnicodePage && length % 2 != 0) reader.skip(2);
    if (named != properties_.end()) named->second.name = name;
  }
}

CPropVariant CStructPropertyStorage::Read(uint32_t id) const {
  // Answered from the page in use, so a set that does not state one still reports 1252.
  if (id == kCodePage) return {uint64_t{codePage_}};
  const auto found = properties_.find(id);
  if (found == properties_.end()) return {};
  ByteReader reader(section_);
  reader.seek(found->second.offset);
  auto value = ReadValue(reader);
  // A value that was cut short is dropped as a whole, including the items of a list that could be
  // read.
  return reader.ok() ? value : CPropVariant();
}

CPropVariant CStructPropertyStorage::Read(const CXString& name) const {
  // Decodes the names one by one and compares them exactly, case included. The map is sorted, so
  // of two properties with the same name the lower id is found.
  const auto found = std::ranges::find_if(properties_, [&](const auto& each) {
    return !each.second.name.empty() && ConvertPropertyString(codePage_, each.second.name) == name;
  });
  return found != properties_.end() ? Read(found->first) : CPropVariant();
}

std::vector<CStatPropStg> CStructPropertyStorage::Enum() const {
  std::vector<CStatPropStg> found;
  // Goes by order_ rather than the map, to keep the order of the file.
  for (const uint32_t id : order_) {
    if (id == kDictionary || id == kCodePage || id >= kFirstReserved) continue;
    found.push_back({id, ConvertPropertyString(codePage_, properties_.at(id).name)});
  }
  return found;
}
