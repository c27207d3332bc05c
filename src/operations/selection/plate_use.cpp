/*
 * Decides whether a colour plate must stay where it is. `isNeeded` rules out other files by their
 * first bytes, then looks for records of the file, and last for main files in its folder that name
 * it. Each folder's main files are searched once and kept for later calls. Wherever something
 * cannot be read, the answer leans towards keeping the file.
 */
#include "operations/selection/plate_use.h"

#include <algorithm>
#include <array>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "model/session/app_env.h"
#include "platform/system/file_system.h"

namespace {

/// Spares the other side files the search.
bool mayBePostScript(IAssetAccess* file) {
  const ErrorSilencer quiet;
  std::array<uint8_t, 4> head{};
  CInterfacePtr<IDataStream> stream;
  // A file that cannot be read may still be a plate, so the search goes on.
  if (FAILED(file->OpenDataStream(StreamMode::kRead, stream.out())) || !streams::readAt(stream, 0, head)) return true;
  const std::string_view start(reinterpret_cast<const char*>(head.data()), head.size());
  return start == "%!PS" || start == "\xC5\xD0\xD3\xC6";
}

bool mayNamePlates(const osFileSpec& name) {
  return name.view().find(u'.') == name.view().npos ||
         std::ranges::any_of(std::array{u".eps", u".dcs", u".main"},
                             [&](const auto* ending) { return name.endsWith(ending, kCompareIgnoreCase); });
}

}  // namespace

std::optional<PlateUse::Pictures> PlateUse::picturesIn(CAppEnv* env, const std::string& folder) {
  const ErrorSilencer quiet;
  const auto names = platform::listFolder(folder);
  // Differs from an empty result: `isNeeded` then answers true, as nobody can tell.
  if (!names) return std::nullopt;
  Pictures pictures;
  for (const std::string& name : *names) {
    const std::string path = platform::joinPath(folder, name);
    AssetPtr picture;
    if (!mayNamePlates(osFileSpec(name)) || platform::isFolder(path) ||
        FAILED(env->assetStoreMgr->CreateFileAssetAccess(osFileSpec(path), picture.out()))) {
      continue;
    }
    for (const AssetPtr& plate : colorPlatesOf(env, picture, Modules::kAll)) {
      if (const auto platePath = localFilePath(plate)) pictures.emplace(*platePath, path);
    }
  }
  return pictures;
}

bool PlateUse::isNeeded(const CatalogPlace& place, IAssetAccess* file) {
  const auto path = localFilePath(file);
  if (!path || !mayBePostScript(file)) return false;
  const auto places = place.withThoseBeside();
  if (std::ranges::any_of(places, [&](const auto& each) { return !each.recordsOf(file).areNone(); })) return true;
  const std::string folder = platform::parentPath(nativePath(*path));
  auto known = folders_.find(folder);
  // A folder that could not be listed is remembered too, and not tried again.
  if (known == folders_.end()) known = folders_.emplace(folder, picturesIn(place.env, folder)).first;
  if (!known->second) return true;
  const auto [first, last] = known->second->equal_range(*path);
  // Checked anew at each call, since main files may have gone after the folder was read. A plate
  // named by two pictures is needed until both are missing.
  return std::any_of(first, last, [](const auto& each) { return !platform::isMissing(each.second); });
}
