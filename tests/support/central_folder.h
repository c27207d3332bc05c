// Gives catalogs a folder for their assets.
#pragma once

#include <filesystem>

#include "cataloging/run/asset_helpers.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "model/session/app_env.h"
#include "tests/support/results.h"

enum class CentralFolderUse : int32_t {
  kCopies = 2,  ///< All that is cataloged is copied there.
  kStrict = 3,  ///< Records and assets stay together as well.
};

/// Creates the folder if it is missing.
inline void setCentralFolder(CAppEnv* env, ICatalog* catalog, const std::string& path,
                             CentralFolderUse use = CentralFolderUse::kCopies) {
  std::filesystem::create_directories(path);
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(path, folder.out()));
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  ASSERT_OK(properties->setCentralAssetLocation(cataloging::assetOf(env, folder)));
  ASSERT_OK(properties->setCentralAssetLocationUsage(static_cast<int32_t>(use)));
  ASSERT_OK(properties->save());
}
