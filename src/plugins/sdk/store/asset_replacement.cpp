#include "plugins/sdk/store/asset_replacement.h"

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"

AssetReplacement::AssetReplacement(IAssetAccess* asset) : asset_(asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  if (CXString path; file && SUCCEEDED(file->GetPath(&path))) {
    const std::string target = nativePath(path);
    before_ = platform::fileStatus(target);
    if (before_ && before_->size == 0) {
      // A new file keeps the draft for itself until somebody writes to it.
      const ErrorSilencer quiet;
      CInterfacePtr<IDataStream> released;
      asset->OpenDataStream(StreamMode::kWrite, released.out());
      before_ = platform::fileStatus(target);
    }
    atomic_.emplace(target, platform::FilePrivacy::kByUmask, platform::CopyDraft(target));
  } else {
    temporary_.emplace();
  }
}

bool AssetReplacement::commit() {
  return atomic_ ? atomic_->commitOver(before_.value_or(platform::FileStatus())) : copyIntoAsset();
}

bool AssetReplacement::copyIntoAsset() {
  const auto finished = openFileStream(temporary_->path());
  CInterfacePtr<IDataStream> target;
  const auto size = finished ? streams::size(finished) : std::nullopt;
  return size && SUCCEEDED(asset_->OpenDataStream(StreamMode::kWrite, target.out())) &&
         SUCCEEDED(target->setPosition(0)) && streams::copyAll(finished, target) && SUCCEEDED(target->setSize(*size)) &&
         SUCCEEDED(target->flush());
}
