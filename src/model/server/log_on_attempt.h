// Opens a connection for the main thread of a program with windows, which shows meanwhile that it waits and lets the
// user cancel. Main thread only.
#pragma once

#include <chrono>
#include <optional>

#include "base/error/error_state.h"
#include "base/text/cxstring.h"
#include "base/thread/thread.h"
#include "interfaces/network/connection_manager.h"
#include "platform/com/interface_ptr.h"

class LogOnAttempt final : private CZthThread {
 public:
  /// The proxy of the server's database manager. Null after a failure and, with error 1, after a cancel.
  static CInterfacePtr<IUnknown> connect(const CXString& address, IUserInfo* user);

  LogOnAttempt(const CXString& address, IUserInfo* user);
  ~LogOnAttempt() override { stop(); }

 private:
  void run() override;
  /// False for a cancel.
  bool waitForEnd();

  const CXString address_;
  const CInterfacePtr<IUserInfo> user_;
  CInterfacePtr<IUnknown> client_;
  SavedError error_;
};

/// Waits without a window, and not longer than the limit; without one, for as long as the user's settings say.
CInterfacePtr<IUnknown> openServerConnection(const CXString& address, IUserInfo* user,
                                             std::optional<std::chrono::milliseconds> limit = {});
