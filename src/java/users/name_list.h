// The names that a server answers as a list pack.
#pragma once

#include <vector>

#include "base/values/pack_access.h"

/// Fails for a list that holds anything but texts.
inline bool readNames(IPack* list, std::vector<CXString>* names) {
  const packs::LockedBytes bytes(list);
  for (const PackItem& item : bytes.view()) {
    auto text = item.value.asString();
    if (!text) return fail(Error::kBadArgument);
    names->emplace_back(std::move(*text));
  }
  return true;
}

/// From an operation that hands out such a list.
template <class Operation>
bool getNames(std::vector<CXString>* names, const Operation& getList) {
  CInterfacePtr<IPack> list;
  return getList(list.out()) && readNames(list, names);
}
