// Which files a served catalog gives its users.
#pragma once

struct IAsset;
struct IAssetStoreMgr;
struct IDatabase;
struct IQuery;

namespace served_assets {

/// Whether a record that the thread's user may see has that asset. A null `filter` restricts nothing.
bool isAssetOfRecord(IDatabase* catalog, IQuery* filter, IAssetStoreMgr* stores, IAsset* asset);

}  // namespace served_assets
