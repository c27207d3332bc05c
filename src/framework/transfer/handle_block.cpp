/*
 * Wraps a handle to movable memory and tracks whether to free it and whether it is locked. The
 * lock is a flag that GetPtr sets and that SetLength and CopyTo clear. A pointer must be fetched
 * again after a resize, since the bytes may have moved.
 */
#include "framework/transfer/handle_block.h"

#include <algorithm>
#include <cstring>

ZT_HandleBlock::ZT_HandleBlock(uint32_t length) : handle_(OwnedHandle::create(static_cast<int32_t>(length)).detach()) {}
ZT_HandleBlock::ZT_HandleBlock(std::span<const uint8_t> bytes) : handle_(OwnedHandle::copyOf(bytes).detach()) {}

void ZT_HandleBlock::Deallocate() {
  if (ownsHandle_) ommDisposeHdl(handle_);
  handle_ = nullptr;
  locked_ = false;
}

void ZT_HandleBlock::Wrap(Handle handle, bool owns) {
  // Wrapping the handle already held must not free it; only the ownership changes.
  if (handle != handle_) Deallocate();
  handle_ = handle;
  ownsHandle_ = owns;
}

void* ZT_HandleBlock::GetPtr() {
  Lock();
  return handleBytes(handle_).data();
}

std::span<const uint8_t> ZT_HandleBlock::GetBytes() const { return handleBytes(handle_); }
uint32_t ZT_HandleBlock::GetLength() const { return ommGetHdlSize(handle_); }

void ZT_HandleBlock::SetLength(uint32_t length) {
  Unlock();
  if (handle_) ommResizeHdl(handle_, length);
}

void ZT_HandleBlock::CopyTo(const void* source, int32_t length) {
  // The smaller length wins. A negative one is turned away below, before memmove could take it for
  // a huge size.
  length = std::min(length, ommGetHdlSize(handle_));
  if (!source || length <= 0) return;
  std::memmove(GetPtr(), source, length);
  Unlock();
}

void ZT_HandleBlock::CopyFrom(void* destination, int32_t length) const {
  length = std::min(length, ommGetHdlSize(handle_));
  if (destination && length > 0) std::memmove(destination, GetBytes().data(), length);
}

std::unique_ptr<ZT_HandleBlock> ZT_HandleBlock::Clone() {
  auto clone = std::make_unique<ZT_HandleBlock>(GetBytes());
  clone->Lock();
  Unlock();
  return clone;
}
