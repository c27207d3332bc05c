#include "apps/folionix/preview/preview_loader.h"

#include <algorithm>

#include "apps/folionix/preview/preview_source.h"
#include "base/error/error.h"
#include "base/thread/asker_scope.h"

namespace {

constexpr size_t kMostJobs = 3;
constexpr std::chrono::milliseconds kPeriod{15};
/// How long the user may have to wait for everything else.
constexpr std::chrono::milliseconds kPatience{300};

bool isOver(const std::future<LoadedPicture>& job) {
  return job.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

}  // namespace

void PreviewLoader::start(const SelectedRecord& source, IAsset* asset, ReadAhead::Sizer sizer) {
  stop();
  load_ = [opener = PreviewOpener(source, asset), filters = source.env->filterMgr, name = source.name,
           turns = previewRotationOf(source.tag), sizer = std::move(sizer)] {
    const ErrorKeeper keep;
    LoadedPicture loaded;
    const auto access = opener.open(&loaded.isFromServer);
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
  if (isWaiting_) *isWaiting_ = false;
}

void PreviewLoader::openFound() {
  timer_.start(kPeriod);
  look();
}

std::optional<LoadedPicture> PreviewLoader::start(ReadAhead::Loading loading) {
  stop();
  load_ = std::move(loading);
  advance();
  if (isWanted_) jobs_.back().wait_for(kPatience);
  auto loaded = advance();
  if (!loaded) timer_.start(kPeriod);
  return loaded;
}

std::optional<LoadedPicture> PreviewLoader::advance() {
  if (isWanted_ && isOver(jobs_.back())) {
    LoadedPicture loaded = jobs_.back().get();
    jobs_.pop_back();
    stop();
    return loaded;
  }
  if (!load_) return std::nullopt;
  std::erase_if(jobs_, isOver);
  if (jobs_.size() >= kMostJobs) return std::nullopt;
  isWaiting_ = std::make_shared<std::atomic<bool>>(true);
  jobs_.push_back(std::async(std::launch::async, [load = std::exchange(load_, nullptr), waits = isWaiting_] {
    const AskerScope::IsWaiting isWaiting = [&] { return waits->load(); };
    const AskerScope asker(&isWaiting);
    return load();
  }));
  isWanted_ = true;
  return std::nullopt;
}

void PreviewLoader::look() {
  auto loaded = advance();
  if (!loaded) return;
  // The owner may go meanwhile.
  const auto whenLoaded = whenLoaded_;
  whenLoaded(*std::move(loaded));
}
