/*
 * Stores values in a record pack under four-character keys and reads them back. The typed writers
 * turn their value into bytes and meet in `recPutData`, which builds the stored form and hands it
 * to `put`; nested packs go through `adopt` instead, so they stay live objects. Fixed-size reads
 * share `getValue`, which insists on the stored type, while raw reads copy the item's form under
 * the lock and fill the caller's buffer afterwards. Lookups split the stored bytes into items on
 * first use, so even a read has to hold `lock_`.
 */
#include "base/error/error.h"
#include "base/text/cxstring.h"
#include "base/text/system_string.h"
#include "services/pack/ref_pack_object.h"

HRESULT CRefPack::recPutBool(FourCC key, bool value) {
  const uint8_t byte = value;
  return recPutData(key, pack_type::kBool, &byte, sizeof byte);
}

HRESULT CRefPack::recPutLong(FourCC key, int32_t value) { return recPutLongArray(key, &value, 1); }

HRESULT CRefPack::recPutInt64(FourCC key, int64_t value) {
  return recPutData(key, pack_type::kInt64, &value, sizeof value);
}

HRESULT CRefPack::recPutDouble(FourCC key, double value) {
  return recPutData(key, pack_type::kDouble, &value, sizeof value);
}

HRESULT CRefPack::recPutGUID(FourCC key, const GUID& value) {
  return recPutData(key, pack_type::kGuid, &value, sizeof value);
}

HRESULT CRefPack::recPutString(FourCC key, const CXString& text) {
  // The length is in bytes and leaves out a terminator: "abc" is stored as 6 bytes.
  return recPutData(key, pack_type::kUnicode, text.data(), static_cast<int32_t>(text.length() * sizeof(char16_t)));
}

HRESULT CRefPack::recPutIsoString(FourCC key, const uisString255* text) { return recPutString(key, CXString(text)); }

HRESULT CRefPack::recPutUString(FourCC key, const char16_t* text) { return recPutString(key, text); }

HRESULT CRefPack::recPutBytes(FourCC key, const void* data, int32_t length) {
  return recPutData(key, pack_type::kByte, data, length);
}

HRESULT CRefPack::recPutLongArray(FourCC key, const int32_t* values, int32_t count) {
  int32_t length = 0;
  // The byte length must fit an `int32_t`: 536,870,912 values of 4 bytes would need 2,147,483,648,
  // one more than it can hold.
  if (__builtin_mul_overflow(count, sizeof *values, &length)) return fail(Error::kBadArgument);
  return recPutData(key, pack_type::kLong, values, length);
}

HRESULT CRefPack::recPutData(FourCC key, FourCC type, const void* data, int32_t length) {
  // Containers have to come through `recPutPack`. As plain bytes they would have no `nested`
  // object, which is what `nestedUnder`, `isModified` and `reaches` look at.
  if (pack_type::isContainer(type)) return E_FAIL;
  auto value = valueForm(type, data, length);
  return toResult(value && put({key, std::move(*value), nullptr}));
}

HRESULT CRefPack::recPutPack(FourCC key, IPack* pack) {
  // Storing an item back must not cut it off from whoever holds it.
  if (pack && nestedUnder(key).get() == pack) {
    const Guard guard(lock_);
    // `setModified` takes `lock_` again, so the lock must be recursive. Going through `adopt`
    // would find the pack already has a parent and store a copy.
    return dataLocks_ > 0 ? E_FAIL : setModified(true);
  }
  // A null pack gives no item and so fails. If `put` refuses the item, it also undoes the link
  // made here.
  auto item = adopt(key, pack);
  return toResult(item && put(std::move(*item)));
}

HRESULT CRefPack::recHasKey(FourCC key, bool* present) {
  const Guard guard(lock_);
  *present = findItem(key) != nullptr;
  return S_OK;
}

HRESULT CRefPack::recGetKeyAt(int32_t index, FourCC* key) {
  const Guard guard(lock_);
  const Item* item = itemAt(index);
  if (item) *key = item->key;
  return toResult(item);
}

// Writes only the outputs that were asked for. A length needs the serialised form, a type alone
// does not.
HRESULT CRefPack::recGetItemInfo(FourCC key, FourCC* type, int32_t* length) {
  // Spares a nested pack from being serialised.
  if (const auto nested = nestedUnder(key); nested && type && !length) return nested->getKind(type);
  return recGetTypedData(key, type, nullptr, length);
}

// The type must match exactly, but the data may be longer than `T`: reading one long from an array
// of three gives the first.
template <class T>
HRESULT CRefPack::getValue(FourCC key, FourCC type, T* value) {
  const Guard guard(lock_);
  const Item* item = findItem(key);
  if (!item) return E_FAIL;
  const PackView stored(item->value);
  if (stored.type() != type || stored.data().size() < sizeof(T)) return E_FAIL;
  // The value follows a four-byte type word in a byte vector, so it may not be aligned for `T`;
  // hence the copy instead of a cast.
  std::memcpy(value, stored.data().data(), sizeof(T));
  return S_OK;
}

HRESULT CRefPack::recGetBool(FourCC key, bool* value) {
  uint8_t byte = 0;
  if (FAILED(getValue(key, pack_type::kBool, &byte))) return E_FAIL;
  *value = byte != 0;
  return S_OK;
}

HRESULT CRefPack::recGetLong(FourCC key, int32_t* value) { return getValue(key, pack_type::kLong, value); }

HRESULT CRefPack::recGetInt64(FourCC key, int64_t* value) { return getValue(key, pack_type::kInt64, value); }

HRESULT CRefPack::recGetDouble(FourCC key, double* value) { return getValue(key, pack_type::kDouble, value); }

HRESULT CRefPack::recGetGUID(FourCC key, GUID* value) { return getValue(key, pack_type::kGuid, value); }

HRESULT CRefPack::recGetString(FourCC key, CXString* text) {
  const Guard guard(lock_);
  const Item* item = findItem(key);
  auto string = item ? PackView(item->value).asString() : std::nullopt;
  if (string) *text = std::move(*string);
  return toResult(string.has_value());
}

HRESULT CRefPack::recGetIsoString(FourCC key, uisString255* text, int32_t capacity) {
  CXString string;
  if (capacity < 0 || FAILED(recGetString(key, &string))) return E_FAIL;
  string.getIsoStr(text, capacity);
  return S_OK;
}

HRESULT CRefPack::recGetUString(FourCC key, char16_t** text) {
  CXString string;
  return FAILED(recGetString(key, &string)) ? E_FAIL : uStringNew(string, text);
}

HRESULT CRefPack::recGetData(FourCC key, void* buffer, int32_t* length) {
  return recGetTypedData(key, nullptr, buffer, length);
}

HRESULT CRefPack::recGetTypedData(FourCC key, FourCC* type, void* buffer, int32_t* length) {
  // An empty form means there is nothing under the key. The form is a copy, so the lock is already
  // free while the caller's buffer is filled.
  const Bytes form = formUnder(key);
  if (form.empty()) return E_FAIL;
  copyValue(PackView(form), type, buffer, length);
  return S_OK;
}

HRESULT CRefPack::recGetLongArray(FourCC key, int32_t* values, int32_t* count) {
  constexpr int32_t kWidth = sizeof *values;
  // `count` goes in as the room in `values` and comes back as the number stored. With room for 2
  // and 3 stored, 8 bytes are copied, `length` returns as 12 and `count` as 3. The clamp keeps the
  // multiplication in range; without a buffer, `count` is not read.
  int32_t length = values ? std::clamp(*count, 0, INT32_MAX / kWidth) * kWidth : 0;
  if (FAILED(recGetData(key, values, &length))) return E_FAIL;
  *count = length / kWidth;
  return S_OK;
}

HRESULT CRefPack::recDeleteItem(FourCC key) {
  const Guard guard(lock_);
  // One lock covers search and removal, because the found pointer leads into `items_`.
  return toResult(remove(findItem(key)));
}

CRefPack::Bytes CRefPack::formUnder(FourCC key) {
  const Guard guard(lock_);
  const Item* item = findItem(key);
  return item ? item->binaryForm() : Bytes();
}

// Returns a counted reference, so the pack outlives the lock even if another thread removes the
// item.
CInterfacePtr<CRefPack> CRefPack::nestedUnder(FourCC key) {
  const Guard guard(lock_);
  const Item* item = findItem(key);
  return item ? item->nested : nullptr;
}
