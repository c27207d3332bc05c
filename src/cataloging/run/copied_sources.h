// What a catalog with a central folder remembers of the assets that it has copied there.
#pragma once

#include "cataloging/run/asset_helpers.h"

struct ICatalog;

namespace cataloging {

/// Gives the catalog the fields, without which a source would be taken for a new asset each time. Leaves a catalog
/// alone whose fields the user may not change.
void createSourceFields(CAppEnv* env, ICatalog* catalog);

/// The modification states of a source and of its copy, right after copying.
struct CopiedState {
  CXString source;
  CXString copy;
};

std::optional<CopiedState> readCopiedState(IAssetInformation* record);
/// A catalog without the field is left alone.
bool writeCopiedState(IAssetInformation* record, const CopiedState& state);

}  // namespace cataloging
