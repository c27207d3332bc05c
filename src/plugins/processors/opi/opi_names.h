// Finds the other file of a picture by its name. A layout picture lies in a folder "layouts" within that of the fine
// picture, or beside it under its name with a further extension. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/com/interface_ptr.h"

/// `name` is that of the fine picture in the folder. Null when there is no layout picture.
CInterfacePtr<IAssetAccess> FindLowResByName(IAssetAccess* folder, const CXString& name,
                                             const CXString& layoutExtension);
/// `name` is that of the layout picture in the folder.
CInterfacePtr<IAssetAccess> FindHiResByName(IAssetAccess* folder, const CXString& name,
                                            const CXString& layoutExtension);
/// A first test, for the many files that are one of no two.
bool mayHaveLowRes(IAssetAccess* asset);
/// Whether pictures in the folder are layout pictures.
bool isLayoutFolder(IAssetAccess* folder);
