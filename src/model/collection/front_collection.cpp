#include "model/collection/front_collection.h"

#include "model/collection/multi_catalog_collection.h"

namespace {

CRefPtr<CMultiCatalogCollection> (*frontSource)() = nullptr;

}  // namespace

CRefPtr<CMultiCatalogCollection> frontCollection() { return frontSource ? frontSource() : nullptr; }

void setFrontCollectionSource(CRefPtr<CMultiCatalogCollection> (*source)()) { frontSource = source; }
