/*
 * Reads and writes the items of a record by key. Writers call `prepareRecord` first, so a pack
 * without data turns into an empty record; readers fail on such a pack, except `recHasKey`, which
 * answers false. Methods that need an item's type or bytes get a view from `requireItem`, which
 * also reports the error when the key is missing, so they merely return `E_FAIL` then. `mergeFrom`
 * puts the items of another record into this one.
 */
#include <algorithm>

#include "base/text/cxstring.h"
#include "base/text/iso_string.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "components/pack/pack.h"

namespace {

/// Widens as many elements as there is room for, and answers how many there are.
template <class Element>
int32_t widen(ByteSpan elements, std::span<int32_t> values) {
  // An incomplete element at the end is not counted: 5 bytes hold 2 elements of 2 bytes.
  const size_t count = elements.size() / sizeof(Element);
  // With empty `values` nothing is written, and the call only counts.
  for (size_t i = 0; i < std::min(count, values.size()); ++i) {
    values[i] = loadValue<Element>(elements.data() + i * sizeof(Element));
  }
  return static_cast<int32_t>(count);
}

}  // namespace

HRESULT CPack::recPutBool(FourCC key, bool value) {
  return toResult(prepareRecord() && upkRecPutBool(data_, key, value));
}

HRESULT CPack::recPutLong(FourCC key, int32_t value) {
  return toResult(prepareRecord() && upkRecPutLong(data_, key, value));
}

HRESULT CPack::recPutInt64(FourCC key, int64_t value) {
  return toResult(prepareRecord() && upkRecPutInt64(data_, key, value));
}

HRESULT CPack::recPutDouble(FourCC key, double value) {
  return toResult(prepareRecord() && upkRecPutDouble(data_, key, value));
}

HRESULT CPack::recPutGUID(FourCC key, const GUID& value) {
  return toResult(prepareRecord() && upkRecPutGUID(data_, key, value));
}

HRESULT CPack::recPutString(FourCC key, const CXString& text) {
  return toResult(prepareRecord() && upkRecPut(data_, key, pack_type::kUnicode, bytesOf(text.view())));
}

HRESULT CPack::recPutIsoString(FourCC key, const uisString255* text) {
  return toResult(prepareRecord() && upkRecPutIsoString(data_, key, text));
}

HRESULT CPack::recPutUString(FourCC key, const char16_t* text) {
  return toResult(prepareRecord() && upkRecPutUString(data_, key, text));
}

HRESULT CPack::recPutBytes(FourCC key, const void* data, int32_t length) {
  return recPutData(key, pack_type::kByte, data, length);
}

HRESULT CPack::recPutLongArray(FourCC key, const int32_t* values, int32_t count) {
  int32_t length = 0;
  // The length in bytes must fit in 32 bits: 536870911 values make 2147483644 bytes, but one more
  // would make 2147483648 and is refused.
  if (__builtin_mul_overflow(count, sizeof *values, &length)) return fail(Error::kBadArgument);
  return recPutData(key, pack_type::kLong, values, length);
}

HRESULT CPack::recPutData(FourCC key, FourCC type, const void* data, int32_t length) {
  return toResult(prepareRecord() && upkRecPutPtr(data_, key, type, data, length));
}

HRESULT CPack::recPutPack(FourCC key, IPack* pack) {
  // Runs while `storeNested` keeps the bytes of the nested pack locked, so they stay where they
  // are as this pack grows.
  const auto store = [&](const void* nested, int32_t length) { return upkRecPutPackPtr(data_, key, nested, length); };
  return toResult(prepareRecord() && storeNested(pack, store));
}

HRESULT CPack::recHasKey(FourCC key, bool* present) {
  *present = false;
  // A pack without data simply has no keys, which is no error.
  return toResult(!data_ || upkRecHasKey(data_, key, present));
}

HRESULT CPack::recGetKeyAt(int32_t index, FourCC* key) {
  return toResult(requireData() && upkRecGetIndKey(data_, index, key));
}

HRESULT CPack::recGetItemInfo(FourCC key, FourCC* type, int32_t* length) {
  return toResult(requireData() && upkRecGetItemInfo(data_, key, type, length));
}

HRESULT CPack::recGetBool(FourCC key, bool* value) {
  return toResult(requireData() && upkRecGetBool(data_, key, value));
}

HRESULT CPack::recGetLong(FourCC key, int32_t* value) {
  return toResult(requireData() && upkRecGetLong(data_, key, value));
}

HRESULT CPack::recGetInt64(FourCC key, int64_t* value) {
  return toResult(requireData() && upkRecGetInt64(data_, key, value));
}

HRESULT CPack::recGetDouble(FourCC key, double* value) {
  return toResult(requireData() && upkRecGetDouble(data_, key, value));
}

HRESULT CPack::recGetGUID(FourCC key, GUID* value) {
  return toResult(requireData() && upkRecGetGUID(data_, key, value));
}

HRESULT CPack::recGetString(FourCC key, CXString* text) {
  const PackView item = requireItem(key);
  // Text is taken straight from the item. Items of other types are converted below, by way of a
  // temporary handle.
  if (auto string = item.asString()) {
    *text = std::move(*string);
    return S_OK;
  }
  OwnedHandle converted;
  // An empty item ends here without a second report, since `requireItem` has already made one.
  if (!item || !upkRecGetIsoHdl(data_, key, converted.out())) return E_FAIL;
  return toResult(text->setIsoString(reinterpret_cast<const uisString255*>(converted.data())));
}

HRESULT CPack::recGetIsoString(FourCC key, uisString255* text, int32_t capacity) {
  return toResult(requireData() && upkRecGetIsoString(data_, key, capacity, text));
}

HRESULT CPack::recGetUString(FourCC key, char16_t** text) {
  return toResult(requireData() && upkRecGetUString(data_, key, text));
}

HRESULT CPack::recGetData(FourCC key, void* buffer, int32_t* length) {
  return recGetTypedData(key, nullptr, buffer, length);
}

HRESULT CPack::recGetTypedData(FourCC key, FourCC* type, void* buffer, int32_t* length) {
  // The incoming length matters only with a buffer, so a caller that just asks for the size
  // needn't set it.
  if (!length || (buffer && *length < 0)) return fail(Error::kBadArgument);
  const PackView item = requireItem(key);
  if (!item) return E_FAIL;

  const auto size = static_cast<int32_t>(item.data().size());
  // Must come before `*length` is overwritten, because it still holds the room here. A caller can
  // tell that the data were cut when the answer exceeds the room it gave.
  if (buffer) std::copy_n(item.data().data(), std::min(*length, size), static_cast<uint8_t*>(buffer));
  if (type) *type = item.type();
  *length = size;
  return S_OK;
}

HRESULT CPack::recGetLongArray(FourCC key, int32_t* values, int32_t* count) {
  if (!count || (values && *count < 0)) return fail(Error::kBadArgument);
  const PackView item = requireItem(key);
  if (!item) return E_FAIL;

  // Without `values` the room is empty and the incoming `*count` is ignored, so that callers can
  // ask for the count first.
  const std::span room(values, values ? *count : 0);
  switch (item.type()) {
    case pack_type::kLong:
      *count = widen<int32_t>(item.data(), room);
      return S_OK;
    case pack_type::kShort:
      *count = widen<int16_t>(item.data(), room);
      return S_OK;
    case pack_type::kByte:
      *count = widen<int8_t>(item.data(), room);
      return S_OK;
    // Read as unsigned, unlike `kByte`: a byte of 0xFF gives 255 here, but -1 there.
    case pack_type::kBool:
      *count = widen<uint8_t>(item.data(), room);
      return S_OK;
    // Types such as doubles or 64-bit integers are refused rather than cut down to 32 bits.
    default:
      return fail(ComponentError::kOutOfRange);
  }
}

HRESULT CPack::recDeleteItem(FourCC key) { return toResult(requireData() && upkRecDeleteItem(dataToChange(), key)); }

HRESULT CPack::recEnumerate(PackRecordCallback visitor, void* context) {
  if (!requireData()) return E_FAIL;
  // Keeps the data in place while the visitor runs, should it make this pack grow.
  const packs::LockedBytes locked(this);
  return toResult(upkRecEnumerate(data_.data(), data_.size(), visitor, context));
}

HRESULT CPack::mergeFrom(IPack* other) {
  if (!other) return fail(Error::kBadArgument);
  // The iterator below reads these bytes directly, so they stay locked until the method returns.
  const packs::LockedBytes source(other);
  // Comes before `prepareRecord`, so that merging nothing leaves a pack without data as it is. A
  // pack merged into itself would be changed while it is being read, and has nothing to gain.
  if (other == this || source.bytes().empty()) return S_OK;
  if (!prepareRecord()) return E_FAIL;
  // A list has no keys to merge by, so it is refused before the first item is put.
  if (!source.view().isRecord()) return fail(Error::kBadArgument);

  PackIterator item = source.view().begin();
  for (; item != std::default_sentinel; ++item) {
    // Type and bytes are taken over unchanged, so nested packs are copied whole. Items put before
    // a failure stay in this pack.
    if (!upkRecPut(data_, item->key, item->value.type(), item->value.data())) return E_FAIL;
  }
  // The loop also ends where the source is damaged; this tells that from the true end. The items
  // before the damage have been merged by then.
  if (item.damaged()) return fail(Error::kBadArgument);
  return S_OK;
}

PackView CPack::requireItem(FourCC key) const {
  if (!requireData()) return {};
  // The view points into `data_`, so it may be used only until the pack is next changed.
  const PackView item = PackView(data_.get())[key];
  if (!item) fail(Error::kBadArgument, upkCodeText(key));
  return item;
}

OwnedHandle CPack::copyRecordItem(FourCC key) const {
  OwnedHandle copy;
  // On failure the handle is expected to stay empty, which `handOutPack` reports as an error.
  if (requireData()) upkRecGetPack(data_, key, copy.out());
  return copy;
}
