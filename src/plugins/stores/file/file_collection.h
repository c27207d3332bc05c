// Files and folders that the user has chosen or dropped. One caller uses it at a time.
#pragma once

#include <vector>

#include "base/file/path.h"
#include "platform/system/file_system.h"
#include "plugins/stores/file/file_access.h"

class CFileAssetCollection final : public ComObject<IAssetAccessCollection> {
 public:
  CFileAssetCollection(IOptions* options, std::vector<CXString> paths) : options_(options), paths_(std::move(paths)) {}

  HRESULT GetCount(int32_t* count) override {
    *count = static_cast<int32_t>(paths_.size());
    return S_OK;
  }

  HRESULT GetItem(int32_t index, IAssetAccess** asset) override {
    if (index < 0 || index >= std::ssize(paths_)) return fail(Error::kIndexOutOfRange);
    std::string path = nativePath(paths_[index]);
    const auto status = platform::fileStatus(path, platform::Links::kKeep);
    if (status && status->kind == platform::FileKind::kLink &&
        file_option::isOn(options_, file_option::kFollowShortcuts)) {
      path = platform::realPath(path).value_or(path);
    }
    return CWinFileAssetAccess::open(options_, path).handOut(asset);
  }

 private:
  const CInterfacePtr<IOptions> options_;
  const std::vector<CXString> paths_;
};
