/*
 * Reads the map of a resource fork once, at opening, into a flat list of entries, and leaves the
 * data in the stream until a lookup asks for them. Lookups by id, index or name differ only in the
 * test that they hand to load, which keeps the handle in the entry. Calls that take a handle find
 * its entry again by comparing handles. Replacing data works apart from this, through a reader of
 * its own on the same fork.
 */
#include "plugins/sdk/mac/mac_res_file.h"

#include <algorithm>
#include <set>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "base/values/stream_access.h"

namespace {

constexpr size_t kHeaderSize = 16;
constexpr size_t kFileRefNumInMap = 20;
constexpr size_t kReferenceSize = 12;
constexpr size_t kDataWordInReference = 4;
constexpr uint32_t kDataOffsetMask = 0x00FFFFFF;
/// The map's 16-bit offsets cannot reach further.
constexpr uint64_t kLongestMap = 1 << 20;
constexpr int16_t kFirstFreeID = 128;

}  // namespace

bool CMacResFile::Open(IAssetAccess* asset, StreamMode mode) {
  const ErrorSilencer silence;
  CInterfacePtr<IDataStream> fork;
  if (FAILED(asset->OpenForkStream(mode, fork.out())) || !OpenStream(fork, mode)) return false;
  asset_ = asset;
  return true;
}

bool CMacResFile::OpenStream(IDataStream* fork, StreamMode mode) {
  // The caller may pass the very stream that this reader holds, and Close could drop the last
  // reference to it.
  const CInterfacePtr<IDataStream> kept = fork;
  Close();
  const ErrorSilencer silence;
  std::array<uint8_t, kHeaderSize> bytes{};
  if (!fork || mode != StreamMode::kRead || !streams::readAt(fork, 0, bytes)) return false;

  ByteReader header(bytes, ByteOrder::kBig);
  dataStart_ = header.u32();
  const uint32_t mapStart = header.u32();
  forkSize_ = streams::size(fork).value_or(0);
  if (mapStart >= forkSize_) return false;
  // The map is read from its start to the end of the fork, up to the limit; the lengths in the
  // header go unread.
  auto map = streams::readRange(fork, mapStart, std::min(forkSize_ - mapStart, kLongestMap));
  // A map that fails halfway has already filled some entries, which Close throws away.
  if (!map || !loadMap(*map)) {
    Close();
    return false;
  }
  map_ = std::move(*map);
  // Set last, because IsOpen goes by the stream alone.
  stream_ = kept;
  return true;
}

bool CMacResFile::loadMap(ByteSpan map) {
  ByteReader reader(map, ByteOrder::kBig);
  reader.seek(kFileRefNumInMap);
  fileRefNum_ = reader.i16();
  reader.skip(sizeof(uint16_t));  // The file's attributes.
  const size_t typeList = reader.u16();
  const size_t nameList = reader.u16();
  // Counts are stored less one, so that 0xFFFF, read as -1, means none.
  const int32_t typeCount = reader.i16() + 1;
  if (typeCount < 0 || !reader.seek(typeList + sizeof(uint16_t))) return false;

  for (int32_t i = 0; i < typeCount; ++i) {
    const FourCC type = reader.u32();
    const int32_t count = reader.i16() + 1;
    // A second reader follows the references, while the first stays in the list of types.
    ByteReader references(map, ByteOrder::kBig);
    references.seek(typeList + reader.u16());
    // Types whose lists overlap could otherwise claim far more entries than the map holds.
    if (!reader.ok() || count < 0 || entries_.size() + count > map.size() / kReferenceSize) return false;
    types_.push_back(type);

    for (int32_t k = 0; k < count; ++k) {
      // The place is noted before the fields are read, since ReplaceFirst later patches the
      // reference there.
      Entry entry{.info = {}, .placeInMap = references.position()};
      entry.info.type = type;
      entry.info.id = references.i16();
      const int16_t nameOffset = references.i16();
      // One word holds both: 0x20000100 gives the attributes 0x20 and the offset 0x100.
      const uint32_t word = references.u32();
      entry.info.attributes = static_cast<uint8_t>(word >> 24);
      entry.info.dataOffset = word & kDataOffsetMask;
      if (!references.skip(sizeof(uint32_t))) return false;
      // A negative offset marks a resource without a name. Otherwise a length byte stands there,
      // followed by that many characters.
      if (nameOffset >= 0) {
        ByteReader name(map);
        name.seek(nameList + nameOffset);
        entry.info.name = name.text(name.u8());
        if (!name.ok()) return false;
      }
      entries_.push_back(std::move(entry));
    }
  }
  return true;
}

// A closed reader sets the count to zero and answers false.
bool CMacResFile::CountTypes(int16_t* count) const {
  *count = static_cast<int16_t>(types_.size());
  return IsOpen();
}

bool CMacResFile::GetIndType(int16_t index, FourCC* type) const {
  // Indexes count from zero, not from one as in the Macintosh Resource Manager.
  if (index < 0 || index >= std::ssize(types_)) return false;
  *type = types_[index];
  return true;
}

bool CMacResFile::CountResources(FourCC type, int16_t* count) const {
  *count = static_cast<int16_t>(std::ranges::count(entries_, type, [](const Entry& entry) { return entry.info.type; }));
  return IsOpen();
}

// Takes the first match in map order and goes no further, even when its data cannot be read. A
// second request gets the same handle; once that was detached, the data are read anew.
bool CMacResFile::load(const std::function<bool(const ResourceInfo&)>& matches, Handle* data) {
  for (Entry& entry : entries_) {
    if (!matches(entry.info)) continue;
    if (!entry.data && !ReadResourceData(entry.info, entry.data.out())) return false;
    *data = entry.data;
    return true;
  }
  return false;
}

bool CMacResFile::GetResource(FourCC type, int16_t id, Handle* data) {
  return load([&](const ResourceInfo& info) { return info.type == type && info.id == id; }, data);
}

bool CMacResFile::GetIndResource(FourCC type, int16_t index, Handle* data) {
  int32_t seen = 0;
  // The counter moves only for entries of the type, as the comparison before it must hold first.
  // For types A, B, A and index 1, the third entry matches.
  return load([&](const ResourceInfo& info) { return info.type == type && seen++ == index; }, data);
}

bool CMacResFile::GetNamedResource(FourCC type, std::string_view name, Handle* data) {
  // Resources without a name keep an empty one, so an empty request would match the first of
  // those.
  return !name.empty() && load([&](const ResourceInfo& info) { return info.type == type && info.name == name; }, data);
}

std::optional<CMacResFile::DataRange> CMacResFile::locate(const ResourceInfo& resource) const {
  // Widened to 64 bits before adding, so that the sum of two large offsets cannot wrap. With the
  // data area at 256 and an offset of 100, the length stands at 356 and the data begin at 360.
  const uint64_t start = uint64_t{dataStart_} + resource.dataOffset;
  std::array<uint8_t, sizeof(uint32_t)> word{};
  if (!IsOpen() || !streams::readAt(stream_, start, word)) return std::nullopt;
  const auto length = loadValue<int32_t>(word.data(), ByteOrder::kBig);
  // Checked before anybody allocates by this length, which comes from the file.
  if (length < 0 || start + word.size() + length > forkSize_) return std::nullopt;
  return DataRange{start + word.size(), static_cast<uint32_t>(length)};
}

// Leaves the entries alone, so each successful call makes another handle; load is what keeps one.
bool CMacResFile::ReadResourceData(const ResourceInfo& resource, Handle* data) const {
  const ErrorSilencer silence;
  const auto range = locate(resource);
  OwnedHandle bytes = range ? OwnedHandle::create(range->length) : OwnedHandle();
  return bytes && streams::readAt(stream_, range->start, bytes.bytes()) && bytes.handOut(data);
}

std::vector<uint8_t> CMacResFile::ReadStart(const std::function<bool(const ResourceInfo&)>& matches,
                                            size_t limit) const {
  const ErrorSilencer silence;
  const auto entry = std::ranges::find_if(entries_, matches, &Entry::info);
  const auto range = entry != entries_.end() ? locate(entry->info) : std::nullopt;
  if (!range) return {};
  return streams::readRange(stream_, range->start, std::min<uint64_t>(range->length, limit))
      .value_or(std::vector<uint8_t>());
}

size_t CMacResFile::ownerOf(Handle data) const {
  // Entries not yet loaded hold a null handle, and a search for null would find the first of them.
  if (!data) return entries_.size();
  return std::ranges::find(entries_, data, [](const Entry& entry) { return entry.data.get(); }) - entries_.begin();
}

bool CMacResFile::ReleaseResource(Handle data) {
  // The entry lets go before the handle is disposed of, or it would keep a dead one. A handle that
  // no entry owns is left alone.
  if (!DetachResource(data)) return false;
  ommDisposeHdl(data);
  return true;
}

bool CMacResFile::DetachResource(Handle data) {
  const size_t owner = ownerOf(data);
  return owner < entries_.size() && entries_[owner].data.detach() == data;
}

bool CMacResFile::GetResInfo(Handle data, ResourceInfo* info) const {
  const size_t owner = ownerOf(data);
  if (owner == entries_.size()) return false;
  *info = entries_[owner].info;
  return true;
}

bool CMacResFile::GetResAttrs(Handle data, int16_t* attributes) const {
  ResourceInfo info;
  if (!GetResInfo(data, &info)) return false;
  *attributes = info.attributes;
  return true;
}

bool CMacResFile::GetResourceSize(Handle data, int32_t* size) const {
  if (ownerOf(data) == entries_.size()) return false;
  *size = ommGetHdlSize(data);
  return true;
}

// With 128, 129 and 131 in use, the answer is 130. The same id under another type doesn't count.
bool CMacResFile::UniqueID(FourCC type, int16_t* id) const {
  std::set<int16_t> used;
  for (const Entry& entry : entries_) {
    if (entry.info.type == type) used.insert(entry.info.id);
  }
  *id = kFirstFreeID;
  while (*id < INT16_MAX && used.contains(*id)) ++*id;
  return IsOpen();
}

bool CMacResFile::GetFileRefNum(int16_t* number) const {
  *number = fileRefNum_;
  return IsOpen();
}

// A visitor that stops early has not failed: the answer tells only whether the reader is open.
bool CMacResFile::ForEachResource(const std::function<bool(const ResourceInfo&)>& visit) const {
  for (const Entry& entry : entries_) {
    if (!visit(entry.info)) break;
  }
  return IsOpen();
}

bool CMacResFile::ReplaceFirst(IDataStream* fork, FourCC type, ByteSpan data) {
  CMacResFile file;
  if (!file.OpenStream(fork)) return false;
  const auto entry = std::ranges::find(file.entries_, type, [](const Entry& each) { return each.info.type; });
  // The new data go to the end of the fork, and a reference has 24 bits for their offset. A data
  // area said to start beyond the end makes the difference wrap to a huge number, which the same
  // test refuses.
  const uint64_t offset = file.forkSize_ - file.dataStart_;
  if (entry == file.entries_.end() || offset > kDataOffsetMask || data.size() > kDataOffsetMask) return false;

  // With the data area at 256, a fork of 1000 bytes and 50 new ones, the offset is 744 and the
  // length 744 + 4 + 50 = 798. The new map then starts at 1054, right behind the data.
  const auto dataLength = static_cast<uint32_t>(offset + sizeof(uint32_t) + data.size());
  ByteWriter header(ByteOrder::kBig);
  header.u32(file.dataStart_).u32(file.dataStart_ + dataLength).u32(dataLength);
  header.u32(static_cast<uint32_t>(file.map_.size()));

  // A map begins with a copy of the fork's header, which must agree with the new one.
  std::ranges::copy(header.view(), file.map_.begin());
  storeValue(file.map_.data() + entry->placeInMap + kDataWordInReference,
             uint32_t{entry->info.attributes} << 24 | static_cast<uint32_t>(offset), ByteOrder::kBig);
  ByteWriter tail(ByteOrder::kBig);
  tail.u32(static_cast<uint32_t>(data.size())).bytes(data).bytes(file.map_);

  const auto commit = [&](uint64_t position, ByteSpan bytes) {
    // The flush ends each step, so that the tail is handed on before the header is touched. The
    // old data and map stay behind, and the fork grows with every call.
    return SUCCEEDED(fork->setPosition(position)) && streams::write(fork, bytes) && SUCCEEDED(fork->flush());
  };
  return commit(file.forkSize_, tail.view()) && commit(0, header.view());
}

bool CMacResMgr::OpenResFile(IAssetAccess* asset, StreamMode mode) {
  CMacResFile next;
  if (!next.Open(asset, mode)) return false;
  // Replacing the former file also gives up the handles that it still owns.
  current_ = std::move(next);
  return true;
}

bool CMacResMgr::OpenResStream(IDataStream* fork, StreamMode mode) {
  CMacResFile next;
  if (!next.OpenStream(fork, mode)) return false;
  current_ = std::move(next);
  return true;
}
