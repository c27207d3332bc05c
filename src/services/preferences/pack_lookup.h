// Quiet look-ups in option packs, which users may edit: what is missing or malformed gives nothing and no error. A null
// pack holds nothing. What is found in an in-process pack is the item itself.
#pragma once

#include "base/error/error.h"
#include "base/values/pack_access.h"

namespace prefs {

using PackPtr = CInterfacePtr<IPack>;

template <class T>
std::optional<T> value(IPack* pack, FourCC key) {
  const ErrorSilencer silence;
  return packs::find<T>(pack, key);
}

/// False, leaving `*result` alone, when there is no such value.
template <class T>
bool read(IPack* pack, FourCC key, T* result) {
  auto found = value<T>(pack, key);
  if (found) *result = std::move(*found);
  return found.has_value();
}

inline int32_t number(IPack* pack, FourCC key, int32_t fallback = 0) {
  return value<int32_t>(pack, key).value_or(fallback);
}
/// Switches are stored as numbers.
inline bool flag(IPack* pack, FourCC key, bool fallback = false) { return number(pack, key, fallback) != 0; }
inline CXString text(IPack* pack, FourCC key) { return value<CXString>(pack, key).value_or(CXString()); }
inline PackPtr child(IPack* pack, FourCC key) { return value<PackPtr>(pack, key).value_or(nullptr); }
/// An id that is stored as text.
bool readID(IPack* pack, FourCC key, GUID* id);

/// The list under that key, which is put there when it is missing.
PackPtr ensureList(IPack* pack, FourCC key);

int32_t countOf(IPack* list);
PackPtr itemAt(IPack* list, int32_t index);
/// Up to the first item that is no pack.
std::vector<PackPtr> items(IPack* list);

inline bool handOut(const PackPtr& pack, IPack** result) { return SUCCEEDED(pack.handOut(result)); }

}  // namespace prefs

struct FoundSet {
  CInterfacePtr<IPack> pack;
  int32_t index = -1;

  explicit operator bool() const { return index >= 0; }
};

/// The first record of a list that has that text under `key`. An empty name finds nothing.
FoundSet findSetInList(IPack* list, FourCC key, const CXString& name, tStringComparisonMode mode);
