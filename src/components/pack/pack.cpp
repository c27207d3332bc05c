/*
 * Holds a pack's binary form in one handle and replaces, resizes, locks and copies it as a whole.
 * Changes of size go through `dataToChange`, which passes the state of the lock count on to the
 * handle, whereas replacing the data sets the count back to 0. The record and list methods rest on
 * `requireData` and `storeNested`.
 */
#include "components/pack/pack.h"

#include <algorithm>

#include "base/values/pack_access.h"
#include "components/component_error.h"

CInterfacePtr<CPack> CPack::copyOf(ByteSpan binaryForm) {
  OwnedHandle data = OwnedHandle::copyOf(binaryForm);
  return data ? makeObject<CPack>(std::move(data)) : nullptr;
}

HRESULT CPack::setFromData(FourCC kind, const void* body, int32_t length) {
  OwnedHandle data;
  upkNewFromPtr(kind, body, length, data.out());
  // When no handle was made, the old data are dropped all the same and the call fails.
  return toResult(replaceData(std::move(data)));
}

HRESULT CPack::initRecord() {
  replaceData({});
  return toResult(prepareRecord());
}

HRESULT CPack::initList() {
  replaceData({});
  return toResult(prepareList());
}

HRESULT CPack::setData(const void* data, int32_t length) {
  if (length < 0) return fail(Error::kBadArgument);
  return toResult(dataToChange() ? ummFillHdlFromPtr(data, length, data_)
                                 : ummNewHdlFromPtr(data, length, data_.out()));
}

HRESULT CPack::getDataSize(int32_t* length) {
  *length = data_.size();
  return S_OK;
}

HRESULT CPack::lockData(void** data) {
  if (!requireData()) return E_FAIL;
  ++lockCount_;
  *data = data_.data();
  return S_OK;
}

HRESULT CPack::resizeAndLockData(int32_t length, void** data) {
  if (!resizeData(length)) return E_FAIL;
  // Earlier locks are forgotten, so that a single `unlockData` undoes this call.
  lockCount_ = 0;
  return lockData(data);
}

HRESULT CPack::unlockData() {
  // New data forget their locks, which may still be released.
  int32_t count = lockCount_;
  // A failed exchange reloads `count`, so the loop ends with one lock released or at 0, and the
  // count can't become negative.
  while (count > 0 && !lockCount_.compare_exchange_weak(count, count - 1)) {
  }
  return S_OK;
}

HRESULT CPack::copyData(void* buffer, int32_t* length) {
  if (*length < 0) {
    *length = 0;
    return fail(Error::kBadArgument);
  }
  // `length` comes in as the room and goes out as the full size. Without a buffer, only the size
  // is answered.
  if (buffer) std::copy_n(data_.data(), std::min(*length, data_.size()), static_cast<uint8_t*>(buffer));
  *length = data_.size();
  return S_OK;
}

HRESULT CPack::copyDataHandle(Handle* copy) { return toResult(requireData() && ummNewHdlFromHdl(data_, copy)); }

HRESULT CPack::countItems(int32_t* count) {
  *count = 0;
  return toResult(!data_ || upkCountItems(data_, count));
}

bool CPack::requireData() const { return data_ || reportError(ComponentError::kNoData); }

bool CPack::replaceData(OwnedHandle data) {
  data_ = std::move(data);
  lockCount_ = 0;
  return data_ != nullptr;
}

bool CPack::resizeData(int32_t length) {
  if (length < 0) return fail(Error::kBadArgument);
  return dataToChange() ? ommResizeHdl(data_, length) : ommNewHdl(length, data_.out());
}

Handle CPack::dataToChange() {
  // Readers change just the atomic count; the handle itself learns of the locks here, when a
  // change is due.
  if (data_) ommSetHdlLock(data_, lockCount_ > 0);
  return data_;
}

bool CPack::storeNested(IPack* nested, const NestedStore& store) {
  static constexpr uint32_t kEmptyRecord[] = {pack_type::kRecord, 0};

  if (!nested) return fail(Error::kBadArgument);
  // Storing can move `data_` and with it the bytes being read, so a copy is stored instead. It is
  // another object, which ends the recursion; if copying fails, it is null and refused above.
  if (nested == this) return storeNested(copyOf(data_.bytes()), store);

  const packs::LockedBytes locked(nested);
  // A pack without data is stored as an empty record rather than refused.
  const ByteSpan bytes = locked.bytes().empty() ? bytesOf(kEmptyRecord) : locked.bytes();
  return store(bytes.data(), std::ssize(bytes));
}
