// Opens the assets of records and decodes their pictures on other threads: a disk or a server may be silent for
// minutes, and the member of an archive or a slide keeps other programs busy for seconds. Main thread only; it must be
// destroyed before the session closes, and waits then for the pictures that are being decoded.
#pragma once

#include <atomic>
#include <future>
#include <memory>

#include "apps/folionix/preview/asset_search.h"
#include "apps/folionix/preview/read_ahead.h"

class PreviewLoader {
 public:
  /// `whenLoaded` is called from the event loop.
  explicit PreviewLoader(std::function<void(LoadedPicture)> whenLoaded) : whenLoaded_(std::move(whenLoaded)) {}
  ~PreviewLoader() { stop(); }

  /// Forgets the former picture. The user is asked nothing, as for a password.
  void start(const SelectedRecord& source, IAsset* asset, ReadAhead::Sizer sizer);
  /// The same for an asset that has been opened. Answers a picture that is there in a moment, for which nobody is
  /// called.
  std::optional<LoadedPicture> start(ReadAhead::Loading loading);
  void stop();
  bool isRunning() const { return search_.isRunning() || timer_.isRunning(); }

 private:
  using Job = std::future<LoadedPicture>;

  void openFound();
  /// Takes the picture if it is there, or else starts its thread once there are few enough.
  std::optional<LoadedPicture> advance();
  void look();

  const std::function<void(LoadedPicture)> whenLoaded_;
  AssetSearch search_{[this] { openFound(); }};
  /// The picture that is wanted, until its thread starts.
  ReadAhead::Loading load_;
  /// Those that are no longer wanted come first. Only while they copy a file can they be stopped.
  std::vector<Job> jobs_;
  bool isWanted_ = false;
  std::shared_ptr<std::atomic<bool>> isWaiting_;  ///< For the last job.
  gui::Timer timer_{[this] { look(); }};
};
