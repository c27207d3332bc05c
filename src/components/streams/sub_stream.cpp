/*
 * Maps a window onto its parent by adding a fixed start to the window's own position. Since others
 * may move the parent between calls, each transfer places it anew through placeParent. Writing
 * past the window's end first goes through setSize, which grows the parent when needed.
 */
#include "components/streams/sub_stream.h"

#include "components/component_error.h"

namespace {

bool sumOverflows(uint64_t a, uint64_t b) { return b > UINT64_MAX - a; }

}  // namespace

HRESULT CSubStream::getSize(uint64_t* size) {
  *size = size_;
  return S_OK;
}

HRESULT CSubStream::setSize(uint64_t size) {
  // Succeeds even without a parent, as nothing has to change.
  if (size == size_) return S_OK;
  if (!parent_) return fail(ComponentError::kNoData);
  if (sumOverflows(start_, size)) return fail(ComponentError::kOutOfRange);

  uint64_t parentSize = 0;
  HRESULT result = parent_->getSize(&parentSize);
  if (SUCCEEDED(result) && start_ + size > parentSize) result = parent_->setSize(start_ + size);
  // Follows only once the parent is large enough, so a failure leaves the window as it was.
  if (SUCCEEDED(result)) size_ = size;
  return result;
}

HRESULT CSubStream::getPosition(uint64_t* position) {
  *position = position_;
  return S_OK;
}

HRESULT CSubStream::setPosition(uint64_t position) {
  if (position > size_) return fail(ComponentError::kOutOfRange);
  position_ = position;
  return S_OK;
}

HRESULT CSubStream::move(int64_t distance) {
  uint64_t target = 0;
  // Checks the exact sum of an unsigned and a signed number: 1 and -2 count as overflow.
  if (__builtin_add_overflow(position_, distance, &target)) return fail(ComponentError::kOutOfRange);
  return setPosition(target);
}

HRESULT CSubStream::read(void* buffer, uint64_t count) {
  if (count == 0) return S_OK;
  // The first test guards the subtraction: with position 4 and size 1 it would wrap and let nearly
  // any count through.
  if (position_ > size_ || count > size_ - position_) return fail(ComponentError::kOutOfRange);

  HRESULT result = placeParent();
  if (SUCCEEDED(result)) result = parent_->read(buffer, count);
  // After a failure the window's position stays, though the parent's may have moved.
  if (SUCCEEDED(result)) position_ += count;
  return result;
}

HRESULT CSubStream::write(const void* data, uint64_t count) {
  if (count == 0) return S_OK;
  if (sumOverflows(position_, count)) return fail(ComponentError::kOutOfRange);

  HRESULT result = position_ + count > size_ ? setSize(position_ + count) : S_OK;
  if (SUCCEEDED(result)) result = placeParent();
  if (SUCCEEDED(result)) result = parent_->write(data, count);
  if (SUCCEEDED(result)) position_ += count;
  return result;
}

HRESULT CSubStream::flush() {
  if (!parent_) return fail(ComponentError::kNoData);
  return parent_->flush();
}

HRESULT CSubStream::placeParent() {
  if (!parent_) return fail(ComponentError::kNoData);
  if (sumOverflows(start_, position_)) return fail(ComponentError::kOutOfRange);
  return parent_->setPosition(start_ + position_);
}
