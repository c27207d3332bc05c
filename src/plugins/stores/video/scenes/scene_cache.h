// The scenes that were found in videos, kept in the user's cache folder, so that no video is decoded twice. What was
// kept longest without use goes first. Any thread may call; failures only cost time.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "plugins/stores/video/scenes/video_scene.h"

struct IAssetAccess;
struct SceneOptions;

struct KeptScene {
  VideoScene scene;
  std::vector<uint8_t> picture;  ///< Of the key frame, as JPEG; may be empty.
};

class SceneCache {
 public:
  /// Keeps nothing for a video that is no file.
  SceneCache(IAssetAccess* video, const SceneOptions& options);

  std::optional<std::vector<KeptScene>> load() const;
  void save(const std::vector<KeptScene>& scenes) const;

 private:
  std::string identity_;  ///< What the scenes depend on.
  std::string path_;
};
