// The values that the cataloger itself gives a record, through the cataloging tag.
#pragma once

#include <cstdint>

class CCatalogerAssetTag;
struct IAssetAccess;
struct IAssetInformation;
struct ICatalog;

namespace cataloging {

/// Before the plug-ins run: name, user and dates.
bool readAssetInformation(ICatalog* catalog, IAssetAccess* asset, CCatalogerAssetTag* tag);
/// A record that is named after its asset follows the asset's new name; a name that the user has chosen stays.
void followAssetName(IAssetAccess* asset, IAssetInformation* record);

/// What people have turned in the record alone. The size is the one from before.
struct TurnedThumbnail {
  int32_t quarterTurns = 0;
  uint32_t width = 0;
  uint32_t height = 0;
};
TurnedThumbnail turnedThumbnailOf(IAssetInformation* record);
/// After the plug-ins: what follows from the thumbnail, the size and the resolution. The asset's new thumbnail is
/// turned as the former one was.
bool postProcessAssetInformation(CCatalogerAssetTag* tag, IAssetInformation* record,
                                 const TurnedThumbnail& former = {});

}  // namespace cataloging
