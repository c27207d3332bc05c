// Decodes, on a thread of its own, the picture that the user is likely to step to next. Main thread only; it must be
// destroyed before the session closes, and waits then for the picture in hand.
#pragma once

#include <functional>
#include <future>
#include <optional>

#include "apps/folionix/preview/preview_picture.h"
#include "operations/selection/selected_record.h"

class ReadAhead {
 public:
  /// Tells, on the other thread, how many device pixels a picture of some size will be shown with.
  using Sizer = std::function<gui::Size(gui::Size)>;

  /// Does nothing for an asset that is no plain local file.
  void start(const SelectedRecord& source, const PreviewColorSettings& colors, Sizer sizer);
  /// The picture, turned as its record says, if it was this one and its file has not changed since.
  std::optional<PreviewPicture> take(const SelectedRecord& source, const PreviewColorSettings& colors);
  void wait() const {
    if (picture_.valid()) picture_.wait();
  }

 private:
  struct Key {
    bool operator==(const Key&) const = default;

    std::string path;
    uint32_t modified = 0;
    PreviewColorSettings colors;
  };

  static std::optional<Key> keyOf(const SelectedRecord& source, const PreviewColorSettings& colors);

  std::optional<Key> key_;
  std::future<PreviewPicture> picture_;
};
