// Decodes, on threads of their own, the pictures that the user is likely to step to next. Main thread only; it must be
// destroyed before the session closes, and waits then for the pictures in hand.
#pragma once

#include <functional>
#include <future>
#include <optional>
#include <span>
#include <vector>

#include "apps/folionix/preview/preview_picture.h"
#include "operations/selection/selected_record.h"

class ReadAhead {
 public:
  /// Tells, on the other thread, how many device pixels a picture of some size will be shown with.
  using Sizer = std::function<gui::Size(gui::Size)>;
  /// For a thread that may wait.
  using Loading = std::function<LoadedPicture()>;

  /// The picture of an opened asset, turned as its record says, and ready to be drawn. It holds on to no record.
  static Loading loading(const SelectedRecord& source, const PreviewColorSettings& colors, const Sizer& sizer);

  /// With more than one, the next picture is well under way while the user waits for this one.
  static constexpr int32_t kDepth = 2;

  /// Forgets other pictures, and never waits. Assets that are no plain local files are left out.
  void start(std::span<const SelectedRecord> sources, const PreviewColorSettings& colors, const Sizer& sizer);
  /// What is left of the loading, if it was this picture and its file has not changed since; else empty.
  Loading take(const SelectedRecord& source, const PreviewColorSettings& colors);
  /// Whether the picture that comes next is still being loaded.
  bool isLoadingNext() const;
  void wait() const {
    for (const Job& job : jobs_) job.picture.wait();
  }

 private:
  struct Key {
    bool operator==(const Key&) const = default;

    std::string path;
    uint32_t modified = 0;
    PreviewColorSettings colors;
  };

  struct Job {
    bool isDone() const { return picture.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }

    Key key;
    std::future<LoadedPicture> picture;
  };

  static std::optional<Key> keyOf(const SelectedRecord& source, const PreviewColorSettings& colors);

  std::vector<Job> jobs_;
  std::optional<Key> next_;
};
