/*
 * Edits handle contents by resizing the block and moving the bytes behind the edit. Filling,
 * appending and inserting end in `replaceBytes`, which splices a gap of the right length and
 * copies the source into it; deleting needs the splice alone. Each edit reads the handle's size
 * afresh, because the one before may have changed it.
 */
#include <functional>
#include <vector>

#include "base/error/error.h"
#include "base/memory/handle.h"

namespace {

bool replaceBytes(Handle handle, size_t offset, size_t removed, const void* source, int32_t count) {
  if (!handle || count < 0 || (count > 0 && !source)) return fail(Error::kBadArgument);
  ByteSpan bytes(static_cast<const uint8_t*>(source), count);
  std::vector<uint8_t> setAside;
  // The splice may move or free the block that the source points into, so such bytes are copied
  // out first.
  if (handleHolds(handle, source)) {
    setAside.assign(bytes.begin(), bytes.end());
    bytes = setAside;
  }
  if (!spliceHandle(handle, offset, removed, bytes.size())) return false;
  std::ranges::copy(bytes, handle->data + offset);
  return true;
}

}  // namespace

bool handleHolds(ConstHandle handle, const void* bytes) {
  // `std::less` orders pointers into unrelated blocks too, which the built-in `<` does not
  // promise.
  const std::less<const void*> before;
  return handle && !before(bytes, handle->data) && before(bytes, handle->data + handle->size);
}

bool spliceHandle(Handle handle, size_t offset, size_t removed, size_t inserted) {
  // `offset + removed` must not exceed the size, or this unsigned subtraction wraps; the callers
  // here see to that.
  const size_t tail = handle->size - offset - removed;
  const auto size = static_cast<int64_t>(offset + inserted + tail);
  const bool grows = inserted > removed;
  // Growing makes room before the tail moves up; shrinking waits until the tail has moved down, or
  // it would be cut off. Deleting 2 bytes at offset 1 of 5 moves a tail of 2, then resizes to 3.
  if (grows && !ommResizeHdl(handle, size)) return false;
  if (tail > 0) std::memmove(handle->data + offset + inserted, handle->data + offset + removed, tail);
  return grows || ommResizeHdl(handle, size);
}

bool ummNewHdlFromHdl(ConstHandle source, Handle* copy) {
  return OwnedHandle::copyOf(handleBytes(source)).handOut(copy);
}

bool ummNewHdlFromPtr(const void* source, int32_t count, Handle* copy) {
  OwnedHandle handle = OwnedHandle::create();
  return handle && ummFillHdlFromPtr(source, count, handle) && handle.handOut(copy);
}

bool ummCopyHandle(ConstHandle source, Handle destination) {
  return ummFillHdlFromPtr(handleBytes(source).data(), ommGetHdlSize(source), destination);
}

bool ummFillHdlFromPtr(const void* source, int32_t count, Handle handle) {
  return replaceBytes(handle, 0, ommGetHdlSize(handle), source, count);
}

bool ummAppendHdlToHdl(ConstHandle source, Handle destination) {
  return ummAppendPtrToHdl(handleBytes(source).data(), ommGetHdlSize(source), destination);
}

bool ummAppendPtrToHdl(const void* source, int32_t count, Handle handle) {
  return ummInsertBytesIntoHandle(handle, ommGetHdlSize(handle), count, source);
}

bool ummInsertBytesIntoHandle(Handle handle, int32_t offset, int32_t count, const void* source) {
  if (count == 0) return true;
  if (offset < 0 || offset > ommGetHdlSize(handle)) return fail(Error::kBadArgument);
  return replaceBytes(handle, offset, 0, source, count);
}

bool ummDeleteBytesFromHandle(Handle handle, int32_t offset, int32_t count) {
  if (offset < 0 || offset >= ommGetHdlSize(handle)) return false;
  // A negative count deletes nothing, and one that is too large stops at the end.
  return spliceHandle(handle, offset, std::clamp(count, 0, handle->size - offset), 0);
}

bool ummEqualHandle(ConstHandle a, ConstHandle b) {
  return a == b || (a && b && std::ranges::equal(handleBytes(a), handleBytes(b)));
}
