// A block of movable memory, for data that is handed on as a handle. Reference counted; any one
// thread at a time may use it. When memory is short the block is not valid and copies nothing.
#pragma once

#include <memory>
#include <span>

#include "base/memory/handle.h"
#include "framework/core/reference_counted.h"

class ZT_HandleBlock : public ZT_M_ReferenceCounted {
 public:
  /// Filled with zeros.
  explicit ZT_HandleBlock(uint32_t length = 1);
  explicit ZT_HandleBlock(std::span<const uint8_t> bytes);
  ~ZT_HandleBlock() override { Deallocate(); }
  ZT_HandleBlock(const ZT_HandleBlock&) = delete;
  ZT_HandleBlock& operator=(const ZT_HandleBlock&) = delete;

  Handle GetHandle() const { return handle_; }
  bool IsValid() const { return handle_ != nullptr; }
  bool OwnsHandle() const { return ownsHandle_; }
  /// The caller has handed the handle on, so the block no longer frees it.
  void Detach() { ownsHandle_ = false; }
  void Wrap(Handle handle, bool owns);

  /// A locked block's bytes stay where they are. Changing the length or copying in unlocks it.
  bool IsLocked() const { return locked_; }
  void Lock() { locked_ = IsValid(); }
  void Unlock() { locked_ = false; }
  /// Locks the block.
  void* GetPtr();
  std::span<const uint8_t> GetBytes() const;

  uint32_t GetLength() const;
  void SetLength(uint32_t length);
  /// Into the block, and out of it. Neither goes beyond its length.
  void CopyTo(const void* source, int32_t length);
  void CopyFrom(void* destination, int32_t length) const;
  /// The copy is locked, and this block no longer.
  std::unique_ptr<ZT_HandleBlock> Clone();

 private:
  void Deallocate();

  Handle handle_ = nullptr;
  bool ownsHandle_ = true;
  bool locked_ = false;
};
