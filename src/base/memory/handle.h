// Memory handles: blocks of up to 2 GiB whose data may move when they grow, while the handle stays the same.
//
// Any thread may make handles, and no lock is shared between them; one handle is changed by one thread at a time.
// Running out of memory reports `Error::kOutOfMemory` and leaves the handle as it was. Hold them in `OwnedHandle`.
#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

#include "base/bytes/byte_order.h"

/// Only the memory functions write these fields.
struct MemoryHandle {
  uint8_t* data = nullptr;  ///< Aligned for any type; null while the capacity is 0.
  int32_t size = 0;
  uint32_t capacity = 0;
  bool locked = false;

  /// Where a reader of the data last stood; 0 after every resize. It makes reading a pack list by index linear.
  mutable std::atomic<uint64_t> cursor = 0;
};
using Handle = MemoryHandle*;
using ConstHandle = const MemoryHandle*;

/// A new handle, filled with zeros.
bool ommNewHdl(int32_t size, Handle* handle);

/// Null is allowed.
void ommDisposeHdl(Handle handle);

/// New bytes are zero. A locked handle cannot grow beyond its capacity, a multiple of 256.
bool ommResizeHdl(Handle handle, int64_t size);

/// 0 for null.
inline int32_t ommGetHdlSize(ConstHandle handle) { return handle ? handle->size : 0; }

/// The lock is a mark that keeps the data from moving, not a lock between threads. Setting answers the old state.
inline bool ommGetHdlLock(ConstHandle handle) { return handle->locked; }
inline bool ommSetHdlLock(Handle handle, bool lock) { return std::exchange(handle->locked, lock); }

/// The data as whole elements, until the next resize; empty for null.
template <class T>
std::span<T> handleItems(Handle handle) {
  return {handle ? reinterpret_cast<T*>(handle->data) : nullptr, ommGetHdlSize(handle) / sizeof(T)};
}
template <class T>
std::span<const T> handleItems(ConstHandle handle) {
  return handleItems<const T>(const_cast<Handle>(handle));
}
inline MutableByteSpan handleBytes(Handle handle) { return handleItems<uint8_t>(handle); }
inline ByteSpan handleBytes(ConstHandle handle) { return handleItems<uint8_t>(handle); }

/// Plain blocks that know their size, filled with zeros. Disposing of null is allowed.
bool ommNewPtr(int32_t size, void** block);
void ommDisposePtr(void* block);
int32_t ommGetPtrSize(const void* block);

/// Called on the allocating thread when memory has run out (`handle` is null for a new block). True when it has freed
/// some, so that another try is worth while. There is one for the process.
using PurgeProc = bool (*)(int32_t size, Handle handle, void* context);
void ommInstallPurgeProc(PurgeProc purge, void* context);
void ommRemovePurgeProc();

/// The bytes available in memory and swap space together, and in memory alone; at most 2 GiB - 1.
int32_t ommMaxBlock();
int32_t ommFreeMem();

/// Handles need no start-up; these keep the layers' start and end alike.
inline bool ommInit() { return true; }
inline void ommExit() {}

// Editing. A source may lie in the handle that is changed.
bool ummNewHdlFromHdl(ConstHandle source, Handle* copy);
bool ummNewHdlFromPtr(const void* source, int32_t count, Handle* copy);
bool ummCopyHandle(ConstHandle source, Handle destination);
bool ummFillHdlFromPtr(const void* source, int32_t count, Handle handle);
bool ummAppendHdlToHdl(ConstHandle source, Handle destination);
bool ummAppendPtrToHdl(const void* source, int32_t count, Handle handle);
bool ummInsertBytesIntoHandle(Handle handle, int32_t offset, int32_t count, const void* source);

/// The count is cut to the end; false, with no error, for an offset outside the data.
bool ummDeleteBytesFromHandle(Handle handle, int32_t offset, int32_t count);
bool ummEqualHandle(ConstHandle a, ConstHandle b);

/// Puts `inserted` bytes, for the caller to fill, in place of the `removed` ones at `offset`. They must exist.
bool spliceHandle(Handle handle, size_t offset, size_t removed, size_t inserted);

/// Whether the bytes lie in the handle's data, and so may move with it.
bool handleHolds(ConstHandle handle, const void* bytes);

/// Owns a handle, or none.
class OwnedHandle {
 public:
  OwnedHandle() = default;
  explicit OwnedHandle(Handle handle) : handle_(handle) {}
  OwnedHandle(OwnedHandle&& other) noexcept : handle_(other.detach()) {}
  OwnedHandle& operator=(OwnedHandle&& other) noexcept {
    reset(other.detach());
    return *this;
  }
  ~OwnedHandle() { reset(); }

  /// Both give none when memory runs out.
  static OwnedHandle create(int32_t size = 0);
  static OwnedHandle copyOf(ByteSpan bytes);

  Handle get() const { return handle_; }
  operator Handle() const { return handle_; }
  int32_t size() const { return ommGetHdlSize(handle_); }
  MutableByteSpan bytes() const { return handleBytes(handle_); }
  uint8_t* data() const { return bytes().data(); }

  void reset(Handle handle = nullptr) { ommDisposeHdl(std::exchange(handle_, handle)); }
  [[nodiscard]] Handle detach() { return std::exchange(handle_, nullptr); }

  /// Empties the owner for a call to fill: `upkNewRec(pack.out())`.
  Handle* out() {
    reset();
    return &handle_;
  }

  /// Gives the handle to an out argument; false, leaving that alone, when there is none.
  bool handOut(Handle* result) {
    if (!handle_) return false;
    *result = detach();
    return true;
  }

 private:
  Handle handle_ = nullptr;
};

/// Sets or clears a handle's lock for a scope.
class [[nodiscard]] HandleLock {
 public:
  explicit HandleLock(Handle handle, bool lock = true) : handle_(handle), previous_(ommSetHdlLock(handle, lock)) {}
  HandleLock(const HandleLock&) = delete;
  HandleLock& operator=(const HandleLock&) = delete;
  ~HandleLock() { ommSetHdlLock(handle_, previous_); }

 private:
  Handle handle_;
  bool previous_;
};
