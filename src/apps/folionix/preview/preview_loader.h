// Opens the assets of records and decodes their pictures on other threads: a disk or a server may be silent for
// minutes, and the member of an archive or a slide keeps other programs busy for seconds. Main thread only; it must be
// destroyed before the session closes, and waits then for the pictures that are being decoded.
#pragma once

#include <future>

#include "apps/folionix/preview/asset_search.h"
#include "apps/folionix/preview/read_ahead.h"

class PreviewLoader {
 public:
  struct Loaded {
    PreviewPicture picture;
    /// Why there is none.
    CXString reason;
  };

  /// `whenLoaded` is called from the event loop.
  explicit PreviewLoader(std::function<void(Loaded)> whenLoaded) : whenLoaded_(std::move(whenLoaded)) {}

  /// Forgets the former picture. The user is asked nothing, as for a password.
  void start(const SelectedRecord& source, IAsset* asset, ReadAhead::Sizer sizer);
  void stop();

 private:
  using Job = std::future<Loaded>;

  void openFound();
  void look();

  const std::function<void(Loaded)> whenLoaded_;
  AssetSearch search_{[this] { openFound(); }};
  /// The picture that is wanted, until its thread starts.
  std::function<Loaded()> load_;
  /// Those that are no longer wanted come first. They cannot be stopped.
  std::vector<Job> jobs_;
  bool isWanted_ = false;
  gui::Timer timer_{[this] { look(); }};
};
