#include "access/manager/callers.h"

#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "platform/com/interface_ptr.h"

namespace callers {
namespace {

/// Whoever has been removed while he was connected.
bool isNobody(IUserInfo* user) {
  const auto identity = queryInterface<IUserContext2>(user);
  CXString key;
  return identity && SUCCEEDED(identity->getUniqueUserID(&key)) && key.isEmpty();
}

}  // namespace

Caller describe(IUserInfo* user) {
  Caller caller;
  if (!user) {
    caller.isGuest = true;
    return caller;
  }
  user->getUserName(&caller.name);
  user->getAdministrator(&caller.isValid, &caller.isAdministrator);
  uint32_t flags = 0;
  const auto context = queryInterface<IUserContext>(user);
  if (context) context->getUserFlags(&flags);
  if (caller.isAdministrator) return caller;
  const bool removed = isNobody(user);
  caller.isValid = caller.isValid && !removed;
  caller.isGuest = removed || caller.name.isEmpty() || (flags & kUserIsGuest);
  return caller;
}

}  // namespace callers
