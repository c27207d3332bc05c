#include "apps/folionix/preview/preview_loader.h"

#include <algorithm>

#include "apps/folionix/preview/preview_source.h"
#include "base/error/error.h"

namespace {

constexpr size_t kMostJobs = 3;
constexpr std::chrono::milliseconds kPeriod{15};

bool isOver(const std::future<PreviewLoader::Loaded>& job) {
  return job.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace

void PreviewLoader::start(const SelectedRecord& source, IAsset* asset, ReadAhead::Sizer sizer) {
  stop();
  load_ = [opener = PreviewOpener(source, asset), filters = source.env->filterMgr, name = source.name,
           turns = previewRotationOf(source.tag), sizer = std::move(sizer)] {
    const ErrorKeeper keep;
    Loaded loaded;
    const auto access = opener.open();
    if (!access || !loaded.picture.load(filters, access, {})) {
      loaded.reason = takePreviewErrorText(name);
      return loaded;
    }
    loaded.picture.setRotation(turns);
    loaded.picture.prepare(sizer(loaded.picture.size()));
    return loaded;
  };
  search_.start(source.env, {CInterfacePtr<IAsset>(asset)});
}

void PreviewLoader::stop() {
  search_.stop();
  timer_.stop();
  load_ = nullptr;
  isWanted_ = false;
}

void PreviewLoader::openFound() {
  timer_.start(kPeriod);
  look();
}

void PreviewLoader::look() {
  if (isWanted_ && isOver(jobs_.back())) {
    Loaded loaded = jobs_.back().get();
    jobs_.pop_back();
    stop();
    // The owner may go meanwhile.
    const auto whenLoaded = whenLoaded_;
    return whenLoaded(std::move(loaded));
  }
  if (!load_) return;
  std::erase_if(jobs_, isOver);
  if (jobs_.size() >= kMostJobs) return;
  jobs_.push_back(std::async(std::launch::async, std::exchange(load_, nullptr)));
  isWanted_ = true;
}
