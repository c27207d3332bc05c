// The collections that the user works with, for code that runs with windows as well as without.
#pragma once

#include <vector>

#include "services/heap/ref.h"

class CMultiCatalogCollection;

/// Of the front window; empty without one. Main thread only.
CRefPtr<CMultiCatalogCollection> frontCollection();

/// For the program that has windows. Null takes the source away.
void setFrontCollectionSource(CRefPtr<CMultiCatalogCollection> (*source)());

/// Of all windows; none without them. Main thread only.
std::vector<CRefPtr<CMultiCatalogCollection>> openCollections();

/// As `setFrontCollectionSource`.
void setOpenCollectionsSource(std::vector<CRefPtr<CMultiCatalogCollection>> (*source)());
