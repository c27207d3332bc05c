#include "plugins/sdk/filter/data_replacement.h"

#include <cerrno>

#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/atomic_file.h"
#include "plugins/sdk/filter/filter_helpers.h"

filter::DataReplacement::DataReplacement(IAssetAccess* asset) : asset_(asset) {
  CInterfacePtr<IAssetAccess> source;
  if (const auto wrapper = queryInterface<IMultiTypeAsset>(asset)) wrapper->GetSourceAccess(source.out());
  const auto file = queryInterface<IWinFileAssetAccess>(source ? source.get() : asset);
  CXString path;
  if (!file || FAILED(file->GetPath(&path))) return;
  path_ = path;
  before_ = platform::fileStatus(nativePath(path));
}

bool filter::DataReplacement::commit(std::span<const uint8_t> bytes) {
  if (path_) {
    const std::string target = nativePath(*path_);
    platform::AtomicFile successor(target, platform::FilePrivacy::kByUmask, platform::CopyDraft(target));
    if (before_ && successor.write(bytes.data(), bytes.size()) && successor.commitOver(*before_)) return true;
    return errno == ESTALE ? failFileOperation(Error::kReadWriteFailed, *path_)
                           : fail(Error::kReadWriteFailed, *path_, SystemError{errno});
  }
  const auto stream = openData(asset_, StreamMode::kWrite);
  return stream && SUCCEEDED(stream->setPosition(0)) && streams::write(stream, bytes) &&
         SUCCEEDED(stream->setSize(bytes.size())) && SUCCEEDED(stream->flush());
}
