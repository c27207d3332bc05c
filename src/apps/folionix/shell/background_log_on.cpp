/*
 * Runs one callback on its own thread and keeps the error it leaves, so that the main thread can
 * take it over.
 */
#include "apps/folionix/shell/background_log_on.h"

#include "base/error/error.h"

BackgroundLogOn::BackgroundLogOn(std::function<void()> logOn, std::function<void()> open)
    : CZthThread("Log-on"), logOn_(std::move(logOn)), open_(std::move(open)) {
  start();
}

void BackgroundLogOn::open() const {
  open_();
  error_.restore();
}

void BackgroundLogOn::run() {
  const ErrorKeeper shownByTheMainThread;
  logOn_();
  error_ = SavedError::take();
}
