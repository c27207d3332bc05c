// Logs on again to a server after the connection to it was cut, while its windows wait. A network needs some seconds
// after the machine has slept, so it tries for a minute. Main thread only; the program looks at it from time to time.
#pragma once

#include "apps/folionix/shell/background_log_on.h"
#include "model/server/server.h"

class Reconnection {
 public:
  /// `latest` is the last connection of the same user, whose password is tried.
  Reconnection(CServer& lost, CServer& latest);

  CServer& lost() const { return *lost_.get(); }
  bool isDone() const { return logOn_.isDone(); }
  /// The new connection, once that is done. Null when the server has not answered, or has refused.
  const CRefPtr<CServer>& server() const { return *server_; }
  /// The password is no longer the user's.
  bool wasRefused() const { return *wasRefused_; }

 private:
  const CRefPtr<CServer> lost_;
  const std::shared_ptr<CRefPtr<CServer>> server_ = std::make_shared<CRefPtr<CServer>>();
  const std::shared_ptr<bool> wasRefused_ = std::make_shared<bool>(false);
  BackgroundLogOn logOn_;
};
