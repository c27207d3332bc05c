// How the catalogs of a collection are told apart.
#pragma once

#include <vector>

#include "base/text/cxstring.h"

struct IAssetTagSuperCollection;
struct ICatalog;

/// The catalog's file; for one on a server "//user@server/path".
CXString catalogPathOf(ICatalog* catalog);
/// The same for every user and every name of the server, which windows may know by its number, and a colleague's
/// collection by its name. Empty for a local catalog, and for a closed one.
CXString placeOnServer(ICatalog* catalog);
/// In the collection's order. Catalogs of the same name have their paths added. Empty when one has no name, as without
/// a connection.
std::vector<CXString> distinctCatalogNames(IAssetTagSuperCollection& records);
