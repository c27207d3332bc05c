/*
 * Makes an empty file in a folder, lets the caller fill it, and deletes it again unless the caller
 * keeps it. `openForWriting` directs the content to the file of an AssetReplacement, and `keep`
 * puts that in place and gives the asset away. Giving it away empties `asset_`, which is how the
 * destructor knows that nothing is left to delete.
 */
#include "plugins/sdk/processor/result_asset.h"

#include "base/error/error.h"
#include "base/file/companions.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"

namespace {

std::string pathOf(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  return file && SUCCEEDED(file->GetPath(&path)) ? nativePath(path) : std::string();
}

CXString nameApartFromStrangers(const CXString& name, IAssetAccess* folder, IAssetAccess* source) {
  const std::string place = pathOf(folder);
  auto names = place.empty() ? std::nullopt : platform::listFolder(place);
  // A folder without a path, or one that cannot be listed, leaves the name as it is.
  if (!names) return name;
  if (const std::string path = pathOf(source); !path.empty() && platform::parentPath(path) == place) {
    const std::string_view own = platform::fileName(path);
    // XMP files that describe the source are taken off the list, so they don't push the result to
    // another name. This matters only when the source lies in the same folder.
    std::erase_if(*names, [&](const std::string& other) { return isXmpName(other) && describes(other, own); });
  }
  return NewNames(*names).add({&name, 1}).front();
}

}  // namespace

ResultAsset::ResultAsset(IAssetStoreMgr* stores, IAssetAccess* folder, const TargetFile& file, IAssetAccess* source) {
  // A folder names and makes a file after the asset that it is to be a copy of.
  CInterfacePtr<IAssetAccess> model;
  const StreamAssetDescription description{
      .name = source ? nameApartFromStrangers(file.name, folder, source) : file.name,
      .macType = file.macType,
      .macCreator = file.macCreator,
      .extension = file.extension};
  if (!stores || !folder || FAILED(stores->CreateStreamAssetAccess(description, model.out())) ||
      FAILED(folder->CopyInto(kFileAssetType, 0, model, asset_.out()))) {
    asset_.release();
  }
}

ResultAsset::~ResultAsset() {
  const ErrorSilencer quiet;
  // The stream goes before the replacement whose file it writes, and both before the asset is
  // deleted, since Windows may refuse to delete a file that is still open.
  stream_ = nullptr;
  content_.reset();
  if (asset_ && !asset_->IsContainer()) asset_->Delete();
}

CInterfacePtr<IDataStream> ResultAsset::openForWriting() {
  if (!asset_) return nullptr;
  content_ = std::make_unique<AssetReplacement>(asset_);
  if (!content_->file()) {
    failFileOperation(Error::kReadWriteFailed);
    return nullptr;
  }
  stream_ = openFileStream(content_->path(), StreamMode::kWrite);
  return stream_;
}

CInterfacePtr<IAssetAccess> ResultAsset::keep() {
  // A write that fails late shows up here. Returning before the commit leaves `asset_` set, so the
  // destructor deletes the unfinished asset.
  if (stream_ && FAILED(stream_->flush())) return nullptr;
  stream_ = nullptr;
  // Without an earlier `openForWriting` there is no content to commit, and the asset is handed
  // over as it is.
  if (const auto content = std::move(content_); content && !content->commit()) {
    failFileOperation(Error::kReadWriteFailed);
    return nullptr;
  }
  return std::move(asset_);
}
