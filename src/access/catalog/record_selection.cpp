#include "access/catalog/record_selection.h"

#include <algorithm>

#include "access/catalog/catalog_object_error.h"
#include "base/selection/selection_set.h"

namespace {

constexpr int64_t kBitsPerByte = 8;

int32_t bytesFor(int32_t rows) { return static_cast<int32_t>((rows + kBitsPerByte - 1) / kBitsPerByte); }

OwnedHandle unselected(int32_t rows) {
  auto bits = OwnedHandle::create(bytesFor(rows));
  if (bits.get()) oseSelectAll(bits, false);
  return bits;
}

}  // namespace

bool RecordSelection::exists() const { return exists_ || reportError(CatalogObjectError::kNoSelection); }

bool RecordSelection::prepareBits() {
  if (!bits_.get()) bits_ = unselected(count_);
  return bits_.get() != nullptr;
}

HRESULT RecordSelection::setSelection(bool selected, int32_t first, int32_t count) {
  const std::scoped_lock guard(lock_);
  if (!exists()) return E_FAIL;
  const int32_t begin = std::max(first, 0);
  const int64_t end = std::min<int64_t>(int64_t{first} + count, count_);
  if (begin >= end || (!selected && !bits_.get())) return S_OK;
  if (!prepareBits()) return E_FAIL;
  oseSetSelection(selected, begin, static_cast<int32_t>(end - begin), bits_);
  return S_OK;
}

HRESULT RecordSelection::selectAll(bool selected) {
  const std::scoped_lock guard(lock_);
  bits_.reset();
  return setSelection(selected, 0, count_);
}

HRESULT RecordSelection::isSelected(int32_t element, bool* selected) {
  const std::scoped_lock guard(lock_);
  return exists() ? answer(selected, bits_.get() && holdsRow(element) && oseIsSelected(element, bits_)) : E_FAIL;
}

HRESULT RecordSelection::getNextSelect(int32_t* element, bool* found) {
  const std::scoped_lock guard(lock_);
  if (!exists() || !allGiven(element)) return E_FAIL;
  if (bits_.get()) return answer(found, oseGetNextSelect(element, count_, bits_));
  if (*element >= -1 && *element < count_ - 1) *element = count_;
  return answer(found, false);
}

HRESULT RecordSelection::countSelected(int32_t* count) {
  const std::scoped_lock guard(lock_);
  return exists() ? answer(count, bits_.get() ? oseCountSelected(bits_, count_) : 0) : E_FAIL;
}

HRESULT RecordSelection::getSelectionBits(uint8_t* buffer, int32_t size) {
  const std::scoped_lock guard(lock_);
  if (!exists()) return E_FAIL;
  const int32_t wanted = std::clamp(size, 0, bytesFor(count_));
  if (wanted > 0 && !allGiven(buffer)) return E_FAIL;
  std::fill_n(buffer, wanted, 0);
  std::copy_n(bits_.data(), std::min(wanted, bits_.size()), buffer);
  return S_OK;
}

// The rows follow the records, so callers may not change them.
HRESULT RecordSelection::addElems(int32_t, int32_t) { return fail(CatalogObjectError::kNotSupported); }
HRESULT RecordSelection::deleteElem(int32_t) { return fail(CatalogObjectError::kNotSupported); }
HRESULT RecordSelection::moveElem(int32_t, int32_t) { return fail(CatalogObjectError::kNotSupported); }

int32_t RecordSelection::rowCount() const {
  const std::scoped_lock guard(lock_);
  return count_;
}

void RecordSelection::resetRows(int32_t count) {
  const std::scoped_lock guard(lock_);
  exists_ = true;
  count_ = std::max(count, 0);
  bits_.reset();
}

void RecordSelection::insertRow(int32_t position) {
  const std::scoped_lock guard(lock_);
  if (position < 0 || position > count_) return;
  if (bits_.get() && !(oseAddElems(1, position, bits_) && ommResizeHdl(bits_, bytesFor(count_ + 1)))) bits_.reset();
  ++count_;
}

void RecordSelection::deleteRow(int32_t position) {
  const std::scoped_lock guard(lock_);
  if (!holdsRow(position)) return;
  if (bits_.get()) oseDeleteElem(position, count_, bits_);
  --count_;
}

void RecordSelection::moveRow(int32_t from, int32_t to) {
  const std::scoped_lock guard(lock_);
  if (bits_.get() && holdsRow(from) && holdsRow(to)) oseMoveElem(from, to, count_, bits_);
}

void RecordSelection::reverseRows() {
  const std::scoped_lock guard(lock_);
  if (!bits_.get()) return;
  auto reversed = unselected(count_);
  for (int32_t row = -1; reversed.get() && oseGetNextSelect(&row, count_, bits_);) {
    oseSetSelection(true, count_ - 1 - row, 1, reversed);
  }
  bits_ = std::move(reversed);
}

void RecordSelection::matchRowCount(int32_t count) {
  const std::scoped_lock guard(lock_);
  if (count == count_) return;
  if (count < count_ || !bits_.get() || !oseAddElems(count - count_, count_, bits_)) bits_.reset();
  count_ = count;
}
