#include "operations/old_catalogs/version6_file.h"

#include "operations/old_catalogs/old_catalog_error.h"
#include "operations/old_catalogs/old_values.h"

namespace {

constexpr uint16_t kVersion = 11;
constexpr size_t kHeaderSize = 24;
constexpr size_t kPageCountAt = 16;
constexpr size_t kPartCountAt = 22;
constexpr size_t kPartSizesAt = 24;
constexpr int32_t kMostParts = 4090;
constexpr int32_t kNoPart = -1;
constexpr size_t kHighBitsAt = 16384;
constexpr size_t kPageListAt = 32768;
constexpr uint32_t kHighBit = 0x10000;
constexpr uint32_t kFirstPage = 9;  ///< Behind the lists.
constexpr uint32_t kMostPages = 2 * kHighBit;

/// Every page behind the lists belongs to just one part.
bool readParts(const std::vector<uint8_t>& head, ByteOrder order, std::vector<PagedPart>* parts) {
  ByteReader reader(head, order);
  reader.seek(kPageCountAt);
  const uint32_t pageCount = reader.u32();
  reader.seek(kPartCountAt);
  const uint16_t partCount = reader.u16();
  if (pageCount < kFirstPage || pageCount > kMostPages) return false;

  std::vector<bool> used(pageCount);
  uint32_t entry = 0;
  reader.seek(kPartSizesAt);
  ByteReader list(head, order);
  list.seek(kPageListAt);
  for (int32_t number = 0, found = 0; number < kMostParts && found < partCount; ++number) {
    PagedPart& part = parts->emplace_back();
    const int32_t size = reader.i32();
    if (size == kNoPart) continue;
    ++found;
    if (size < 0 || static_cast<uint32_t>(size) > pageCount - kFirstPage - entry) return false;
    for (const uint32_t end = entry + size; entry < end; ++entry) {
      const bool isHigh = (head[kHighBitsAt + entry / 8] & (0x80 >> (entry % 8))) != 0;
      const uint32_t page = list.u16() + (isHigh ? kHighBit : 0);
      if (page < kFirstPage || page >= pageCount || used[page]) return false;
      used[page] = true;
      part.pages.push_back(page);
    }
    part.end = uint64_t{part.pages.size()} * PagedFile::kPageSize;
  }
  return reader.ok() && list.ok() && entry == pageCount - kFirstPage;
}

tDb6File::NamedRecords listNamedRecords(tDb6File* catalog, int32_t number) {
  tDb6File::NamedRecords named;
  const PagedPart& part = catalog->part(number);
  tDbBlockHeader block;
  while (catalog->file.nextBlock(part, &block)) {
    if (block.isDeleted()) continue;
    const Pack record = catalog->file.loadBlock(part, block);
    if (!record) break;
    const auto name = old_values::text(record.view()["RcNm"_fcc], catalog->file.order());
    if (name) named.emplace(*name, block);
  }
  return named;
}

}  // namespace

const PagedPart& tDb6File::part(int32_t number) const {
  static const PagedPart kEmpty;
  return number >= 0 && number < std::ssize(parts) ? parts[number] : kEmpty;
}

bool db6IsCatalog(const CXString& path) { return PagedFile::hasVersion(path, kVersion, kHeaderSize); }

bool db6Open(const CXString& path, tDb6File* catalog) {
  if (!catalog->file.open(path, kVersion)) return false;
  const std::vector<uint8_t> head = catalog->file.readAt(0, size_t{kFirstPage} * PagedFile::kPageSize);
  const bool whole = head.size() == size_t{kFirstPage} * PagedFile::kPageSize;
  return (whole && readParts(head, catalog->file.order(), &catalog->parts)) || reportError(OldCatalogError::kDamaged);
}

Pack db6FindNamedRecord(tDb6File* catalog, int32_t part, std::u16string_view name) {
  auto known = catalog->named.find(part);
  if (known == catalog->named.end()) known = catalog->named.emplace(part, listNamedRecords(catalog, part)).first;
  const auto found = known->second.find(name);
  Pack record;
  if (found != known->second.end()) record = catalog->file.loadBlock(catalog->part(part), found->second);
  if (!record) fail(OldCatalogError::kDamaged);
  return record;
}

int32_t db6GetFileIndex(PackView definition, FourCC key) {
  return definition["RcFl"_fcc].getLong(key).value_or(kNoPart);
}
