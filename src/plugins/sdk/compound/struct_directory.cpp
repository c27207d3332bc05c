#include "plugins/sdk/compound/struct_directory.h"

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/values/stream_access.h"

namespace {

constexpr size_t kNameUnits = 32;

/// The order in which a storage keeps its children: short names first.
std::weak_ordering order(const CXString& upperA, const CXString& upperB) {
  if (upperA.length() != upperB.length()) return upperA.length() <=> upperB.length();
  return upperA <=> upperB;
}

CXString inUpperCase(CXString name) {
  name.toUpper();
  return name;
}

}  // namespace

tStructEntry tStructEntry::readFrom(ByteSpan bytes) {
  ByteReader reader(bytes);
  tStructEntry entry;
  const std::u16string name = reader.utf16(kNameUnits);
  entry.name = name.substr(0, name.find(u'\0'));
  reader.skip(2);
  entry.type = static_cast<StructEntryType>(reader.u8());
  reader.skip(1);
  entry.left = reader.u32();
  entry.right = reader.u32();
  entry.child = reader.u32();
  entry.classID = reader.guid();
  reader.skip(4);
  entry.created = reader.u64();
  entry.modified = reader.u64();
  entry.startSector = reader.u32();
  entry.size = reader.u32();
  return entry;
}

void tStructEntry::writeTo(ByteWriter& writer) const {
  const size_t start = writer.size();
  const auto nameBytes = static_cast<uint16_t>(name.isEmpty() ? 0 : 2 * (name.length() + 1));
  writer.utf16(name).zeros(2 * (kNameUnits - name.length())).u16(nameBytes).u8(static_cast<uint8_t>(type)).u8(0);
  writer.u32(left).u32(right).u32(child).guid(classID).u32(0).u64(created).u64(modified).u32(startSector).u32(size);
  writer.zeros(start + kSize - writer.size());
}

bool CStructDirectory::Init(std::shared_ptr<const CBAT> table, const tStructHeader& header, bool writable) {
  const auto sectors = table ? table->ChainLength(header.firstDirectorySector) : std::nullopt;
  if (!sectors) return false;
  stream_ = CStructStream::Create(table, header.firstDirectorySector, *sectors * header.sectorSize(), writable);
  auto bytes = stream_ ? streams::readAll(stream_) : std::nullopt;
  if (!bytes) return false;
  bytes_ = *std::move(bytes);
  return true;
}

std::optional<tStructEntry> CStructDirectory::ReadEntry(uint32_t index) const {
  if (index >= bytes_.size() / tStructEntry::kSize) return std::nullopt;
  const auto entry = tStructEntry::readFrom(ByteSpan(bytes_).subspan(index * tStructEntry::kSize, tStructEntry::kSize));
  return entry.type == StructEntryType::kEmpty ? std::nullopt : std::optional(entry);
}

bool CStructDirectory::WriteClass(uint32_t index, const CLSID& classID) {
  if (!ReadEntry(index)) return false;
  ByteWriter id;
  id.guid(classID);
  const size_t offset = index * tStructEntry::kSize + tStructEntry::kClassOffset;
  if (FAILED(stream_->setPosition(offset)) || !streams::write(stream_, id.view())) return false;
  std::ranges::copy(id.view(), bytes_.begin() + static_cast<ptrdiff_t>(offset));
  return true;
}

std::optional<uint32_t> CStructDirectory::FindChild(uint32_t storage, const CXString& name) const {
  const auto entry = ReadEntry(storage);
  return entry && entry->isStorage() ? FindInTree(inUpperCase(name), entry->child) : std::nullopt;
}

std::optional<uint32_t> CStructDirectory::FindInTree(const CXString& upperName, uint32_t index) const {
  for (size_t steps = bytes_.size() / tStructEntry::kSize; steps > 0; --steps) {
    const auto entry = ReadEntry(index);
    if (!entry) return std::nullopt;
    const auto place = order(inUpperCase(entry->name), upperName);
    if (place == 0) return index;
    index = place < 0 ? entry->right : entry->left;
  }
  return std::nullopt;
}
