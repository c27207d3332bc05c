// A record's own asset, and no other file that happens to lie at its path on this computer.
#pragma once

#include "base/product/product_info.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selected_record.h"

/// Whether the catalog lies on a server, whose disks this computer need not reach.
bool isServed(ICatalog* catalog);
/// Whether a record failed because its catalog, which may be null, no longer answers. Then what the catalog says of
/// that is told in place of what came of it, such as half an asset.
bool hasFailedWithoutCatalog(ICatalog* catalog);
/// Whether a file that lies where the record's own one did is certainly another one.
bool isOtherInItsPlace(const SelectedRecord& record, IAssetAccess* asset);
/// A camera that numbers its photos anew, or somebody who has moved some, gives their places to others. These are not
/// to be moved, turned, sent, shown or described in their stead, which fails with SelectionError::kPlaceIsTaken. An
/// edited photo stays the record's own.
bool checkIsNoOther(const SelectedRecord& record, IAssetAccess* asset);
/// `flags` are those of `run_flag`. Null, with the reason reported: SelectionError::kOnServer when only the server can
/// reach it, SelectionError::kPlaceIsTaken when another file lies in its place, and Error::kFileNotFound when nobody
/// has it any more. After any other error it may still be there. The user is asked for its medium if `mayAsk`.
AssetPtr openOwnAsset(const SelectedRecord& record, uint32_t flags, bool mayAsk = updGetProductHasUI());
/// Null for one that is not here. No server is asked for that, so it is quick for thousands that are missing.
AssetPtr openOwnAssetHere(const SelectedRecord& record);
