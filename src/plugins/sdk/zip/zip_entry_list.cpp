/*
 * Finds an archive's end record by searching backwards, reads the directory it points to and
 * indexes the members by name, by content and in numbered order. `AddEntry` keeps the name and
 * content tables up to date, both while reading and for members added later, and `directoryBytes`
 * turns the list back into a directory with its end record. The numbered order is made only by
 * `read`, so later members are not in it. The name tables hold views into the entries, so the name
 * of a listed entry must not change.
 */
#include "plugins/sdk/zip/zip_entry_list.h"

#include <algorithm>
#include <numeric>

#include "base/error/error.h"
#include "base/file/companions.h"
#include "interfaces/assets/asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

constexpr uint16_t kLargerNumbers = 0xFFFF;
constexpr uint32_t kLocatorSignature = 0x07064B50;
constexpr size_t kLocatorSize = 20;
/// Enough for 65,535 members with names and extra data of any usual length.
constexpr uint64_t kLargestDirectory = 256 << 20;

struct EndRecord {
  uint64_t position = 0;
  uint16_t count = 0;
  uint32_t size = 0;
  uint32_t offset = 0;
  std::string comment;
};

std::optional<std::vector<uint8_t>> readRange(ByteSource& source, uint64_t offset, uint64_t count) {
  // Compared in two steps, because the sum of offset and count could overflow. The check also
  // comes before the allocation, so a damaged length cannot ask for more memory than the source
  // has bytes.
  if (offset > source.size() || count > source.size() - offset) return std::nullopt;
  std::vector<uint8_t> bytes(count);
  return source.readAt(offset, bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

bool hasTextAt(ByteSource& source, uint64_t offset, std::string_view text) {
  const auto found = readRange(source, offset, text.size());
  return found && std::ranges::equal(*found, bytesOf(text));
}

/// The last one. Anything may follow an archive, so the search has no limit but the file's start.
std::optional<uint64_t> findEndRecord(ByteSource& archive) {
  constexpr std::string_view kSignature = "PK\5\6";
  constexpr uint64_t kFirstBlock = 64 << 10;
  constexpr uint64_t kBlock = 1 << 20;
  if (archive.size() <= zip::kEndSize) return std::nullopt;
  // No archive has it at 0, where the first member lies.
  uint64_t end = archive.size() - zip::kEndSize + 1;
  // `end` lies one past the last place where a signature may still start. Each block reads 3 bytes
  // more than that, so a signature across two blocks is found. For 100,000 bytes, `end` is 99,979
  // and the first block covers starts from 34,443; the second covers the rest down to 1.
  for (uint64_t length = kFirstBlock; end > 1; length = kBlock) {
    const uint64_t start = end - 1 > length ? end - length : 1;
    const auto block = readRange(archive, start, end - start + kSignature.size() - 1);
    if (!block) return std::nullopt;
    const std::string_view text(reinterpret_cast<const char*>(block->data()), block->size());
    if (const size_t place = text.rfind(kSignature); place != text.npos) return start + place;
    end = start;
  }
  return std::nullopt;
}

uint64_t contentKey(uint32_t crc, uint32_t size) { return uint64_t{crc} << 32 | size; }

std::optional<EndRecord> readEndRecord(ByteSource& archive) {
  const auto position = findEndRecord(archive);
  const auto bytes = position ? readRange(archive, *position, zip::kEndSize) : std::nullopt;
  if (!bytes) return std::nullopt;
  ByteReader reader(*bytes);
  // Passes over the signature, two disk numbers and the count for this disk. The braces below
  // evaluate their values in the order written, which is the order of the fields.
  reader.skip(10);
  EndRecord record{.position = *position, .count = reader.u16(), .size = reader.u32(), .offset = reader.u32()};
  // A comment that would run past the end of the data makes the whole record invalid.
  const auto comment = readRange(archive, *position + zip::kEndSize, reader.u16());
  if (!comment) return std::nullopt;
  record.comment.assign(comment->begin(), comment->end());
  return record;
}

bool needsLargerNumbers(ByteSource& archive, const EndRecord& end) {
  if (end.offset == UINT32_MAX || end.size == UINT32_MAX) return true;
  // 65,535 can also be the true number of members. Only the ZIP64 locator, which would lie in the
  // 20 bytes right before the end record, decides it.
  if (end.count != kLargerNumbers || end.position < kLocatorSize) return false;
  const auto locator = readRange(archive, end.position - kLocatorSize, sizeof kLocatorSignature);
  return locator && ByteReader(*locator).u32() == kLocatorSignature;
}

}  // namespace

bool isZipArchive(ByteSource& data) {
  constexpr uint64_t kPackerNameOffset = 608;
  constexpr uint64_t kArchiveOffset = 16768;
  constexpr std::string_view kLocal = "PK\3\4";
  // An archive without members starts with its end record and is not recognized here.
  if (data.size() <= kLocal.size()) return false;
  return hasTextAt(data, 0, kLocal) || (hasTextAt(data, 0, "MZ") && (hasTextAt(data, kPackerNameOffset, "_winzip_") ||
                                                                     hasTextAt(data, kArchiveOffset, kLocal)));
}

bool isZipArchive(IAssetAccess* asset) {
  // Most files are none, which shows at once. The second is a program that unpacks itself.
  if (!filter::startsWith(asset, "PK") && !filter::startsWith(asset, "MZ")) return false;
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> stream;
  if (FAILED(asset->OpenDataStream(StreamMode::kRead, stream.out()))) return false;
  const auto source = newStreamSource(stream);
  return source && isZipArchive(*source);
}

bool needsZip64(ByteSource& archive) {
  const auto end = readEndRecord(archive);
  // Data without an end record give false, as an ordinary archive does.
  return end && needsLargerNumbers(archive, *end);
}

std::unique_ptr<CZipEntryList> CZipEntryList::read(ByteSource& archive) {
  const auto end = readEndRecord(archive);
  if (!end || needsLargerNumbers(archive, *end) || end->offset > end->position) return nullptr;
  // Reads up to the end record rather than by the recorded size, so a wrong size does no harm and
  // members beyond the recorded count can be found.
  const auto bytes = readRange(archive, end->offset, std::min(end->position - end->offset, kLargestDirectory));
  if (!bytes) return nullptr;

  auto list = std::make_unique<CZipEntryList>();
  ByteReader reader(*bytes);
  uint64_t packedSize = 0;
  // Macs drop the upper bits of a count that is too large for its place.
  const auto hasMore = [&] { return reader.peek<uint32_t>() == zip::kCentralSignature; };
  // With 70,000 members the 16-bit count says 4,464. `left` then falls below zero and the loop
  // goes on as long as another record's signature follows. A count that is too high runs into a
  // failed read, which rejects the list.
  for (int left = end->count; left > 0 || hasMore(); --left) {
    tZipEntry entry = tZipEntry::read(reader);
    if (!reader.ok()) return nullptr;
    if (!entry.needsLargerNumbers()) packedSize += entry.compressedSize;
    list->AddEntry(std::move(entry));
  }
  // Members that do not overlap cannot together be longer than the file. Sizes that only stand for
  // a larger number were left out of the sum.
  if (packedSize > archive.size()) return nullptr;
  // Shorter names come first and equal lengths compare by bytes, so "img2.jpg" precedes
  // "img10.jpg". Names of different lengths are not in alphabetical order.
  const auto order = [&](size_t index) {
    const std::string_view name = (*list)[index].name;
    return std::pair(name.size(), name);
  };
  list->numbered_.resize(list->size());
  std::iota(list->numbered_.begin(), list->numbered_.end(), size_t{0});
  std::ranges::stable_sort(list->numbered_, {}, order);
  list->places_.resize(list->size());
  // `places_` is the inverse of `numbered_`. Members "10", "1", "2" give `numbered_` 1, 2, 0 and
  // `places_` 2, 0, 1.
  for (size_t place = 0; place < list->size(); ++place) list->places_[list->numbered_[place]] = place;
  list->comment_ = end->comment;
  list->directoryOffset_ = end->offset;
  return list;
}

std::optional<size_t> CZipEntryList::find(std::string_view name, size_t repetition) const {
  if (repetition > 0) {
    const auto repeated = repeated_.find(name);
    const bool isThere = repeated != repeated_.end() && repetition <= repeated->second.size();
    // `repeated_` starts with the second member of a name, so repetition 1 is its element 0.
    return isThere ? std::optional(repeated->second[repetition - 1]) : std::nullopt;
  }
  const auto found = byName_.find(name);
  return found == byName_.end() ? std::nullopt : std::optional(found->second);
}

size_t CZipEntryList::repetitionOf(size_t index) const {
  const auto repeated = repeated_.find(entries_[index].name);
  if (repeated == repeated_.end()) return 0;
  // The indexes ascend, as `AddEntry` appends them. If members 3, 7 and 9 share a name, the list
  // holds 7 and 9: member 9 gives 2, and member 3 gives 0.
  return static_cast<size_t>(std::ranges::upper_bound(repeated->second, index) - repeated->second.begin());
}

std::span<const size_t> CZipEntryList::findContent(uint32_t crc, uint32_t size) const {
  const auto found = byContent_.find(contentKey(crc, size));
  // The span points into the table, so it may not outlive the list, nor an `AddEntry` of the same
  // content.
  return found == byContent_.end() ? std::span<const size_t>() : found->second;
}

std::span<const size_t> CZipEntryList::nearNames(size_t index, size_t count) const {
  if (index >= places_.size()) return {};
  const size_t place = places_[index];
  // Cut off at both ends of the list. With 10 members, place 1 and a count of 3, it starts at 0
  // and holds 5 members, this one included.
  const size_t first = place - std::min(place, count);
  return std::span(numbered_).subspan(first, std::min(numbered_.size(), place + count + 1) - first);
}

uint64_t CZipEntryList::unpackedSize() const {
  uint64_t size = 0;
  // Summed in 64 bits, since members of up to 4 GB each soon exceed 32.
  for (const tZipEntry& entry : entries_) size += entry.size;
  return size;
}

std::string CZipEntryList::freeName(const std::string& wanted) {
  if (!contains(wanted)) return wanted;
  const size_t dot = wanted.rfind('.');
  // A dot counts only behind the last '/'. "dir.v1/readme" has none there, so its number goes to
  // the end of the name and not into the folder's.
  const size_t split =
      dot != wanted.npos && (wanted.rfind('/') == wanted.npos || dot > wanted.rfind('/')) ? dot : wanted.size();
  const CXString stem(wanted.substr(0, split));
  // The last number is kept for each wanted name, so many members of one name do not try all
  // numbers from the start again. Numbers given to members that were later dropped are not reused.
  uint32_t& number = lastNumbers_[wanted];
  std::string name;
  do {
    name = wanted.substr(0, split) + copyNumber(stem.view(), ++number) + wanted.substr(split);
  } while (contains(name));
  return name;
}

void CZipEntryList::AddEntry(tZipEntry entry) {
  // The tables must refer to the stored entry, not to the parameter, which ends with this call.
  // Adding at the end of a deque leaves the other entries where they are, so earlier views stay
  // valid.
  const tZipEntry& added = entries_.emplace_back(std::move(entry));
  const size_t index = entries_.size() - 1;
  // `emplace` changes nothing when the name is there already, so `byName_` keeps the first member
  // and later ones go to `repeated_`.
  if (!byName_.emplace(added.name, index).second) repeated_[added.name].push_back(index);
  // Empty files have none, and some encrypted ones.
  if (added.crc != 0) byContent_[contentKey(added.crc, added.size)].push_back(index);
}

std::vector<uint8_t> CZipEntryList::directoryBytes(uint32_t offset) const {
  ByteWriter writer;
  for (const tZipEntry& entry : entries_) entry.writeCentral(writer);
  const auto size = static_cast<uint32_t>(writer.size());
  const auto count = static_cast<uint16_t>(entries_.size());
  // The zeros are the disk numbers of an archive in one piece, and the count appears twice, for
  // this disk and for the whole. `ZipDraft::begin` accepts no member beyond 65,535, which keeps
  // added members within its 16 bits.
  writer.u32(zip::kEndSignature).u16(0).u16(0).u16(count).u16(count).u32(size).u32(offset);
  return writer.u16(static_cast<uint16_t>(comment_.size())).text(comment_).take();
}
