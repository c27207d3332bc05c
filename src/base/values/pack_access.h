// Typed reading and building of pack objects.
//
//   auto request = packs::record(kTableKey, name, kCountKey, 20);
//   if (!packs::read(reply, kCountKey, &count, kNameKey, &name)) return E_FAIL;
//   const bool hidden = packs::find<bool>(options, kHiddenKey).value_or(false);
//
// Values are bool, 32- and 64-bit integers, enums, double, GUID, CXString, nested packs, and vectors of bytes or of
// 32-bit numbers. Failures are left in the thread's error state. A null pack is taken as one without data.
#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "base/pack/pack_view.h"
#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "interfaces/values/pack.h"

namespace packs {

/// What is stored as a 'Long' item.
template <class T>
concept LongValue = (std::integral<T> || std::is_enum_v<T>)&&!std::same_as<T, bool> && sizeof(T) <= sizeof(int32_t);

/// What is stored as a 'Lo64' item.
template <class T>
concept Int64Value = std::integral<T> && sizeof(T) == sizeof(int64_t);

/// Keeps a pack's binary form in place while it is read. Do not change the pack meanwhile.
class LockedBytes {
 public:
  explicit LockedBytes(IPack* pack);
  LockedBytes(const LockedBytes&) = delete;
  LockedBytes& operator=(const LockedBytes&) = delete;
  ~LockedBytes();

  /// Empty for a pack without data.
  std::span<const uint8_t> bytes() const { return bytes_; }
  PackView view() const { return PackView(bytes_); }

 private:
  CInterfacePtr<IPack> locked_;
  std::span<const uint8_t> bytes_;
};

// ---- Whole packs

/// A copy of the binary form.
std::vector<uint8_t> bytes(IPack* pack);
/// The type code at the head of the data, such as 'reco' or 'list'; 0 without data.
FourCC kind(IPack* pack);
/// The number of items; 0 when they cannot be counted.
int32_t count(IPack* pack);
CInterfacePtr<IPack> clone(IPack* pack);
/// Every item of a list as a pack of its own.
std::optional<std::vector<CInterfacePtr<IPack>>> listPacks(IPack* list);

/// The state of an object that offers IObjectPack.
CInterfacePtr<IPack> save(IUnknown* object);
bool load(IUnknown* object, IPack* pack);

// ---- Reading records

bool has(IPack* pack, FourCC key);

/// These fail, and leave `*value` alone, when the key is missing.
bool read(IPack* pack, FourCC key, bool* value);
bool read(IPack* pack, FourCC key, int32_t* value);
bool read(IPack* pack, FourCC key, int64_t* value);
bool read(IPack* pack, FourCC key, double* value);
bool read(IPack* pack, FourCC key, GUID* value);
bool read(IPack* pack, FourCC key, CXString* value);
bool read(IPack* pack, FourCC key, CInterfacePtr<IPack>* value);
/// The bytes of an item of any type.
bool read(IPack* pack, FourCC key, std::vector<uint8_t>* value);
bool read(IPack* pack, FourCC key, std::vector<int32_t>* value);

template <class T>
requires LongValue<T> || Int64Value<T>
bool read(IPack* pack, FourCC key, T* value) {
  std::conditional_t<LongValue<T>, int32_t, int64_t> number = 0;
  if (!read(pack, key, &number)) return false;
  *value = static_cast<T>(number);
  return true;
}

/// Several items, as pairs of key and destination, up to the first failure.
template <class T, class... More>
bool read(IPack* pack, FourCC key, T* value, FourCC nextKey, More... more) {
  return read(pack, key, value) && read(pack, nextKey, more...);
}

/// Fails only when the item is there and cannot be read.
template <class T>
bool readIfPresent(IPack* pack, FourCC key, T* value) {
  return !has(pack, key) || read(pack, key, value);
}

/// An item that must be there: a missing one is reported.
template <class T>
std::optional<T> get(IPack* pack, FourCC key) {
  T value{};
  if (!read(pack, key, &value)) return std::nullopt;
  return value;
}

/// An item that may be missing, which is no error.
template <class T>
std::optional<T> find(IPack* pack, FourCC key) {
  return has(pack, key) ? get<T>(pack, key) : std::nullopt;
}

/// A copy of a nested pack, with `get`'s and `find`'s treatment of a missing one.
CInterfacePtr<IPack> getPack(IPack* pack, FourCC key);
CInterfacePtr<IPack> findPack(IPack* pack, FourCC key);

// ---- Building records. The pack must not be null.

bool put(IPack* pack, FourCC key, int64_t value);
bool put(IPack* pack, FourCC key, double value);
bool put(IPack* pack, FourCC key, const GUID& value);
bool put(IPack* pack, FourCC key, const CXString& value);
bool put(IPack* pack, FourCC key, IPack* value);
bool put(IPack* pack, FourCC key, std::span<const uint8_t> value);
bool put(IPack* pack, FourCC key, std::span<const int32_t> value);

// A template, so that pointers and text literals never pass for truth values.
bool put(IPack* pack, FourCC key, std::same_as<bool> auto value) { return SUCCEEDED(pack->recPutBool(key, value)); }

bool put(IPack* pack, FourCC key, LongValue auto value) {
  return SUCCEEDED(pack->recPutLong(key, static_cast<int32_t>(value)));
}

bool put(IPack* pack, FourCC key, Int64Value auto value) { return put(pack, key, static_cast<int64_t>(value)); }

/// Several items, as pairs of key and value, up to the first failure.
template <class T, class... More>
bool put(IPack* pack, FourCC key, const T& value, FourCC nextKey, const More&... more) {
  return put(pack, key, value) && put(pack, nextKey, more...);
}

/// A new record of pairs of key and value; empty on failure.
template <class... Items>
CInterfacePtr<IPack> record(const Items&... items) {
  auto pack = newRecordPack();
  return pack && put(pack, items...) ? pack : nullptr;
}

}  // namespace packs
