/*
 * Converts between a header area and one list of page numbers per logical file, and edits those
 * lists. The area holds a length for each slot and then the entries of all files in slot order,
 * without separators, so the owner of an entry follows only from adding up the lengths before it.
 * load() and write() therefore have to walk the slots in the same order. A vacant slot stays as an
 * empty optional, which keeps the index in slots_ equal to the number of the file.
 */
#include "engine/storage/container/page_maps.h"

#include "engine/storage/io/storage_error.h"

using namespace storage;

namespace {

constexpr size_t kDirectoryAt = 24;

constexpr int32_t kWideSlots = 4093;
constexpr size_t kWideChecksumAt = kDirectoryAt + kWideSlots * sizeof(int32_t);
constexpr size_t kWideEntriesAt = kWideChecksumAt + sizeof(uint32_t);

// The lengths end at 24 + 4090 * 4 = 16384, exactly where the table of high bits begins; that
// fills the rest of the first page.
constexpr int32_t kNarrowSlots = 4090;
constexpr size_t kNarrowHighBitsAt = 16384;
constexpr size_t kNarrowEntriesAt = kPageSize;
constexpr uint32_t kNarrowHeaderPages = 9;
constexpr uint32_t kNarrowHighBit = 0x10000;

// The first entry of a byte has the highest bit: entry 10 is bit 0x20 of byte 1.
uint8_t highBitMask(size_t index) { return static_cast<uint8_t>(0x80 >> (index % 8)); }

size_t entryCapacity(Bytes area, CPageMaps::Format format) {
  return format.wideEntries ? (area.size() - kWideEntriesAt) / sizeof(uint32_t)
                            : (area.size() - kNarrowEntriesAt) / sizeof(uint16_t);
}

// In the narrow form, page 70000 is stored as 4464 with its high bit set, since 65536 + 4464 =
// 70000.
uint32_t readEntry(Bytes area, CPageMaps::Format format, size_t index) {
  if (format.wideEntries) return load<uint32_t>(&area[kWideEntriesAt + index * sizeof(uint32_t)], format.order);
  const bool high = (area[kNarrowHighBitsAt + index / 8] & highBitMask(index)) != 0;
  return load<uint16_t>(&area[kNarrowEntriesAt + index * sizeof(uint16_t)], format.order) + (high ? kNarrowHighBit : 0);
}

void writeEntry(MutableBytes area, CPageMaps::Format format, size_t index, uint32_t page) {
  if (format.wideEntries) return store(&area[kWideEntriesAt + index * sizeof(uint32_t)], page, format.order);
  store(&area[kNarrowEntriesAt + index * sizeof(uint16_t)], static_cast<uint16_t>(page), format.order);
  // Bits are set but not cleared here, so a bit left over in the area would add 65536 to the page
  // number.
  if ((page & kNarrowHighBit) != 0) area[kNarrowHighBitsAt + index / 8] |= highBitMask(index);
}

// The checksum of the directory seeds that of the entries, so one value covers both. The 24 bytes
// before the directory are outside it and can change without touching it.
uint32_t wideChecksum(Bytes area, size_t entries) {
  const uint32_t directory = checksum(area.subspan(kDirectoryAt, kWideChecksumAt - kDirectoryAt));
  return checksum(area.subspan(kWideEntriesAt, entries * sizeof(uint32_t)), directory);
}

}  // namespace

uint64_t CPageMaps::wideAreaSize(uint64_t entries) { return kWideEntriesAt + entries * sizeof(uint32_t); }

int32_t CPageMaps::slotCapacity(Format format) { return format.wideEntries ? kWideSlots : kNarrowSlots; }

uint32_t CPageMaps::headerPagesFor(uint64_t pageCount, Format format) {
  if (!format.wideEntries) return kNarrowHeaderPages;
  // Header pages need no entries themselves. With pages of 32 KB, the first one has room for 4092
  // entries, so a container of 4093 pages needs one header page and one of 4094 needs two.
  uint64_t pages = 1;
  while (pages < pageCount && wideAreaSize(pageCount - pages) > pages * kPageSize) ++pages;
  return static_cast<uint32_t>(pages);
}

size_t CPageMaps::lengthAt(int32_t slot) { return kDirectoryAt + slot * sizeof(int32_t); }

int32_t CPageMaps::countFiles(Bytes area, Format format) {
  int32_t count = 0;
  for (int32_t slot = 0; slot < slotCapacity(format); ++slot) {
    // An empty file counts too, since its length is 0 and not kVacant.
    if (storage::load<int32_t>(&area[lengthAt(slot)], format.order) != kVacant) ++count;
  }
  return count;
}

uint32_t CPageMaps::checksumIn(Bytes area, Format format) {
  return storage::load<uint32_t>(&area[kWideChecksumAt], format.order);
}

bool CPageMaps::isIntact(Bytes area, Format format, size_t entries) {
  // The capacity is checked first, because the checksum would otherwise read beyond the area.
  return !format.wideEntries ||
         (entries <= entryCapacity(area, format) && checksumIn(area, format) == wideChecksum(area, entries));
}

CLFileMap CPageMaps::entriesIn(Bytes area, Format format, size_t entries) {
  CLFileMap pages(std::min(entries, entryCapacity(area, format)));
  for (size_t index = 0; index < pages.size(); ++index) pages[index] = readEntry(area, format, index);
  return pages;
}

bool CPageMaps::load(Bytes area, Format format, int32_t fileCount) {
  clear();
  size_t entries = 0;
  // The walk ends with the last used slot that `fileCount` promises, so the vacant slots behind it
  // get no place in slots_.
  for (int32_t slot = 0, used = 0; used < fileCount; ++slot) {
    require(slot < slotCapacity(format), Fault::kBadContainer);
    const auto pages = storage::load<int32_t>(&area[lengthAt(slot)], format.order);
    std::optional<CLFileMap>& file = slots_.emplace_back();
    if (pages == kVacant) continue;
    require(pages >= 0 && entries + pages <= entryCapacity(area, format), Fault::kBadContainer);
    for (uint32_t& page : file.emplace(pages)) page = readEntry(area, format, entries++);
    ++used;
  }
  // Other code takes the free list through map() without asking whether it exists.
  require(length(kFreeList) != kVacant, Fault::kBadContainer);
  return isIntact(area, format, entries);
}

void CPageMaps::write(MutableBytes area, Format format) const {
  require(totalEntries() <= entryCapacity(area, format), Fault::kBadContainer);
  size_t entries = 0;
  for (int32_t slot = 0; slot < slotCapacity(format); ++slot) {
    // Slots beyond slotCount() give kVacant and are written as well; a zero left there would read
    // as an empty file.
    store(&area[lengthAt(slot)], length(slot), format.order);
    if (length(slot) == kVacant) continue;
    for (const uint32_t page : map(slot)) writeEntry(area, format, entries++, page);
  }
  if (format.wideEntries) store(&area[kWideChecksumAt], wideChecksum(area, entries), format.order);
}

int32_t CPageMaps::length(int32_t slot) const {
  if (slot < 0 || slot >= slotCount() || !slots_[slot]) return kVacant;
  return static_cast<int32_t>(slots_[slot]->size());
}

int32_t CPageMaps::createFile() {
  // With slots 0, 1 and 3 in use this gives 2. The search ends at slotCount() at the latest, where
  // length() says kVacant.
  int32_t slot = 0;
  while (length(slot) != kVacant) ++slot;
  if (slot == slotCount()) slots_.emplace_back();
  slots_[slot].emplace();
  return slot;
}

void CPageMaps::createFileAt(int32_t slot) {
  if (slot >= slotCount()) slots_.resize(slot + 1);
  slots_[slot].emplace();
}

void CPageMaps::deleteFile(int32_t slot) {
  // Vacant slots at the end go as well: with 0, 1 and 3 in use, deleting 3 also drops 2 and leaves
  // a slotCount() of 2.
  slots_[slot].reset();
  while (!slots_.empty() && !slots_.back()) slots_.pop_back();
}

void CPageMaps::removeEntry(size_t position, int32_t slot) { map(slot).erase(map(slot).begin() + position); }

// Several moves in a row reverse the order: a list that ends in 9, 7, 5 hands over 5, 7, 9.
void CPageMaps::movePage(int32_t from, int32_t to) {
  require(length(from) > 0 && length(to) != kVacant, Fault::kBadContainer);
  appendPage(to, map(from).back());
  map(from).pop_back();
}

std::optional<CPageMaps::Place> CPageMaps::findPage(uint32_t page) const {
  for (int32_t slot = 0; slot < slotCount(); ++slot) {
    if (!slots_[slot]) continue;
    const auto found = std::ranges::find(map(slot), page);
    if (found != map(slot).end()) return Place{slot, static_cast<size_t>(found - map(slot).begin())};
  }
  return std::nullopt;
}

int32_t CPageMaps::fileCount() const {
  return static_cast<int32_t>(std::ranges::count_if(slots_, [](const auto& file) { return file.has_value(); }));
}

uint64_t CPageMaps::totalEntries() const {
  uint64_t total = 0;
  for (const auto& file : slots_) total += file ? file->size() : 0;
  return total;
}

// The right total, no number out of range and none twice together prove that no data page is
// missing.
bool CPageMaps::verify(uint32_t headerPages, uint32_t pageCount) const {
  if (totalEntries() != pageCount - headerPages) return false;
  std::vector<bool> claimed(pageCount);
  for (const auto& file : slots_) {
    if (!file) continue;
    for (const uint32_t page : *file) {
      if (page < headerPages || page >= pageCount || claimed[page]) return false;
      claimed[page] = true;
    }
  }
  return true;
}
