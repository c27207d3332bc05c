// Which files a served catalog gives its users.
#pragma once

#include <string>

#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_host.h"
#include "platform/com/interface_ptr.h"

struct IAssetStoreMgr;
struct IDatabase;
struct IQuery;

namespace served_assets {

/// Whether a record that the thread's user may see has that asset. A null `filter` restricts nothing.
bool isAssetOfRecord(IDatabase* catalog, IQuery* filter, IAssetStoreMgr* stores, IAsset* asset);
/// The file or archive that the asset lies in. Null for one that is a file itself.
CInterfacePtr<IAsset> containerOf(IAssetStoreMgr* stores, IAsset* asset);

/// Whether users can be given the asset at all. Records don't tell, as users store references too. Catalogs and the
/// server's own files stay with the administrator, and others write only on the server's volumes.
bool isOpenToUsers(IAsset* asset, AssetUse use);
/// The same for a file, by a path without links.
bool isFileOpenToUsers(const std::string& path, AssetUse use);

}  // namespace served_assets
