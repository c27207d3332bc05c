// What a catalog keeps of a scene. The video's own reference comes from another store.
#pragma once

#include "interfaces/assets/outdated_reference.h"
#include "interfaces/assets/placed_reference.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/stores/video/scenes/video_scene.h"

struct IMPEGAssetRef : IUnknown {
  static constexpr IID kIID = "8D2A83A6-B5DC-4637-9D9F-AF0C5494A1C7"_guid;

  /// As it was noted.
  virtual std::optional<VideoScene> GetScene() = 0;
  /// For the addresses of streaming servers: "?start=...&end=...&duration=..."
  virtual HRESULT GetQuery(CXString* query) = 0;
  virtual HRESULT GetContainerName(CXString* name) = 0;
};

class CMPEGAssetRef final : public ComDerived<CPackReference, IMPEGAssetRef, IOutdatedReference, IPlacedReference> {
 public:
  /// An empty one.
  CMPEGAssetRef();
  /// Empty as well when the scene lacks what its kind needs.
  CMPEGAssetRef(const VideoScene& scene, const CXString& container);

  /// Fails for one that was cut out, as its frames show something else.
  HRESULT Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** scene) override;

  std::optional<VideoScene> GetScene() override;
  HRESULT GetQuery(CXString* query) override;
  HRESULT GetContainerName(CXString* name) override;
  bool IsOutdated(IAssetAccess* scene) override;
  bool NoteGone() override;

 private:
  bool isReference(PackView record) const override;
  std::optional<CXString> location() const override;
};
