// A stored record as the plug-ins see it when its metadata are written back or removed.
#pragma once

#include "cataloging/tag/cataloger_asset_tag.h"

/// A cataloging asset tag in its write-back step, with the record's values. `categories` may be null.
CInterfacePtr<CCatalogerAssetTag> newWriteBackRecord(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                     IAssetTag* record);
