// Asks whether and how videos are cut into scenes.
#pragma once

#include "plugins/sdk/module/plug_in_dialog.h"
#include "plugins/stores/video/scenes/scene_options.h"

class CMPEGAssetStoreSetupDlg final : public PlugInDialog {
 public:
  explicit CMPEGAssetStoreSetupDlg(SceneOptions& options)
      : PlugInDialog("MPEG_AssetStoreSetupDlg"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t {
    kFirstLevel = 3,
    kLastLevel = 7,
    kEachSeconds = 8,
    kEachFrames = 9,
    kDetect = 11,
    kFixed = 12,
    kDeleteCopy = 16,
    kKeepCopy = 17,
    kEveryFrame = 19,
    kSomeFrames = 20,
    kCatalogScenes = 21,
    kSeconds = 100,
    kFrames = 101,
    kStep = 102,
  };

  void enableItems();
  void offerField(int32_t item);
  int32_t numberIn(int32_t item, int32_t before, int32_t most);

  SceneOptions& options_;
};
