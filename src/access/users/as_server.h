// The engine and the options manager judge by the thread's current user. While this exists, they see the server itself.
// Check the sender's rights first.
#pragma once

#include "base/security/thread_context.h"
#include "interfaces/network/user_info.h"
#include "platform/com/interface_ptr.h"

class AsServer {
 public:
  AsServer() {
    uscGetCurrentUserInfo(user_.out());
    uscSetCurrentUserInfo(nullptr);
  }
  ~AsServer() { uscSetCurrentUserInfo(user_); }
  AsServer(const AsServer&) = delete;
  AsServer& operator=(const AsServer&) = delete;

 private:
  CInterfacePtr<IUserInfo> user_;
};
