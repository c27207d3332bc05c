#include "apps/folionix/preview/read_ahead.h"

#include "apps/folionix/preview/preview_source.h"
#include "base/error/error.h"
#include "interfaces/assets/asset_versions.h"
#include "model/session/app_env.h"
#include "operations/selection/asset_files.h"

auto ReadAhead::keyOf(const SelectedRecord& source, const PreviewColorSettings& colors) -> std::optional<Key> {
  const ErrorSilencer silence;
  const auto file = source.asset.as<IAssetAccessVersions>() ? std::nullopt : localFilePath(source.asset);
  uint32_t created = 0;
  uint32_t modified = 0;
  if (!file || FAILED(source.asset->GetDates(&created, &modified))) return std::nullopt;
  return Key{file->toUtf8(), modified, colors};
}

void ReadAhead::start(const SelectedRecord& source, const PreviewColorSettings& colors, Sizer sizer) {
  const auto key = keyOf(source, colors);
  if (!key || key == key_) return;
  key_ = key;
  picture_ = std::async(std::launch::async, [filters = source.env->filterMgr, asset = source.asset, colors,
                                             turns = previewRotationOf(source.tag), sizer = std::move(sizer)] {
    const ErrorSilencer silence;
    PreviewPicture picture;
    if (!picture.load(filters, asset, colors)) return picture;
    picture.setRotation(turns);
    picture.prepare(sizer(picture.size()));
    return picture;
  });
}

std::optional<PreviewPicture> ReadAhead::take(const SelectedRecord& source, const PreviewColorSettings& colors) {
  if (!key_ || key_ != keyOf(source, colors)) return std::nullopt;
  key_.reset();
  PreviewPicture picture = picture_.get();
  // One that has failed is read again, for the reason.
  return picture.isEmpty() ? std::nullopt : std::optional(std::move(picture));
}
