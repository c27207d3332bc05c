#include "model/catalog/same_catalog.h"

#include "base/error/error.h"
#include "operations/catalogs/catalog_helpers.h"

bool isSameCatalog(ICatalog* a, ICatalog* b) {
  if (a == b) return a != nullptr;
  const ErrorSilencer quiet;
  const auto reference = a ? catalogReferenceOf(a) : std::nullopt;
  return reference && isCatalogAt(b, *reference);
}
