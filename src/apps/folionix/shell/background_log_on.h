// Logs on to a server while the user works on. Main thread only; the program looks at it from time to time.
#pragma once

#include "apps/folionix/shell/served_catalogs.h"
#include "base/error/error_state.h"
#include "base/thread/thread.h"
#include "model/server/server.h"

class BackgroundLogOn final : private CZthThread {
 public:
  /// `windows` are the catalogs to open then, which all belong to that log-on.
  BackgroundLogOn(shell::ServerLogin login, std::vector<shell::Documents> windows);
  /// Gives up.
  ~BackgroundLogOn() override { stop(); }

  bool isDone() const { return !isAlive(); }
  /// Null after a failure, whose error is then pending.
  CRefPtr<CServer> server() const;
  const std::vector<shell::Documents>& windows() const { return windows_; }

 private:
  void run() override;

  const shell::ServerLogin login_;
  const std::vector<shell::Documents> windows_;
  CRefPtr<CServer> server_;
  SavedError error_;
};
