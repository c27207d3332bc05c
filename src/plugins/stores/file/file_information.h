// What a record learns of a file from the file system, and the categories that mirror its folders.
#pragma once

#include <string>

#include "plugins/sdk/module/field_support.h"

struct IAssetAccess;
struct IAssetInformation;
struct IAssetStoreMgr;

FieldTable fileFields();
FieldTable folderCategoryFields();

/// Without a manager, new folder categories get no reference to their folder.
bool describeFile(const std::string& path, IAssetInformation* record, IAssetStoreMgr* manager);
/// What a server says of a file that does not lie here. Nothing for any other asset.
bool describeServedFile(IAssetAccess* asset, IAssetInformation* record);
