/*
 * Reads and writes the copy of a state mark that a container's last page can hold. Number, counter
 * and tag fill that page's final four bytes, and the checksum in its first four covers them.
 * Writing to a container renews the header first, then the last page, but only if tag and checksum
 * show that it already carries a mark.
 */
#include "engine/storage/io/state_mark.h"

#include <vector>

#include "engine/storage/io/file_system.h"
#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

constexpr size_t kNumberAtEnd = kPageSize - StateMark::kSizeAtEnd;
constexpr size_t kCounterAtEnd = kNumberAtEnd + 2, kTagAt = kNumberAtEnd + 3;
constexpr uint8_t kTag = 0xE5;

uint32_t checksumOf(Bytes page) { return checksum(page.subspan(sizeof(uint32_t))); }

}  // namespace

std::optional<StateMark> StateMark::atEndOf(Bytes lastPage) {
  if (lastPage[kTagAt] != kTag || load<uint32_t>(&lastPage[0]) != checksumOf(lastPage)) return std::nullopt;
  return StateMark{load<uint16_t>(&lastPage[kNumberAtEnd]), lastPage[kCounterAtEnd]};
}

void StateMark::writeToEndOf(MutableBytes lastPage) const {
  store(&lastPage[kNumberAtEnd], number);
  lastPage[kCounterAtEnd] = counter;
  lastPage[kTagAt] = kTag;
  // Has to come last, because the checksum covers the three values stored above.
  store(&lastPage[0], checksumOf(lastPage));
}

void StateMark::writeTo(File& container) const {
  std::array<uint8_t, kEnd> header;
  container.read(0, header);
  writeTo(header);
  container.write(0, header);

  std::vector<uint8_t> page(kPageSize);
  const uint64_t lastPageAt = container.size() - std::min<uint64_t>(container.size(), kPageSize);
  try {
    container.read(lastPageAt, page);
  } catch (const StorageError&) {
    return;  // a bad sector there must not keep the catalog from opening
  }
  if (!atEndOf(page)) return;
  container.sync();  // a crash must not leave the file like a torn copy
  writeToEndOf(page);
  container.write(lastPageAt, page);
}

}  // namespace storage
