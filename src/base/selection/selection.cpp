#include "base/selection/selection.h"

#include "base/error/error.h"
#include "base/selection/selection_set.h"

bool CSelection::init(int32_t count) {
  count_ = 0;
  if (oseNew(set_.out()) && SUCCEEDED(addElems(count, 0))) return true;
  set_.reset();
  return false;
}

HRESULT CSelection::setSelection(bool selected, int32_t first, int32_t count) {
  if (!set_) return fail(Error::kNotInitialized);
  oseSetSelection(selected, first, count, set_);
  return S_OK;
}

HRESULT CSelection::isSelected(int32_t element, bool* selected) {
  if (!set_) return fail(Error::kNotInitialized);
  *selected = oseIsSelected(element, set_);
  return S_OK;
}

HRESULT CSelection::getNextSelect(int32_t* element, bool* found) {
  if (!set_) return fail(Error::kNotInitialized);
  *found = oseGetNextSelect(element, count_, set_);
  return S_OK;
}

HRESULT CSelection::countSelected(int32_t* count) {
  if (!set_) return fail(Error::kNotInitialized);
  *count = oseCountSelected(set_, count_);
  return S_OK;
}

HRESULT CSelection::selectAll(bool selected) {
  if (!set_) return fail(Error::kNotInitialized);
  oseSelectAll(set_, selected);
  return S_OK;
}

HRESULT CSelection::getSelectionBits(uint8_t* buffer, int32_t size) {
  if (!set_) return fail(Error::kNotInitialized);
  std::copy_n(set_.data(), std::min(size, set_.size()), buffer);
  return S_OK;
}

HRESULT CSelection::addElems(int32_t count, int32_t position) {
  if (!set_) return fail(Error::kNotInitialized);
  if (count > INT32_MAX - count_) return fail(Error::kOutOfMemory);
  if (!oseAddElems(count, position, set_)) return E_FAIL;
  count_ += count;
  // The set grows by whole bytes each time; what no element uses would pile up, and be moved at every insertion.
  return toResult(ommResizeHdl(set_, (int64_t{count_} + 7) / 8));
}

HRESULT CSelection::deleteElem(int32_t element) {
  if (!set_) return fail(Error::kNotInitialized);
  if (element >= 0 && element < count_) oseDeleteElem(element, count_--, set_);
  return S_OK;
}

HRESULT CSelection::moveElem(int32_t from, int32_t to) {
  if (!set_) return fail(Error::kNotInitialized);
  oseMoveElem(from, to, count_, set_);
  return S_OK;
}
