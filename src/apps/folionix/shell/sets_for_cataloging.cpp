#include "apps/folionix/shell/sets_for_cataloging.h"

#include "apps/folionix/shell/remembered.h"
#include "base/error/error.h"
#include "interfaces/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"

namespace shell {
namespace {

enum class CatalogingError : int32_t { kNoHandlingSet = 3006 };

std::optional<SetChoice> handlingSetFor(CMultiCatalogCollection& collection, ICatalog* catalog,
                                        const CXString& wanted) {
  CXString catalogName;
  uint32_t count = 0;
  if (FAILED(catalog->getCatalogName(&catalogName)) || !collection.AH_GetCount(catalog, &count)) return std::nullopt;
  if (count == 0) {
    reportError(CatalogingError::kNoHandlingSet, catalogName);
    return std::nullopt;
  }
  const ErrorSilencer silence;
  if (bool exists = false; !wanted.isEmpty() && collection.AH_SetExists(wanted, catalog, &exists) && exists) {
    return SetChoice{wanted};
  }
  SetChoice choice;
  if (count > 1 && collection.AH_GetDefaultSet(kCatalogingSetKind, catalog, &choice.name)) {
    if (asksForHandlingSet()) collection.AH_GetAskState(catalogName, &choice.ask);
  } else {
    collection.AH_GetIndSet(0, catalog, &choice.name);
    choice.ask = count > 1;
  }
  return choice;
}

/// A catalog need not have any.
SetChoice templateFor(CMultiCatalogCollection& collection, ICatalog* catalog, const CXString& wanted) {
  const ErrorSilencer silence;
  if (bool exists = false; !wanted.isEmpty() && collection.PT_SetExists(wanted, catalog, &exists) && exists) {
    return {wanted};
  }
  uint32_t count = 0;
  SetChoice choice;
  collection.PT_GetCount(catalog, &count);
  if (count == 1) collection.PT_GetIndSet(0, catalog, &choice.name);
  if (count > 1) collection.PT_GetDefaultSet(catalog, &choice.name);
  // It says who may see the new records, which is nobody's guess.
  choice.ask = count > 0 && (!wanted.isEmpty() || choice.name.isEmpty());
  return choice;
}

}  // namespace

std::optional<SetsForCataloging> setsForCataloging(CMultiCatalogCollection& collection, ICatalog* catalog,
                                                   const CXString& handlingSet, const CXString& permissionTemplate) {
  auto set = handlingSetFor(collection, catalog, handlingSet);
  if (!set) return std::nullopt;
  return SetsForCataloging{std::move(*set), templateFor(collection, catalog, permissionTemplate)};
}

}  // namespace shell
