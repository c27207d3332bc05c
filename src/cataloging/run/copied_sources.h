// What a catalog with a central folder remembers of the assets that it has copied there.
#pragma once

#include "cataloging/run/asset_helpers.h"

struct ICatalog;

namespace cataloging {

/// The modification states, where the other fields tell of the source itself. `KnownState` reads and writes them.
inline constexpr GUID kSourceAssetState = "FEC753C8-7B95-47B2-9C59-A253CAF5795E"_guid;

/// Gives the catalog the fields, without which a source would be taken for a new asset each time. Leaves a catalog
/// alone whose fields the user may not change.
void createSourceFields(CAppEnv* env, ICatalog* catalog);

}  // namespace cataloging
