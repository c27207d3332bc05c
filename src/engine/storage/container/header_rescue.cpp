#include "engine/storage/container/header_rescue.h"

#include "engine/storage/container/container_kind.h"
#include "engine/storage/container/safety_copy.h"
#include "engine/storage/container/super_page.h"
#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

using Area = std::vector<uint8_t>;
using Format = CPageMaps::Format;
using Rescued = std::optional<RescuedHeader>;

constexpr Format kFormats[] = {
    {std::endian::native, true}, {std::endian::native, false}, {kForeignOrder, true}, {kForeignOrder, false}};

/// What the header says about itself, whether or not that is true.
Format statedFormat(const Area& area) {
  constexpr size_t kVersionAt = 4, kPageSizeAt = 12;
  const bool foreign = load<uint32_t>(&area[kPageSizeAt], kForeignOrder) == kPageSize;
  const Format wide{foreign ? kForeignOrder : std::endian::native, true};
  const auto version = load<uint16_t>(&area[kVersionAt], wide.order);
  const bool isOld = version == kOldFormatVersion || version == kBackupFormatVersion;
  const bool hasChecksum = CPageMaps::checksumIn(area, wide) != 0;
  return {wide.order, !isOld && (version == kCurrentFormatVersion || hasChecksum)};
}

/// The area never shrinks, so it may have more pages than the container needs now.
uint32_t statedHeaderPages(const Area& area, Format format, uint64_t pages) {
  constexpr size_t kAreaSizeAt = 8;
  const uint32_t least = CPageMaps::headerPagesFor(pages, format);
  const auto size = load<uint32_t>(&area[kAreaSizeAt], format.order);
  return format.wideEntries && size % kPageSize == 0 && size / kPageSize < pages ? std::max(least, size / kPageSize)
                                                                                 : least;
}

Area readArea(const JournaledFile& file) {
  const uint64_t pages = file.size() / kPageSize;
  const uint64_t mostPages = std::max(CPageMaps::headerPagesFor(pages, {.wideEntries = true}),
                                      CPageMaps::headerPagesFor(pages, {.wideEntries = false}));
  Area area(mostPages * kPageSize);
  file.read(0, area);
  return area;
}

uint32_t lowestPage(const CPageMaps& maps) {
  uint32_t lowest = UINT32_MAX;
  for (int32_t slot = 0; slot < maps.slotCount(); ++slot) {
    if (maps.length(slot) > 0) lowest = std::min(lowest, *std::ranges::min_element(maps.map(slot)));
  }
  return lowest;
}

std::optional<CPageMaps> loadMaps(const Area& area, Format format) {
  CPageMaps maps;
  try {
    maps.load(area, format, CPageMaps::countFiles(area, format));
  } catch (const StorageError&) {
    return std::nullopt;
  }
  return maps;
}

/// The maps in the area, if they list every page behind the header once.
Rescued readMaps(const Area& area, Format format) {
  std::optional<CPageMaps> maps = loadMaps(area, format);
  if (!maps || maps->totalEntries() == 0) return std::nullopt;
  const uint32_t headerPages = lowestPage(*maps);
  const uint64_t pageCount = headerPages + maps->totalEntries();
  if (headerPages == 0 || pageCount > UINT32_MAX || !maps->verify(headerPages, static_cast<uint32_t>(pageCount))) {
    return std::nullopt;
  }
  return RescuedHeader{format, headerPages, std::move(*maps)};
}

Rescued readCheckedMaps(const Area& area, Format format) {
  Rescued header = readMaps(area, format);
  return header && CPageMaps::isIntact(area, format, header->maps.totalEntries()) ? std::move(header) : std::nullopt;
}

/// No single wrong byte leaves the maps complete in a file of that size.
Rescued readCompleteMaps(const Area& area, Format format, uint64_t pages) {
  Rescued header = readMaps(area, format);
  return header && header->headerPages + header->maps.totalEntries() == pages ? std::move(header) : std::nullopt;
}

/// An area with blocks from different moments can list every page once, and yet give the files each other's pages. The
/// definitions begin with a record, and each of these with its own offset.
bool leadsToDefinitions(const JournaledFile& file, const RescuedHeader& header) {
  constexpr uint32_t kFirstRecordAt = 20;
  if (header.maps.length(CSuperPage::kDefinitionsFile) <= 0) return true;
  std::array<uint8_t, sizeof(uint32_t)> offset;
  file.read(uint64_t{header.maps.map(CSuperPage::kDefinitionsFile).front()} * kPageSize + kFirstRecordAt, offset);
  return load<uint32_t>(offset.data(), header.format.order) == kFirstRecordAt;
}

/// The copy may be older than the area, so it only stands in for a block that it makes right.
Rescued mendFromCopy(const Area& area, const Area& copy) {
  constexpr int kMostAttempts = 32;
  int attempts = 0;
  for (size_t at = 0; at + kBlockSize <= std::min(area.size(), copy.size()); at += kBlockSize) {
    if (std::memcmp(&area[at], &copy[at], kBlockSize) == 0) continue;
    if (++attempts > kMostAttempts) break;
    Area mended = area;
    std::memcpy(&mended[at], &copy[at], kBlockSize);
    for (const Format format : kFormats) {
      if (Rescued header = readCheckedMaps(mended, format)) return header;
    }
  }
  return std::nullopt;
}

/// Together the lengths make up the file, which leaves one possible length for each slot.
Rescued mendLength(const Area& area, Format format, uint64_t pages) {
  const auto entries = static_cast<int64_t>(pages - statedHeaderPages(area, format, pages));
  const int32_t slots = CPageMaps::slotCapacity(format);
  const auto lengthOf = [&](int32_t slot) { return load<int32_t>(&area[CPageMaps::lengthAt(slot)], format.order); };
  int64_t total = 0;
  for (int32_t slot = 0; slot < slots; ++slot) total += std::max(lengthOf(slot), 0);

  Area mended = area;
  for (int32_t slot = 0; slot < slots; ++slot) {
    const int64_t right = entries - (total - std::max(lengthOf(slot), 0));
    if (right < 0 || right > INT32_MAX) continue;
    for (const int32_t length : {static_cast<int32_t>(right), CPageMaps::kVacant}) {
      if (length == CPageMaps::kVacant && right != 0) continue;
      store(&mended[CPageMaps::lengthAt(slot)], length, format.order);
      if (!CPageMaps::isIntact(mended, format, entries)) continue;
      if (Rescued header = readMaps(mended, format)) return header;
    }
    store(&mended[CPageMaps::lengthAt(slot)], lengthOf(slot), format.order);
  }
  return std::nullopt;
}

/// One wrong entry leaves one page that no list names, and that is the page that was meant.
Rescued mendEntry(const Area& area, Format format, uint64_t pageCount) {
  std::optional<CPageMaps> maps = loadMaps(area, format);
  const uint32_t headerPages = statedHeaderPages(area, format, pageCount);
  if (!maps || headerPages + maps->totalEntries() != pageCount) return std::nullopt;
  std::vector<uint32_t*> users(pageCount);
  std::vector<uint32_t*> suspects;
  for (int32_t slot = 0; slot < maps->slotCount(); ++slot) {
    if (maps->length(slot) == CPageMaps::kVacant) continue;
    for (uint32_t& page : maps->map(slot)) {
      const bool possible = page >= headerPages && page < pageCount;
      if (possible && !users[page]) {
        users[page] = &page;
        continue;
      }
      suspects.push_back(&page);
      if (possible) suspects.push_back(users[page]);
    }
  }
  const auto unused = std::find(users.begin() + headerPages, users.end(), nullptr);
  if (unused == users.end() || suspects.size() > 2) return std::nullopt;
  const auto meant = static_cast<uint32_t>(unused - users.begin());
  for (uint32_t* const suspect : suspects) {
    const uint32_t before = std::exchange(*suspect, meant);
    Area mended = area;
    maps->write(mended, format);
    const bool sameChecksum =
        !format.wideEntries || CPageMaps::checksumIn(mended, format) == CPageMaps::checksumIn(area, format);
    // Without a checksum, an entry that was out of range is the only certain case.
    const bool certain = format.wideEntries ? sameChecksum : suspects.size() == 1;
    if (certain && maps->verify(headerPages, static_cast<uint32_t>(pageCount))) {
      return RescuedHeader{format, headerPages, std::move(*maps)};
    }
    *suspect = before;
  }
  return std::nullopt;
}

/// Whether the area lists every page behind itself once. The lengths of the files may be lost.
bool listsEveryPage(const Area& area, Format format, uint64_t pages) {
  constexpr size_t kLeastPages = 8;
  CLFileMap list = CPageMaps::entriesIn(area, format, pages);
  list.erase(std::ranges::find(list, 0u), list.end());
  if (list.size() < kLeastPages || list.size() >= pages) return false;
  std::ranges::sort(list);
  const uint64_t first = pages - list.size();
  for (size_t index = 0; index < list.size(); ++index) {
    if (list[index] != first + index) return false;
  }
  return true;
}

}  // namespace

std::optional<Format> findPageList(const JournaledFile& file) {
  const uint64_t pages = file.size() / kPageSize;
  if (pages < 2 || file.size() % kPageSize != 0) return std::nullopt;
  const Area area = readArea(file);
  for (const Format format : kFormats) {
    if (listsEveryPage(area, format, pages) || (format.wideEntries && readCheckedMaps(area, format))) return format;
  }
  return std::nullopt;
}

std::optional<RescuedHeader> rescueHeader(const JournaledFile& file, const PageSurvey& survey) {
  const uint64_t pages = file.size() / kPageSize;
  if (pages < 2) return std::nullopt;
  const Area area = readArea(file);
  Rescued doubtful;
  for (const Format format : kFormats) {
    if (Rescued header = readCompleteMaps(area, format, pages)) {
      if (leadsToDefinitions(file, *header)) return header;
      doubtful = std::move(header);
    }
    if (format.wideEntries) {
      if (Rescued header = readCheckedMaps(area, format)) return header;
    }
  }
  const std::optional<SafetyCopy> copy = SafetyCopy::find(file);
  if (copy) {
    if (Rescued header = mendFromCopy(area, copy->headerArea)) return header;
  }
  for (const Format format : kFormats) {
    if (format.wideEntries) {
      if (Rescued header = mendLength(area, format, pages)) return header;
    }
    if (Rescued header = mendEntry(area, format, pages)) return header;
  }

  Rescued older;
  for (const Format format : kFormats) {
    if (copy && !older) older = readCheckedMaps(copy->headerArea, format);
  }
  if (survey) {
    const Format stated = older ? older->format : statedFormat(area);
    const CPageMaps known = older ? older->maps : doubtful ? CPageMaps() : loadMaps(area, stated).value_or(CPageMaps());
    if (Rescued header = survey(file, stated.wideEntries, known)) return header;
  }
  return older ? std::move(older) : std::move(doubtful);
}

}  // namespace storage
