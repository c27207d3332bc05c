#include "engine/tables/space_check.h"

#include <algorithm>

#include "engine/storage/container/container.h"
#include "engine/storage/io/guarded.h"
#include "engine/storage/physical_file.h"
#include "engine/storage/temp_file.h"
#include "engine/tables/table_error.h"

namespace {

constexpr int64_t kKilobyte = 1024;
/// A write may add a page to every logical file, and this many more.
constexpr int32_t kSparePages = 16;
/// Few of its logical files need another page at once.
constexpr int32_t kPagesOfAWrite = 8;
constexpr uint32_t kPlentyOfBytes = 1u << 30;
constexpr int32_t kWritesOnTrust = 64;

}  // namespace

int64_t maxCatalogSize(int32_t formatVersion) {
  constexpr int64_t kLargestCatalog = 0xFFFEC00000;
  constexpr int64_t kLargestOldCatalog = 0xFEBFFFFF;
  return formatVersion >= kCurrentFormatVersion ? kLargestCatalog : kLargestOldCatalog;
}

bool SpaceCheck::checkFreeSpace(const TableContext& table) {
  if (writesOnTrust_ > 0) {
    --writesOnTrust_;
    return true;
  }
  int32_t pageSize = 0;
  int32_t logicalFiles = 0;
  int32_t freeKilobytes = 0;
  if (FAILED(table.container->getPageSize(&pageSize)) || FAILED(table.container->getLogicalFileCount(&logicalFiles)) ||
      FAILED(table.physicalFile->getFreeSpace(&freeKilobytes))) {
    return false;
  }
  const int64_t growth = int64_t{logicalFiles + kSparePages} * pageSize - freeKilobytes * kKilobyte;
  // Also without growth, since the earlier writes must still get into the journal.
  int64_t spare = 0;
  if (FAILED(table.physicalFile->getSpareVolumeSpace(&spare)) || (growth > 0 && !table.tempFile.checkFreeSpace())) {
    return false;
  }
  spare -= std::max<int64_t>(growth, 0);
  if (spare < 0) return fail(TableError::kDiskFull);
  if (spare >= kPlentyOfBytes) writesOnTrust_ = kWritesOnTrust;
  return true;
}

bool SpaceCheck::claimRoom(const TableContext& table) {
  return SUCCEEDED(
      storage::guarded([&] { table.container->physicalFile().container().claimFreePages(kPagesOfAWrite); }));
}

bool SpaceCheck::checkSizeLimit(const TableContext& table) {
  int64_t size = 0;
  if (FAILED(table.physicalFile->getFileSize(&size))) return false;
  return size <= maxCatalogSize(table.formatVersion) || reportError(TableError::kCatalogTooLarge, table.fileName());
}
