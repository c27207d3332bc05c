/*
 * Holds the stream's bytes in a vector, with a position that stays within them. The range checks
 * build on that: they subtract the position first, so no sum can wrap.
 */
#include "components/streams/memory_stream.h"

#include <algorithm>
#include <new>

#include "components/component_error.h"

namespace {

constexpr uint64_t kMaxSize = INT32_MAX;

}  // namespace

HRESULT CMemoryStream::getSize(uint64_t* size) {
  *size = data_.size();
  return S_OK;
}

HRESULT CMemoryStream::setSize(uint64_t size) {
  if (size > kMaxSize) return fail(ComponentError::kOutOfRange);
  try {
    // Bytes added by growing are zero.
    data_.resize(size);
  } catch (const std::bad_alloc&) {
    return fail(ComponentError::kNoMemory);
  }
  position_ = std::min(position_, size);
  return S_OK;
}

HRESULT CMemoryStream::getPosition(uint64_t* position) {
  *position = position_;
  return S_OK;
}

HRESULT CMemoryStream::setPosition(uint64_t position) {
  if (position > data_.size()) return fail(ComponentError::kOutOfRange);
  position_ = position;
  return S_OK;
}

// Moving by -3 from position 2 wraps to UINT64_MAX, which lies beyond the data and is refused.
HRESULT CMemoryStream::move(int64_t distance) { return setPosition(position_ + static_cast<uint64_t>(distance)); }

HRESULT CMemoryStream::read(void* buffer, uint64_t count) {
  // Comparing position_ + count instead would let a count near UINT64_MAX wrap and pass.
  if (count > data_.size() - position_) return fail(ComponentError::kOutOfRange);
  std::copy_n(data_.data() + position_, count, static_cast<uint8_t*>(buffer));
  position_ += count;
  return S_OK;
}

HRESULT CMemoryStream::write(const void* data, uint64_t count) {
  if (count > kMaxSize - position_) return fail(ComponentError::kOutOfRange);
  const uint64_t end = position_ + count;
  // setSize has already reported the reason, so only the failure is passed on.
  if (end > data_.size() && FAILED(setSize(end))) return E_FAIL;
  std::copy_n(static_cast<const uint8_t*>(data), count, data_.data() + position_);
  position_ = end;
  return S_OK;
}
