// Lists the scenes of a video. The first call of Next finds them all, so that nothing is kept of a video whose search
// was cancelled; later ones only hand them out.
#pragma once

#include "interfaces/assets/recognizing_parser.h"
#include "interfaces/values/progress.h"
#include "platform/com/com_object.h"
#include "plugins/sdk/video/video_info.h"
#include "plugins/stores/video/scenes/scene_cache.h"
#include "plugins/stores/video/scenes/scene_options.h"

class CMPEGAssetParser final : public ComObject<IAssetParser, IRecognizingParser> {
 public:
  explicit CMPEGAssetParser(const SceneOptions& options) : options_(options) {}

  /// False for what is no video, or cannot be read as one.
  bool Init(IAssetAccess* container);
  HRESULT Next(IAssetAccess** asset, GUID* type) override;
  HRESULT Recognize(std::span<const CInterfacePtr<IAssetRef>> former, std::vector<int32_t>* matches) override;

 private:
  bool measure();
  bool findScenes();
  KeptScene sceneAt(int32_t index) const;
  std::vector<VideoScene> presentScenes(std::span<const VideoScene> former);
  void countScenes();
  void leaveOutGaps();
  bool detectScenes();
  VideoScene sceneOf(int32_t first, int32_t last, int32_t key) const;
  CInterfacePtr<IProgress> showProgress() const;
  CXString progressText() const;

  const SceneOptions options_;
  CInterfacePtr<IAssetAccess> container_;
  DetectedVideo detected_;
  VideoInfo info_;
  uint64_t dataSize_ = 0;

  bool isSearched_ = false;
  std::vector<KeptScene> scenes_;
  /// For fixed intervals, whose scenes are made when they are asked for.
  int32_t framesPerScene_ = 0;
  int32_t frameCount_ = 0;
  /// The intervals that become scenes; empty for all.
  std::vector<int32_t> intervals_;
  int32_t count_ = 0;
  int32_t next_ = 0;
  /// Those of the scenes, where they have been looked at.
  std::vector<std::vector<uint8_t>> looks_;
};
