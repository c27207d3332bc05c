// A scene of a video, as an asset of its own. It has no file: what needs one fails, and never touches the video.
#pragma once

#include <memory>

#include "interfaces/assets/mpeg_asset_access.h"
#include "interfaces/pixmap/pixmap.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/video/scenes/video_scene.h"

class MpegDecoder;

/// For this plug-in's own use, through whatever wrapper the host has put around a scene.
struct IVideoScene : IUnknown {
  static constexpr IID kIID = "5B8E1C60-94D7-4A23-8F1E-C07A36D2B915"_guid;

  virtual const VideoScene& GetScene() = 0;
  virtual HRESULT GetKeyFrame(IPixmap** picture) = 0;
  /// Looks at the key frame if nobody has yet.
  virtual const VideoScene& GetSceneWithLook() = 0;
};

class CMPEGAssetAccess final : public ComDerived<CMemberAsset, IMPEGAssetAccess, IVideoScene> {
 public:
  /// The key frame's picture, as JPEG, spares a search for it. It may be empty.
  CMPEGAssetAccess(IAssetAccess* container, VideoScene scene, std::vector<uint8_t> keyFrame = {});
  ~CMPEGAssetAccess() override;

  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetExtension(CXString* extension) override;
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override;
  HRESULT Delete() override;

  HRESULT GetKind(VideoKind* kind) override;
  HRESULT GetFrames(SceneFrames* frames) override;
  HRESULT GetFrameTimes(std::vector<int32_t>* times) override;

  const VideoScene& GetScene() override { return scene_; }
  HRESULT GetKeyFrame(IPixmap** picture) override;
  const VideoScene& GetSceneWithLook() override;

 private:
  CInterfacePtr<IDataStream> openData() override;
  CInterfacePtr<IPixmap> decode(int32_t frame);
  CInterfacePtr<IPixmap> decodeMpeg(int32_t frame);

  VideoScene scene_;
  const std::vector<uint8_t> keyFrame_;
  std::unique_ptr<MpegDecoder> decoder_;
  /// The key frame. Whoever stores a scene wants it more than once.
  CInterfacePtr<IPixmap> picture_;
};
