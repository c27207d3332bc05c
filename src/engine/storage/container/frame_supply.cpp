#include "engine/storage/container/frame_supply.h"

#include <sys/mman.h>

#include <cstdlib>

#include "engine/storage/container/global_cache.h"

namespace storage {
namespace {

constexpr size_t kHugePageSize = size_t{2} << 20;
/// So many come one by one: a small catalog takes little memory, and a sanitizer sees the end of each of its blocks.
constexpr size_t kSingleFrames = 1024;

static_assert(std::is_trivially_destructible_v<CacheFrame>);

}  // namespace

void FrameSupply::Free::operator()(CacheFrame* frames) const { std::free(frames); }

std::span<CacheFrame> FrameSupply::allocate() {
  const bool single = allocations_.size() < kSingleFrames;
  const size_t size = single ? sizeof(CacheFrame) : kHugePageSize;
  std::unique_ptr<CacheFrame, Free> frames(
      static_cast<CacheFrame*>(single ? std::malloc(size) : std::aligned_alloc(kHugePageSize, size)));
  if (!frames) throw std::bad_alloc();
  if (!single) madvise(frames.get(), size, MADV_HUGEPAGE);
  return {allocations_.emplace_back(std::move(frames)).get(), size / sizeof(CacheFrame)};
}

CacheFrame* FrameSupply::newFrame() {
  const std::scoped_lock guard(lock_);
  if (unused_.empty()) unused_ = allocate();
  return std::construct_at(std::exchange(unused_, unused_.subspan(1)).data());
}

}  // namespace storage
