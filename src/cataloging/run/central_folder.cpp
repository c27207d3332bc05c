#include "cataloging/run/central_folder.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/run/copied_sources.h"
#include "cataloging/run/other_photo.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/options/option_ids.h"
#include "platform/system/file_system.h"

namespace cataloging {
namespace {

enum LocationUsage : int32_t { kAsHandlingSetSays = 1, kAlways = 2, kExclusively = 3 };

AssetPtr containerOf(IAssetAccess* asset) {
  AssetPtr container;
  if (asset) asset->GetContainer(container.out());
  return container;
}

}  // namespace

bool CentralFolder::find(ICatalog* catalog) {
  catalog_ = catalog;
  folder_ = nullptr;
  deletesSources_ = false;
  carried_.folders() = {};
  files_.clear();
  CInterfacePtr<ICatalogProperties> properties;
  int32_t usage = 0;
  if (FAILED(catalog->getPropertiesObject(properties.out())) ||
      FAILED(properties->getCentralAssetLocationUsage(&usage))) {
    return false;
  }
  if (usage == kAsHandlingSetSays) {
    const auto wanted = integerOption(env_, option_id::kCopyToCentralAssetLocation);
    if (!wanted || !*wanted) return wanted.has_value();
  } else if (usage != kAlways && usage != kExclusively) {
    return true;
  }

  deletesSources_ = integerOption(env_, option_id::kDeleteAssetAfterCopy).value_or(0);
  copiesSubAssets_ = integerOption(env_, option_id::kCopySubAssetsToCollectionFolder).value_or(0);
  CInterfacePtr<IAsset> location;
  if (SUCCEEDED(properties->getCentralAssetLocation(env_->assetStoreMgr, location.out()))) folder_ = accessOf(location);
  if (!folder_) uerCollectLastError(moduleString(CatalogingText::kCentralFolder));
  if (folder_ && !deletesSources_) {
    createSourceFields(env_, catalog);
    carried_.addUnrecorded(folder_, {env_, catalog_});
  }
  if (folder_ && deletesSources_) {
    carried_.addLeftovers(folder_, {env_, catalog_}, CarriedFiles::Recorded::kToo);
  }
  return folder_ != nullptr;
}

bool liesBelow(CAppEnv* env, IAssetAccess* folder, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  const auto isInside = [folder](IAssetAccess* inner) {
    auto container = containerOf(inner);
    while (container && !isSameAsset(container, folder)) container = containerOf(container);
    return container != nullptr;
  };
  if (isInside(asset)) return true;
  const auto path = localFilePath(asset);
  const auto real = path ? platform::realPath(nativePath(*path)) : std::nullopt;
  AssetPtr target;
  return real && *real != nativePath(*path) &&
         SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(osFileSpec(*real), target.out())) && isInside(target);
}

std::vector<std::string> CentralFolder::filesWithNumber(uint64_t number) {
  const auto path = files_.empty() && folder_ ? localFilePath(folder_) : std::nullopt;
  std::vector<std::string> folders;
  if (path) folders.push_back(nativePath(*path));
  for (size_t index = 0; index < folders.size(); ++index) {
    const std::string folder = folders[index];
    for (const platform::FolderEntry& entry :
         platform::listEntries(folder).value_or(std::vector<platform::FolderEntry>())) {
      std::string inner = platform::joinPath(folder, entry.name);
      if (entry.isFolder) {
        // A waste basket is hidden.
        if (!entry.name.starts_with('.')) folders.push_back(std::move(inner));
      } else {
        files_.emplace(entry.inode, std::move(inner));
      }
    }
  }
  const auto [first, last] = files_.equal_range(number);
  std::vector<std::string> found;
  std::transform(first, last, std::back_inserter(found), [](const auto& file) { return file.second; });
  return found;
}

bool CentralFolder::describeSamePhoto(const std::string& xmpFile, const std::string& copy) {
  const auto withoutEnding = [](const std::string& path) { return path.substr(0, path.rfind('.')); };
  const std::string name = withoutEnding(xmpFile);
  const auto photos = carried_.folders().sources.assetsOf(xmpFile).value_or(std::vector<std::string>());
  return std::ranges::any_of(photos, [&](const std::string& photo) {
    const std::string path = platform::joinPath(platform::parentPath(xmpFile), photo);
    const std::string ofCopy = withoutEnding(copy) + path.substr(std::min(name.size(), path.size()));
    return platform::exists(ofCopy) &&
           (!showAnother(path, ofCopy, /*isSameFile=*/false) || holdSamePicture(path, ofCopy));
  });
}

bool CentralFolder::copyIfWanted(IAssetAccess* asset, bool isSubAsset, AssetCopy* copy) const {
  if (!folder_ || (isSubAsset && !copiesSubAssets_) || holds(asset)) return true;
  copy->keepNamesOf({env_, catalog_});
  {
    const ErrorSilencer mode(isSubAsset ? uerMode::kSilent : uerGetMode());
    if (!copy->create(env_, folder_, asset) || !copy->copyData()) {
      copy->discard();
      return isSubAsset;
    }
  }
  const bool isWhole = std::ranges::all_of(relatedFilesOf(env_, asset),
                                           [copy](IAssetAccess* companion) { return copy->addCompanion(companion); }) &&
                       areSettled(copy->files(), deletesSources_ ? SourcesAre::kToGo : SourcesAre::kToStay);
  if (!isWhole) return false;
  // Before there is a record: should the run end there, the next one knows the copies again.
  if (deletesSources_) {
    std::ranges::for_each(copy->files(), markAsMoving);
  } else {
    carried_.noteMade(copy->files());
  }
  return true;
}

std::shared_ptr<AssetCopy> CentralFolder::findRecordedCopy(IAssetAccess* source) {
  const AssetPtr found = deletesSources_ ? carried_.copyOf(source) : nullptr;
  if (!found || CatalogPlace{env_, catalog_}.recordsOf(found).ids.empty()) return nullptr;
  const ErrorSilencer quiet;
  const auto copy = newCopy();
  return copyIfWanted(source, false, copy.get()) && cataloging::isSameAsset(copy->asset(), found) ? copy : nullptr;
}

void CentralFolder::deleteSourceIfWanted(const AssetCopy& copy) {
  if (!deletesSources_) return;
  const auto tellThatItStays = [name = getAssetName(copy.files().front().source)] {
    uerCollectLastError(name.value_or(CXString()));
  };
  sources_.add({env_, catalog_}, copy.files(), tellThatItStays);
  if (!sources_.deleteDue()) uerCollectLastError();
}

void CentralFolder::deleteSources() {
  if (!sources_.finish()) uerCollectLastError();
}

}  // namespace cataloging
