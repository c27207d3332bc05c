#include "plugins/sdk/store/known_files.h"

#include "base/file/path.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"

std::string fileStateOf(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  const auto status = file && SUCCEEDED(file->GetPath(&path)) ? platform::fileStatus(nativePath(path)) : std::nullopt;
  if (!status) return {};
  std::string state = nativePath(path);
  for (const uint64_t part :
       {status->device, status->inode, status->size, static_cast<uint64_t>(status->modified.seconds),
        uint64_t{status->modified.nanoseconds}}) {
    state += '\n' + std::to_string(part);
  }
  return state;
}
