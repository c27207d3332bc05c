#pragma once

#include "base/file/mac_file_type.h"
#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"

namespace assets {

/// Fills a type or creator that is empty from the asset's extension, or else with "????".
inline void completeMacCodes(IAssetAccess* asset, CXString& type, CXString& creator) {
  if (!type.isEmpty() && !creator.isEmpty()) return;
  CXString usualType = u"????";
  CXString usualCreator = usualType;
  CXString extension;
  if (SUCCEEDED(asset->GetExtension(&extension))) utlGetMacTypeAndCreator({}, extension, &usualType, &usualCreator);
  if (type.isEmpty()) type = usualType;
  if (creator.isEmpty()) creator = usualCreator;
}

}  // namespace assets
