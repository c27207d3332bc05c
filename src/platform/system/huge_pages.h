// Filling a fresh block of many megabytes costs more in page faults than in copying. No state.
#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>

namespace platform {

/// For a block that is about to be filled. Only a hint, and none for a small block.
inline void preferHugePages(void* block, size_t size) {
  constexpr uintptr_t kHugePage = 2 << 20;
  const auto address = reinterpret_cast<uintptr_t>(block);
  const uintptr_t start = (address + kHugePage - 1) / kHugePage * kHugePage;
  const uintptr_t end = (address + size) / kHugePage * kHugePage;
  if (start < end) madvise(reinterpret_cast<void*>(start), end - start, MADV_HUGEPAGE);
}

}  // namespace platform
