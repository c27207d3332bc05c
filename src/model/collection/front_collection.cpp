#include "model/collection/front_collection.h"

#include "model/collection/multi_catalog_collection.h"

namespace {

CRefPtr<CMultiCatalogCollection> (*frontSource)() = nullptr;
std::vector<CRefPtr<CMultiCatalogCollection>> (*openSource)() = nullptr;

}  // namespace

CRefPtr<CMultiCatalogCollection> frontCollection() { return frontSource ? frontSource() : nullptr; }

void setFrontCollectionSource(CRefPtr<CMultiCatalogCollection> (*source)()) { frontSource = source; }

std::vector<CRefPtr<CMultiCatalogCollection>> openCollections() {
  return openSource ? openSource() : std::vector<CRefPtr<CMultiCatalogCollection>>();
}

void setOpenCollectionsSource(std::vector<CRefPtr<CMultiCatalogCollection>> (*source)()) { openSource = source; }
