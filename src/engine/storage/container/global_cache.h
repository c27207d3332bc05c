// The process-wide cache of container blocks, with one memory budget for all catalogs and scratch files.
// Safe to call from any thread. It is split into shards, so that readers rarely meet. What a pinned block holds is
// guarded by the lock of the structure that it belongs to.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "engine/storage/container/frame_supply.h"
#include "engine/storage/io/bytes.h"

namespace storage {

/// Where the blocks of one container come from and go to. Called with a lock of the cache held.
class BlockStore {
 public:
  virtual void loadBlock(uint64_t key, MutableBytes bytes) = 0;
  virtual void saveBlock(uint64_t key, Bytes bytes) = 0;

 protected:
  ~BlockStore() = default;
};

/// Judges a block that begins with a checksum of its other bytes, once, after it was loaded and the checksum held.
using BlockCheck = bool (*)(const uint8_t* block);

enum class Access {
  kRead,
  kWrite,
  kOverwrite,  ///< The old content does not matter and is not loaded.
};

struct CacheFrame {
  std::atomic<int32_t> pins = 0;
  BlockStore* owner = nullptr;  ///< Null while the frame holds nothing.
  uint64_t key = 0;
  CacheFrame* nextInBucket = nullptr;
  bool dirty = false;
  bool checksummed = false;
  bool recentlyUsed = false;
  alignas(8) std::array<uint8_t, kBlockSize> bytes;
};

/// Keeps a block in memory while it lives.
class PinnedBlock {
 public:
  PinnedBlock() = default;
  explicit PinnedBlock(CacheFrame* pinned) : frame_(pinned) {}
  PinnedBlock(PinnedBlock&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
  PinnedBlock& operator=(PinnedBlock&& other) noexcept {
    std::swap(frame_, other.frame_);
    return *this;
  }
  ~PinnedBlock() {
    if (frame_) frame_->pins.fetch_sub(1, std::memory_order_release);
  }

  uint8_t* data() const { return frame_->bytes.data(); }

 private:
  CacheFrame* frame_ = nullptr;
};

}  // namespace storage

class CGlobalCache {
 public:
  explicit CGlobalCache(size_t budgetBytes);

  size_t budget() const { return framesPerShard_ * kShardCount * storage::kBlockSize; }
  size_t bytesInUse(const storage::BlockStore* owner = nullptr);

  /// Finds or loads a block. With a `check`, a block that fails it or its checksum is thrown as damage, and the
  /// checksum is renewed whenever the block is saved. `newlyDirty` is set when this call made it dirty.
  storage::PinnedBlock pin(storage::BlockStore& owner, uint64_t key, storage::Access access, storage::BlockCheck check,
                           bool& newlyDirty);
  /// Reads a block as it would be saved.
  void copy(storage::BlockStore& owner, uint64_t key, storage::MutableBytes bytes);
  /// Saves the block if it is here and dirty.
  void flush(uint64_t key);
  /// Forgets the blocks with keys from `first` to before `end`, without saving them.
  void discard(uint64_t first, uint64_t end);

 private:
  static constexpr int kShardBits = 5;
  static constexpr size_t kShardCount = size_t{1} << kShardBits;

  struct alignas(64) Shard {
    std::mutex lock;
    std::vector<storage::CacheFrame*> buckets;  ///< A power of two of them.
    std::vector<storage::CacheFrame*> frames;
    std::vector<storage::CacheFrame*> vacant;
    size_t clockHand = 0;
  };

  Shard& shardOf(uint64_t key);
  /// The pointer to the frame with that key, or the null one at which such a frame is to be hung.
  static storage::CacheFrame*& linkTo(Shard& shard, uint64_t key);
  storage::CacheFrame& vacantFrame(Shard& shard);
  static void evictOne(Shard& shard);
  static void vacate(Shard& shard, storage::CacheFrame& frame);

  const size_t framesPerShard_;
  storage::FrameSupply supply_;
  std::array<Shard, kShardCount> shards_;
};

/// The cache that containers share. It lives from the first call until the last reference goes.
std::shared_ptr<CGlobalCache> acquireGlobalCache();
