// A stored record as the plug-ins see it when its metadata are written back or removed.
#pragma once

#include "interfaces/catalog/asset_information.h"
#include "platform/com/interface_ptr.h"

struct CAppEnv;
struct IAssetTag;
struct ICatalog;
struct ICategories;

/// A cataloging asset tag in its write-back step, with the record's values. `categories` may be null.
CInterfacePtr<IAssetInformation> newWriteBackRecord(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                    IAssetTag* record);
