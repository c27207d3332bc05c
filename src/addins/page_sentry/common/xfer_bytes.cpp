/*
 * Serves a stream from a growing byte vector, with one position that reading, writing and seeking
 * share. The position never lies behind the end, which Read needs for its subtraction.
 */
#include "addins/page_sentry/common/xfer_bytes.h"

#include <algorithm>
#include <cstring>

uint32_t CMyXferBytes::Read(void* buffer, uint32_t count) {
  if (count > bytes_.size() - position_) return 0;
  std::copy_n(bytes_.data() + position_, count, static_cast<uint8_t*>(buffer));
  position_ += count;
  return count;
}

uint32_t CMyXferBytes::Write(const void* buffer, uint32_t count) try {
  // Grows only by what reaches past the end: 5 bytes written at position 8 of 10 overwrite 2 and
  // make the size 13.
  bytes_.resize(std::max(bytes_.size(), position_ + count));
  std::copy_n(static_cast<const uint8_t*>(buffer), count, bytes_.data() + position_);
  position_ += count;
  return count;
} catch (const std::bad_alloc&) {
  return 0;
}

uint32_t CMyXferBytes::Seek(int32_t offset, int32_t mode) {
  constexpr int32_t kFromStart = 1;
  constexpr int32_t kFromEnd = 4;
  // Modes other than these two count from the current position.
  const size_t base = mode == kFromStart ? 0 : mode == kFromEnd ? bytes_.size() : position_;
  const int64_t target = static_cast<int64_t>(base) + offset;
  if (target < 0 || target > static_cast<int64_t>(bytes_.size())) return 0;
  position_ = static_cast<size_t>(target);
  return static_cast<uint32_t>(position_);
}

int32_t CMyXferBytes::GetStreamState() {
  constexpr int32_t kGood = 0;
  constexpr int32_t kAtEnd = 1;
  return position_ == bytes_.size() ? kAtEnd : kGood;
}
