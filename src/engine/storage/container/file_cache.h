// One container's share of the global cache: blocks by logical file and number, and which of them are dirty.
// Reading is safe from any thread; everything else needs the container's change lock.
#pragma once

#include "engine/storage/container/global_cache.h"

class CFileCache {
 public:
  struct Address {
    int32_t file;
    uint32_t block;
  };

  /// `everFlushed` is false for scratch storage, whose blocks are saved only when memory runs short.
  CFileCache(std::shared_ptr<CGlobalCache> global, storage::BlockStore& store, bool everFlushed);
  CFileCache(const CFileCache&) = delete;
  ~CFileCache() { discardAll(); }

  static Address addressOf(uint64_t key);
  CGlobalCache& global() const { return *global_; }

  storage::PinnedBlock pin(Address address, storage::Access access, storage::BlockCheck check);
  void flush();
  /// What may have been changed since the last flush. Some of it may be gone.
  std::vector<Address> changedAddresses();
  /// Reads a block as it would be saved.
  void copy(Address address, storage::MutableBytes bytes) { global_->copy(store_, keyOf(address), bytes); }
  /// An upper bound for the blocks that have been changed since the last flush.
  size_t changedBlocks() const { return dirtyKeys_.size(); }
  /// Forgets the pages of a logical file from `firstPage` to before `endPage`.
  void discardPages(int32_t file, uint32_t firstPage, uint32_t endPage);
  void discardAll();

 private:
  uint64_t keyOf(Address address) const;
  void sortDirtyKeys();

  const std::shared_ptr<CGlobalCache> global_;
  storage::BlockStore& store_;
  const uint64_t firstKey_;
  const bool everFlushed_;
  std::vector<uint64_t> dirtyKeys_;  ///< May name blocks that have been saved since, and name them twice.
  size_t distinctDirtyKeys_ = 0;
};
