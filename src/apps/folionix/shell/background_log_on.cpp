#include "apps/folionix/shell/background_log_on.h"

BackgroundLogOn::BackgroundLogOn(shell::ServerLogin login, std::vector<shell::Documents> windows)
    : CZthThread("Log-on"), login_(std::move(login)), windows_(std::move(windows)) {
  start();
}

CRefPtr<CServer> BackgroundLogOn::server() const {
  error_.restore();
  return server_;
}

void BackgroundLogOn::run() {
  const ErrorKeeper shownByTheMainThread;
  server_ = shell::connectTo(login_);
  error_ = SavedError::take();
}
