#include "engine/storage/container/global_cache.h"

#include "engine/storage/io/storage_error.h"

using namespace storage;

namespace {

/// The system's own cache lies behind this one, so more gains little, and a program with a million records and a large
/// preview has little to spare.
constexpr size_t kSharedBudget = size_t{64} << 20;

uint32_t checksumOf(const CacheFrame& frame) { return checksum(Bytes(frame.bytes).subspan(sizeof(uint32_t))); }

void save(CacheFrame& frame) {
  if (!frame.dirty) return;
  if (frame.checksummed) store(frame.bytes.data(), checksumOf(frame));
  frame.owner->saveBlock(frame.key, frame.bytes);
  frame.dirty = false;
}

uint64_t hashOf(uint64_t key) {
  constexpr uint64_t kGoldenRatio = 0x9E3779B97F4A7C15;
  return (key ^ key >> 32) * kGoldenRatio;
}

bool isPinned(const CacheFrame& frame) { return frame.pins.load(std::memory_order_acquire) != 0; }

}  // namespace

CGlobalCache::CGlobalCache(size_t budgetBytes)
    : framesPerShard_(std::max<size_t>(1, budgetBytes / kBlockSize / kShardCount)) {
  for (Shard& shard : shards_) shard.buckets.resize(std::bit_ceil(4 * framesPerShard_));
}

CGlobalCache::Shard& CGlobalCache::shardOf(uint64_t key) { return shards_[hashOf(key) >> (64 - kShardBits)]; }

CacheFrame*& CGlobalCache::linkTo(Shard& shard, uint64_t key) {
  CacheFrame** link = &shard.buckets[hashOf(key) >> 32 & (shard.buckets.size() - 1)];
  while (*link && (*link)->key != key) link = &(*link)->nextInBucket;
  return *link;
}

size_t CGlobalCache::bytesInUse(const BlockStore* owner) {
  size_t frames = 0;
  for (Shard& shard : shards_) {
    const std::scoped_lock guard(shard.lock);
    frames += std::ranges::count_if(shard.frames, [&](const auto& frame) { return !owner || frame->owner == owner; });
  }
  return frames * kBlockSize;
}

PinnedBlock CGlobalCache::pin(BlockStore& owner, uint64_t key, Access access, BlockCheck check, bool& newlyDirty) {
  Shard& shard = shardOf(key);
  const std::scoped_lock guard(shard.lock);
  CacheFrame* frame = linkTo(shard, key);
  if (!frame) {
    frame = &vacantFrame(shard);
    if (access != Access::kOverwrite) owner.loadBlock(key, frame->bytes);
    linkTo(shard, key) = frame;
    shard.vacant.pop_back();
    frame->owner = &owner;
    frame->key = key;
    frame->dirty = frame->checksummed = false;
  }

  if (check && !frame->checksummed && access != Access::kOverwrite) {
    require(load<uint32_t>(frame->bytes.data()) == checksumOf(*frame) && check(frame->bytes.data()), Fault::kDamaged);
  }
  if (check || access != Access::kRead) frame->checksummed = check != nullptr;
  newlyDirty = access != Access::kRead && !frame->dirty;
  frame->dirty |= newlyDirty;
  frame->recentlyUsed = true;
  frame->pins.fetch_add(1, std::memory_order_relaxed);
  return PinnedBlock(frame);
}

// The frame stays last in the vacant list until it has been filled.
CacheFrame& CGlobalCache::vacantFrame(Shard& shard) {
  if (shard.vacant.empty() && shard.frames.size() >= framesPerShard_) evictOne(shard);
  if (shard.vacant.empty() || isPinned(*shard.vacant.back())) {
    shard.vacant.push_back(shard.frames.emplace_back(supply_.newFrame()));
  }
  return *shard.vacant.back();
}

// A block that cannot be saved stays, and the cache overdraws its budget if it must: failing here would break off a
// change half way, perhaps in another container. The commit meets the failure again and reports it.
void CGlobalCache::evictOne(Shard& shard) {
  bool maySave = true;
  for (size_t step = 0; step < 2 * shard.frames.size(); ++step) {
    shard.clockHand = (shard.clockHand + 1) % shard.frames.size();
    CacheFrame& frame = *shard.frames[shard.clockHand];
    if (isPinned(frame) || std::exchange(frame.recentlyUsed, false) || (frame.dirty && !maySave)) continue;
    try {
      save(frame);
      return vacate(shard, frame);
    } catch (const StorageError&) {
      maySave = false;
    }
  }
}

void CGlobalCache::vacate(Shard& shard, CacheFrame& frame) {
  CacheFrame*& link = linkTo(shard, frame.key);
  link = std::exchange(frame.nextInBucket, nullptr);
  frame.owner = nullptr;
  shard.vacant.push_back(&frame);
}

void CGlobalCache::copy(BlockStore& owner, uint64_t key, MutableBytes bytes) {
  Shard& shard = shardOf(key);
  const std::scoped_lock guard(shard.lock);
  const CacheFrame* frame = linkTo(shard, key);
  if (!frame) return owner.loadBlock(key, bytes);
  std::ranges::copy(frame->bytes, bytes.begin());
  if (frame->checksummed) store(bytes.data(), checksumOf(*frame));
}

void CGlobalCache::flush(uint64_t key) {
  Shard& shard = shardOf(key);
  const std::scoped_lock guard(shard.lock);
  if (CacheFrame* frame = linkTo(shard, key)) save(*frame);
}

void CGlobalCache::discard(uint64_t first, uint64_t end) {
  if (end - first < framesPerShard_ * kShardCount) {
    for (uint64_t key = first; key < end; ++key) {
      Shard& shard = shardOf(key);
      const std::scoped_lock guard(shard.lock);
      if (CacheFrame* frame = linkTo(shard, key)) vacate(shard, *frame);
    }
    return;
  }
  for (Shard& shard : shards_) {
    const std::scoped_lock guard(shard.lock);
    for (const auto& frame : shard.frames) {
      if (frame->owner && frame->key >= first && frame->key < end) vacate(shard, *frame);
    }
  }
}

std::shared_ptr<CGlobalCache> acquireGlobalCache() {
  static std::mutex lock;
  static std::weak_ptr<CGlobalCache> link;
  const std::scoped_lock guard(lock);
  std::shared_ptr<CGlobalCache> cache = link.lock();
  if (!cache) link = cache = std::make_shared<CGlobalCache>(kSharedBudget);
  return cache;
}
