/*
 * Allocates handles and plain blocks, and asks an installed procedure to free memory when an
 * allocation fails. A handle is a small fixed object pointing to data that `realloc` may move; a
 * plain block carries its size in a header before the data. Both kinds go through one retry loop,
 * which also checks the size. The purge slot is the only shared state here, guarded by a mutex.
 */
#include "base/memory/handle.h"

#include <cstddef>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <new>

#include "base/error/error.h"
#include "base/util/numbers.h"

namespace {

constexpr size_t kCapacityStep = 256;
// The largest size, 2 GiB - 1, rounds up to exactly this, which still fits the 32-bit capacity.
constexpr size_t kMaxCapacity = size_t{INT32_MAX} + 1;

/// Memory goes back to the system once a handle has shrunk to this fraction of its capacity.
constexpr size_t kShrinkFactor = 4;

/// Keeps the data of a plain block aligned behind its size word.
constexpr size_t kBlockHeaderSize = alignof(std::max_align_t);

constexpr int32_t kLeastFreeMemory = 600'000;

struct PurgeSlot {
  PurgeProc purge = nullptr;
  void* context = nullptr;
};
constinit std::mutex purgeMutex;
constinit PurgeSlot purgeSlot;

// The slot is copied and the mutex released before the call, so the procedure may itself allocate,
// install or remove.
bool purge(int32_t size, Handle handle) {
  std::unique_lock guard(purgeMutex);
  const PurgeSlot slot = purgeSlot;
  guard.unlock();
  return slot.purge && slot.purge(size, handle, slot.context);
}

/// Repeats an allocation for as long as the purge procedure frees something.
template <class Allocate>
bool allocateOrPurge(int64_t size, Handle handle, Allocate allocate) {
  // Comes before any attempt, so the allocations below never see a negative size.
  if (size < 0 || size > INT32_MAX) return fail(Error::kOutOfMemory);
  while (!allocate()) {
    if (!purge(static_cast<int32_t>(size), handle)) return fail(Error::kOutOfMemory);
  }
  return true;
}

// A failed `realloc` leaves the old block valid, and the fields change only after success. New
// bytes are not cleared here. A locked handle is refused, as its data could move.
bool reallocate(Handle handle, size_t wanted) {
  if (handle->locked) return false;
  const size_t capacity = std::min(roundUpTo(wanted, kCapacityStep), kMaxCapacity);
  void* data = std::realloc(handle->data, capacity);
  if (!data) return false;
  handle->data = static_cast<uint8_t*>(data);
  handle->capacity = static_cast<uint32_t>(capacity);
  return true;
}

/// Growing by half each time makes a long series of appends linear.
bool makeRoom(Handle handle, size_t size) {
  const size_t capacity = handle->capacity;
  // If the generous size cannot be had, the bare one is tried. From capacity 1024 to size 1030,
  // that is 1536 first, then 1280.
  if (size > capacity) return reallocate(handle, std::max(size, capacity + capacity / 2)) || reallocate(handle, size);
  // Capacity 4096 with size 1000 shrinks to 1024. A failure does not matter, since the larger
  // block still serves.
  if (capacity > kCapacityStep && size < capacity / kShrinkFactor) reallocate(handle, std::max(size, kCapacityStep));
  return true;
}

Handle allocateHandle(int32_t size) {
  const auto capacity = static_cast<uint32_t>(roundUpTo(static_cast<size_t>(size), kCapacityStep));
  // Size 0 gets no data block, so a null pointer is a failure only when the capacity is not 0.
  auto* data = static_cast<uint8_t*>(capacity ? std::calloc(capacity, 1) : nullptr);
  if (capacity && !data) return nullptr;
  Handle handle = new (std::nothrow) MemoryHandle{data, size, capacity};
  if (!handle) std::free(data);
  return handle;
}

/// Counts what the kernel has only lent to its caches, which the "free" figure of `sysinfo` leaves out.
int32_t availableBytes(bool withSwap) {
  constexpr int64_t kKilobyte = 1024;
  std::ifstream figures("/proc/meminfo");
  int64_t bytes = 0;
  std::string name;
  std::string unit;
  // Each line is a name, a number and the rest: "MemAvailable: 2048 kB" adds 2,097,152. If the
  // file cannot be opened, the sum stays 0.
  for (int64_t amount = 0; figures >> name >> amount && std::getline(figures, unit);) {
    if (name == "MemAvailable:" || (withSwap && name == "SwapFree:")) bytes += amount * kKilobyte;
  }
  return static_cast<int32_t>(std::min<int64_t>(bytes, INT32_MAX));
}

}  // namespace

bool ommNewHdl(int32_t size, Handle* handle) {
  *handle = nullptr;
  return allocateOrPurge(size, nullptr, [&] { return (*handle = allocateHandle(size)) != nullptr; });
}

void ommDisposeHdl(Handle handle) {
  if (!handle) return;
  std::free(handle->data);
  delete handle;
}

bool ommResizeHdl(Handle handle, int64_t size) {
  if (!handle) return fail(Error::kBadArgument);
  if (!allocateOrPurge(size, handle, [&] { return makeRoom(handle, size); })) return false;
  // Must run before the size is updated. Shrinking leaves old bytes behind, so going from 300 to
  // 100 to 200 has to clear bytes 100 to 199.
  if (size > handle->size) std::memset(handle->data + handle->size, 0, size - handle->size);
  handle->size = static_cast<int32_t>(size);
  // A position remembered for the old contents may no longer fit the new ones.
  handle->cursor.store(0, std::memory_order_relaxed);
  return true;
}

bool ommNewPtr(int32_t size, void** block) {
  void* start = nullptr;
  const auto allocate = [&] { return (start = std::calloc(kBlockHeaderSize + size, 1)) != nullptr; };
  if (!allocateOrPurge(size, nullptr, allocate)) return false;
  // The size goes at the start of the header, where ommGetPtrSize finds it by stepping back from
  // the data.
  storeValue(start, size);
  *block = static_cast<uint8_t*>(start) + kBlockHeaderSize;
  return true;
}

void ommDisposePtr(void* block) {
  if (block) std::free(static_cast<uint8_t*>(block) - kBlockHeaderSize);
}

int32_t ommGetPtrSize(const void* block) {
  return loadValue<int32_t>(static_cast<const uint8_t*>(block) - kBlockHeaderSize);
}

void ommInstallPurgeProc(PurgeProc purge, void* context) {
  const std::scoped_lock guard(purgeMutex);
  // Procedure and context change together under the mutex, so a purge never pairs one with the
  // other's predecessor.
  purgeSlot = {purge, context};
}

void ommRemovePurgeProc() { ommInstallPurgeProc(nullptr, nullptr); }

int32_t ommMaxBlock() { return availableBytes(true); }

int32_t ommFreeMem() {
  const int32_t total = ommMaxBlock();
  // Above the threshold, the answer does not fall below it: with 1,000,000 bytes in total and
  // 200,000 in memory alone, it is 600,000.
  return total <= kLeastFreeMemory ? total : std::max(availableBytes(false), kLeastFreeMemory);
}

OwnedHandle OwnedHandle::create(int32_t size) {
  OwnedHandle handle;
  // The result can be ignored, because a failure leaves null in the owner.
  ommNewHdl(size, handle.out());
  return handle;
}

OwnedHandle OwnedHandle::copyOf(ByteSpan bytes) {
  OwnedHandle handle = create();
  // Resizing takes a 64-bit size, so a span too long for a handle is refused rather than cut. An
  // empty span gives a handle of size 0, not none.
  if (!handle || !ommResizeHdl(handle, std::ssize(bytes))) return {};
  std::ranges::copy(bytes, handle.data());
  return handle;
}
