// What the engine asks about the user for whom the calling thread works.
#pragma once

#include "base/security/thread_context.h"
#include "base/util/scope_guard.h"
#include "interfaces/network/user_info.h"

namespace engine_user {

/// Null when the thread works for nobody, and so may do everything.
inline CInterfacePtr<IUserInfo> currentUser() {
  CInterfacePtr<IUserInfo> user;
  uscGetCurrentUserInfo(user.out());
  return user;
}

inline bool mayModify(IUserInfo* user) {
  const auto details = queryInterface<IUserInfo3>(user);
  uint32_t capabilities = 0;
  return details && SUCCEEDED(details->getCapabilities(&capabilities)) && (capabilities & kUserMayModify) != 0;
}

inline bool isAdministrator(IUserInfo* user) {
  bool administrator = false;
  return SUCCEEDED(user->getAdministrator(nullptr, &administrator)) && administrator;
}

/// For what must be done for all users, whatever the one who causes it may see or change.
[[nodiscard]] inline auto actAsNobody() {
  const CInterfacePtr<IUserInfo> user = currentUser();
  uscSetCurrentUserInfo(nullptr);
  return ScopeGuard([user] { uscSetCurrentUserInfo(user); });
}

}  // namespace engine_user
