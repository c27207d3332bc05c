// How long a drawing that others have made may take.
#pragma once

#include "base/thread/cancel_scope.h"
#include "platform/gui/drawing_time.h"

class DrawingPatience {
 public:
  /// Whether what is left goes undrawn after a step that took so many bytes: nobody waits for it any more, or it has
  /// taken too long.
  bool isOverAfter(size_t bytes) { return cancelled_.stop_requested() || time_.isOverAfter(bytes); }

 private:
  const std::stop_token cancelled_ = currentCancelToken();
  gui::DrawingTime time_;
};
