// The values that the cataloger itself gives a record, through the cataloging tag.
#pragma once

class CCatalogerAssetTag;
struct IAssetAccess;
struct IAssetInformation;
struct ICatalog;

namespace cataloging {

/// Before the plug-ins run: name, user and dates. `updated` is null for a new record.
bool readAssetInformation(ICatalog* catalog, IAssetAccess* asset, CCatalogerAssetTag* tag, IAssetInformation* updated);
/// A record that is named after its asset follows the asset's new name; a name that the user has chosen stays.
void followAssetName(IAssetAccess* asset, IAssetInformation* record);
/// After them: what follows from the thumbnail, the size and the resolution.
bool postProcessAssetInformation(CCatalogerAssetTag* tag, IAssetInformation* record);

}  // namespace cataloging
