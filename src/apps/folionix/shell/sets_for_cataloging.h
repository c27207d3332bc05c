// With which sets a catalog takes new records.
#pragma once

#include <optional>

#include "base/text/cxstring.h"

class CMultiCatalogCollection;
struct ICatalog;

namespace shell {

/// The name of a set, and whether it is only a proposal for the user.
struct SetChoice {
  CXString name;
  bool ask = false;
};

struct SetsForCataloging {
  SetChoice handlingSet;
  SetChoice permissionTemplate;
};

/// The wanted ones, or in place of those that the catalog does not know its only one or its default. A
/// permission template is only proposed when it isn't the wanted one, or the first of several without a default.
/// Reports an error when there is no asset handling set.
std::optional<SetsForCataloging> setsForCataloging(CMultiCatalogCollection& collection, ICatalog* catalog,
                                                   const CXString& handlingSet, const CXString& permissionTemplate);

}  // namespace shell
