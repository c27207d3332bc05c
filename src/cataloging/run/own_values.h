// The values that the cataloger itself gives a record, through the cataloging tag.
#pragma once

class CCatalogerAssetTag;
struct IAssetAccess;
struct IAssetInformation;
struct ICatalog;

namespace cataloging {

/// Before the plug-ins run: name, user and dates.
bool readAssetInformation(ICatalog* catalog, IAssetAccess* asset, CCatalogerAssetTag* tag);
/// A record that is named after its asset follows the asset's new name; a name that the user has chosen stays.
void followAssetName(IAssetAccess* asset, IAssetInformation* record);
/// After them: what follows from the thumbnail, the size and the resolution.
bool postProcessAssetInformation(CCatalogerAssetTag* tag, IAssetInformation* record);

}  // namespace cataloging
