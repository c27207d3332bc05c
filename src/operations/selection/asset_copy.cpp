#include "operations/selection/asset_copy.h"

#include <algorithm>
#include <tuple>

#include "base/error/error.h"
#include "base/file/path.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "model/session/app_env.h"
#include "operations/selection/selection_texts.h"

namespace {

CXString nameOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CXString name;
  asset->GetName(&name);
  return name;
}

std::optional<platform::FileStatus> stateOf(IAssetAccess* asset) {
  const auto path = localFilePath(asset);
  return path ? platform::fileStatus(nativePath(*path)) : std::nullopt;
}

bool isSettled(const CopiedFile& file) {
  const auto state = file.state ? stateOf(file.source) : std::nullopt;
  if (!state) return true;
  const auto contentOf = [](const platform::FileStatus& status) {
    return std::tuple(status.size, status.modified.seconds, status.modified.nanoseconds);
  };
  return (contentOf(*state) == contentOf(*file.state) &&
          !platform::isOpenForWriting(nativePath(*localFilePath(file.source)))) ||
         reportError(SelectionError::kStillWritten, nameOf(file.source));
}

std::u16string_view withoutExtension(const CXString& name) { return name.view().substr(0, name.view().rfind(u'.')); }

/// Names a counterpart that is made after it.
AssetPtr modelNamed(CAppEnv* env, const CXString& name, IAssetAccess* file) {
  const ErrorSilencer quiet;
  StreamAssetDescription description{.name = name};
  file->GetMacTypeCreator(&description.macType, &description.macCreator);
  file->GetExtension(&description.extension);
  AssetPtr model;
  return SUCCEEDED(env->assetStoreMgr->CreateStreamAssetAccess(description, model.out())) ? model : nullptr;
}

}  // namespace

CXString companionName(const CXString& companion, const CXString& assetName, const CXString& newAssetName) {
  const std::pair<std::u16string_view, std::u16string_view> prefixes[] = {
      {assetName.view(), newAssetName.view()}, {withoutExtension(assetName), withoutExtension(newAssetName)}};
  for (const auto& [from, to] : prefixes) {
    const std::u16string_view name = companion.view();
    if (!from.empty() && name.starts_with(from) && name.substr(from.size()).starts_with(u'.')) {
      return CXString(to) + CXString(name.substr(from.size()));
    }
  }
  return companion;
}

bool CopiedFile::hasGone() const { return state && !stateOf(source); }

bool areSettled(std::span<const CopiedFile> files) { return std::ranges::all_of(files, isSettled); }

void AssetCopy::discard() {
  if (!kept_) {
    for (const CopiedFile& file : files_) {
      if (file.copy != asset_) discardAsset(file.copy);
    }
    discardAsset(asset_);
  }
  files_.clear();
  asset_ = nullptr;
  folder_ = nullptr;
  kept_ = false;
}

bool AssetCopy::create(CAppEnv* env, IAssetAccess* container, IAssetAccess* source, ICatalog* catalog,
                       bool withSourceContainer) {
  discard();
  env_ = env;
  catalog_ = catalog;
  source_ = source;
  // Each one keeps its name taken until a better one is found.
  std::vector<AssetPtr> rejected;
  AssetPtr created;
  for (;;) {
    created = createContainedAsset(container, source, catalog, withSourceContainer);
    if (!created || created->IsContainer() || sideFilesOf(env, created, Modules::kAll).empty()) break;
    // Some stores let several assets have one name.
    const bool isVaried = rejected.empty() || nameOf(rejected.back()) != nameOf(created);
    if (!isVaried) break;
    rejected.push_back(created);
  }
  std::ranges::for_each(rejected, discardAsset);
  if (!created || FAILED(created->GetContainer(folder_.out()))) {
    if (created && !created->IsContainer()) discardAsset(created);
    return false;
  }
  asset_ = created;
  // A folder may have been there before, with other files in it.
  kept_ = created->IsContainer();
  return true;
}

bool AssetCopy::copyData() {
  CopiedFile file{source_, asset_, stateOf(source_)};
  if (!asset_ || FAILED(asset_->CopyFrom(source_))) return false;
  files_.insert(files_.begin(), std::move(file));
  return true;
}

bool AssetCopy::addCompanion(IAssetAccess* file) {
  if (!folder_) return false;
  const CXString name = nameOf(file);
  const CXString newName = companionName(name, nameOf(source_), nameOf(asset_));
  const AssetPtr model = newName == name ? nullptr : modelNamed(env_, newName, file);
  const AssetPtr copy = createContainedAsset(folder_, model ? model.get() : file, catalog_);
  if (!copy) return false;
  CopiedFile copied{file, copy, stateOf(file)};
  if (FAILED(copy->CopyFrom(file))) {
    discardAsset(copy);
    return false;
  }
  files_.push_back(std::move(copied));
  return true;
}
