#include "engine/storage/container/file_cache.h"

using namespace storage;

namespace {

// A key is made of the container's serial number, the logical file and the block.
constexpr int kBlockBits = 29;
constexpr int kFileBits = 12;
constexpr uint64_t kKeysPerFile = uint64_t{1} << kBlockBits;
constexpr uint64_t kKeysPerContainer = kKeysPerFile << kFileBits;

constexpr size_t kToleratedDuplicates = 65536;

std::atomic<uint64_t> nextSerial = 0;

}  // namespace

CFileCache::CFileCache(std::shared_ptr<CGlobalCache> global, BlockStore& store, bool everFlushed)
    : global_(std::move(global)),
      store_(store),
      firstKey_(nextSerial++ * kKeysPerContainer),
      everFlushed_(everFlushed) {}

uint64_t CFileCache::keyOf(Address address) const { return firstKey_ + address.file * kKeysPerFile + address.block; }

CFileCache::Address CFileCache::addressOf(uint64_t key) {
  return {static_cast<int32_t>(key % kKeysPerContainer / kKeysPerFile), static_cast<uint32_t>(key % kKeysPerFile)};
}

PinnedBlock CFileCache::pin(Address address, Access access, BlockCheck check) {
  bool newlyDirty = false;
  PinnedBlock block = global_->pin(store_, keyOf(address), access, check, newlyDirty);
  if (newlyDirty && everFlushed_) {
    dirtyKeys_.push_back(keyOf(address));
    if (dirtyKeys_.size() > 2 * distinctDirtyKeys_ + kToleratedDuplicates) sortDirtyKeys();
  }
  return block;
}

void CFileCache::sortDirtyKeys() {
  std::ranges::sort(dirtyKeys_);
  dirtyKeys_.erase(std::unique(dirtyKeys_.begin(), dirtyKeys_.end()), dirtyKeys_.end());
  distinctDirtyKeys_ = dirtyKeys_.size();
}

void CFileCache::flush() {
  sortDirtyKeys();
  for (const uint64_t key : dirtyKeys_) global_->flush(key);
  dirtyKeys_.clear();
  distinctDirtyKeys_ = 0;
}

std::vector<CFileCache::Address> CFileCache::changedAddresses() {
  sortDirtyKeys();
  std::vector<Address> addresses;
  std::ranges::transform(dirtyKeys_, std::back_inserter(addresses), addressOf);
  return addresses;
}

void CFileCache::discardPages(int32_t file, uint32_t firstPage, uint32_t endPage) {
  global_->discard(keyOf({file, firstPage * kBlocksPerPage}), keyOf({file, endPage * kBlocksPerPage}));
}

void CFileCache::discardAll() { global_->discard(firstKey_, firstKey_ + kKeysPerContainer); }
