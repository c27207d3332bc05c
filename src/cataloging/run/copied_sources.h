// What a catalog with a central folder remembers of the assets that it has copied there.
#pragma once

#include "cataloging/run/asset_helpers.h"

struct ICatalog;

namespace cataloging {

/// Gives the catalog the fields, without which a source would be taken for a new asset each time. Leaves a catalog
/// alone whose fields the user may not change.
void createSourceFields(CAppEnv* env, ICatalog* catalog);
/// For a record that takes the place of the copy's own one, with which the source would be forgotten. Does not save.
bool takeSourceOf(IAssetTag* copied, IAssetTag* record);

}  // namespace cataloging
