// The names in the path of a category. Its separator is a colon, and a colon in a name is written twice, so that
// "a:::b" stands for "b" in "a:" and for ":b" in "a".
#pragma once

#include <optional>

#include "base/text/cxstring.h"

namespace category_path {

/// The next category of a path, of which `name` has been taken and `rest` is left. What `find` knows decides where the
/// name ends; both stay the same when it knows none.
template <class Find>
std::optional<int32_t> findNext(CXString* name, CXString* rest, Find find) {
  if (const std::optional<int32_t> id = find(*name)) return id;
  CXString shorter = *name;
  CXString longer = *rest;
  while (!rest->isEmpty() && shorter.length() > 1 && shorter.endsWith(":")) {
    shorter = shorter.substring(0, shorter.length() - 1);
    longer = CXString("::") + longer;
    if (const std::optional<int32_t> id = find(shorter)) {
      *name = shorter;
      *rest = longer;
      return id;
    }
  }
  return std::nullopt;
}

}  // namespace category_path
