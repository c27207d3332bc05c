// How the records of a served catalog reach their server. Each server numbers its own catalogs, so that an ID alone
// does not tell them apart.
#pragma once

#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/network/target.h"
#include "platform/com/interface_ptr.h"

/// Null for the records of a local catalog.
CInterfacePtr<ITarget2> targetOf(IAssetTagCollection* records);
/// Whether both are served by one server, or both are local. Each may be null.
bool areOfOneServer(IAssetTagCollection* records, IAssetTagCollection* others);
