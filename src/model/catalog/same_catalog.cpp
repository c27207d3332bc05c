#include "model/catalog/same_catalog.h"

#include "base/error/error.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/catalog_names.h"
#include "services/databases/catalog_utilities.h"

bool isSameCatalog(ICatalog* a, ICatalog* b) {
  if (a == b) return a != nullptr;
  const ErrorSilencer quiet;
  if (const auto database = databaseOf(a); database && isSameObject(database, databaseOf(b))) return true;
  const CXString place = placeOnServer(a);
  if (!place.isEmpty()) return place == placeOnServer(b);
  const auto isWhereOtherIs = [](ICatalog* catalog, ICatalog* other) {
    const auto reference = other ? catalogReferenceOf(other) : std::nullopt;
    return reference && isCatalogAt(catalog, *reference);
  };
  // The path of one whose file was replaced leads to the other.
  return isWhereOtherIs(b, a) && isWhereOtherIs(a, b);
}
