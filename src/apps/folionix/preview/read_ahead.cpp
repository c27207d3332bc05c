#include "apps/folionix/preview/read_ahead.h"

#include <algorithm>

#include "apps/folionix/preview/preview_source.h"
#include "base/error/error.h"
#include "interfaces/assets/asset_versions.h"
#include "model/session/app_env.h"
#include "operations/selection/asset_files.h"

namespace {

/// Those that are no longer wanted cannot be stopped, and count too.
constexpr size_t kMostJobs = ReadAhead::kDepth + 1;

}  // namespace

ReadAhead::Loading ReadAhead::loading(const SelectedRecord& source, const PreviewColorSettings& colors,
                                      const Sizer& sizer) {
  return [filters = source.env->filterMgr, asset = source.asset, name = source.name, colors,
          turns = previewRotationOf(source.tag), sizer] {
    const ErrorKeeper keep;
    LoadedPicture loaded;
    if (!loaded.picture.load(filters, asset, colors)) {
      loaded.reason = takePreviewErrorText(name);
      return loaded;
    }
    loaded.picture.setRotation(turns);
    loaded.picture.prepare(sizer(loaded.picture.size()));
    return loaded;
  };
}

auto ReadAhead::keyOf(const SelectedRecord& source, const PreviewColorSettings& colors) -> std::optional<Key> {
  const ErrorSilencer silence;
  const auto file = source.asset.as<IAssetAccessVersions>() ? std::nullopt : localFilePath(source.asset);
  uint32_t created = 0;
  uint32_t modified = 0;
  if (!file || FAILED(source.asset->GetDates(&created, &modified))) return std::nullopt;
  return Key{file->toUtf8(), modified, colors};
}

void ReadAhead::start(std::span<const SelectedRecord> sources, const PreviewColorSettings& colors, const Sizer& sizer) {
  std::vector<std::optional<Key>> keys;
  for (const SelectedRecord& source : sources) keys.push_back(keyOf(source, colors));
  next_ = keys.empty() ? std::nullopt : keys.front();
  std::erase_if(jobs_, [&](const Job& job) {
    return job.isDone() && std::find(keys.begin(), keys.end(), job.key) == keys.end();
  });
  for (size_t index = 0; index < sources.size() && jobs_.size() < kMostJobs; ++index) {
    if (!keys[index] || std::ranges::count(jobs_, *keys[index], &Job::key) > 0) continue;
    jobs_.push_back({*keys[index], std::async(std::launch::async, loading(sources[index], colors, sizer))});
  }
}

bool ReadAhead::isLoadingNext() const {
  return std::ranges::any_of(jobs_, [this](const Job& job) { return job.key == next_ && !job.isDone(); });
}

ReadAhead::Loading ReadAhead::take(const SelectedRecord& source, const PreviewColorSettings& colors) {
  const auto key = keyOf(source, colors);
  const auto job = key ? std::ranges::find(jobs_, *key, &Job::key) : jobs_.end();
  if (job == jobs_.end()) return nullptr;
  const auto picture = std::make_shared<std::future<LoadedPicture>>(std::move(job->picture));
  jobs_.erase(job);
  return [picture] { return picture->get(); };
}
