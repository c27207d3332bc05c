/*
 * Keeps the scenes of a video in one cache file, named after a hash of the video's identity and
 * the options. The whole identity is stored in the file and compared on loading, so two videos
 * with the same hash are not mixed up. Without an identity path_ stays empty, and load() and
 * save() do nothing. load() sets a file time on each hit, and makeRoom(), called at the end of
 * save(), deletes the files with the oldest modification time.
 */
#include "plugins/stores/video/scenes/scene_cache.h"

#include <algorithm>
#include <functional>

#include "base/error/error.h"
#include "base/file/path.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "plugins/stores/video/scenes/scene_options.h"
#include "plugins/stores/video/scenes/scene_pack.h"

namespace {

// 64 MiB, the limit for a single file as well as for the whole folder.
constexpr uint64_t kMostBytes = 64 << 20;
constexpr FourCC kIdentity = "Iden"_fcc;
constexpr FourCC kScenes = "Scns"_fcc;
constexpr FourCC kScene = "Scen"_fcc;
constexpr FourCC kPicture = "Pict"_fcc;

std::string cacheFolder() { return platform::cacheHome() + "/folionix/scenes"; }

void makeRoom() {
  struct Entry {
    int64_t used;
    uint64_t size;
    std::string path;
  };
  std::vector<Entry> entries;
  uint64_t total = 0;
  for (const std::string& name : platform::listFolder(cacheFolder()).value_or(std::vector<std::string>())) {
    const std::string path = platform::joinPath(cacheFolder(), name);
    if (const auto status = platform::fileStatus(path)) {
      entries.push_back({status->modified.seconds, status->size, path});
      total += status->size;
    }
  }
  std::ranges::sort(entries, {}, &Entry::used);
  // Deletes from the oldest on until the rest fits: with 30, 20 and 25 MiB, removing the first
  // leaves 45 and ends the loop. A file that cannot be removed still counts.
  for (const Entry& entry : entries) {
    if (total <= kMostBytes) return;
    if (platform::removeFile(entry.path)) total -= entry.size;
  }
}

}  // namespace

SceneCache::SceneCache(IAssetAccess* video, const SceneOptions& options) {
  const auto file = queryInterface<IWinFileAssetAccess>(video);
  CXString name;
  if (!file || FAILED(file->GetPath(&name))) return;
  const std::string path = nativePath(name);
  const auto status = platform::fileStatus(path);
  if (!status) return;
  // A changed size or time gives a new identity, so old scenes no longer match. An unused frame
  // step counts as 1, so that its value does not matter.
  const int64_t parts[] = {static_cast<int64_t>(status->size), status->modified.seconds, status->modified.nanoseconds,
                           options.mode(), options.useFrameStep ? options.frameStep : 1};
  // The space keeps neighbouring numbers apart: 1 and 23 would otherwise read like 12 and 3.
  for (const int64_t part : parts) identity_ += std::to_string(part) + ' ';
  identity_ += path;
  path_ = platform::joinPath(cacheFolder(), std::to_string(std::hash<std::string>()(identity_)));
}

std::optional<std::vector<KeptScene>> SceneCache::load() const {
  const ErrorSilencer silence;
  const auto bytes = path_.empty() ? std::nullopt : platform::readFile(path_, kMostBytes);
  if (!bytes) return std::nullopt;
  const Pack kept = Pack::fromBytes({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()});
  if (!kept || kept.view().getString(kIdentity) != CXString(identity_).view()) return std::nullopt;
  std::vector<KeptScene> scenes;
  for (const PackItem& item : kept.view()[kScenes]) {
    auto scene = unpackScene(item.value[kScene]);
    // One unreadable scene discards the whole file, so a caller never takes a partial list for the
    // full one.
    if (!scene) return std::nullopt;
    scenes.push_back({std::move(*scene), item.value[kPicture].asArray<uint8_t>()});
  }
  platform::setFileTimes(path_, platform::Timestamp{time(nullptr), 0}, std::nullopt);
  return scenes;
}

void SceneCache::save(const std::vector<KeptScene>& scenes) const {
  const ErrorSilencer silence;
  if (path_.empty()) return;
  Pack list = Pack::list();
  for (const auto& [scene, picture] : scenes) {
    Pack item = Pack::record();
    const Pack packed = packScene(scene, {});
    // Everything is packed in memory first, so a failure here leaves an earlier cache file as it
    // was.
    if (!packed || !item.putPack(kScene, packed) || !item.putBytes(kPicture, picture) || !list.appendPack(item)) return;
  }
  Pack kept = Pack::record();
  if (!kept.putString(kIdentity, CXString(identity_)) || !kept.putPack(kScenes, list)) return;
  const ByteSpan bytes = kept.bytes();
  // load() reads no more than kMostBytes, so a larger file would be of no use.
  if (bytes.size() > kMostBytes || !platform::createFolders(cacheFolder(), 0700)) return;
  platform::replaceFile(path_, {reinterpret_cast<const char*>(bytes.data()), bytes.size()},
                        platform::FilePrivacy::kOwnerOnly);
  // Runs after the write, so that the new file is counted too.
  makeRoom();
}
