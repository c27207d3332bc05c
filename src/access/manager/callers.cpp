#include "access/manager/callers.h"

#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "platform/com/interface_ptr.h"

namespace callers {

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
  caller.isGuest = !caller.isAdministrator && (caller.name.isEmpty() || (flags & kUserIsGuest));
  return caller;
}

}  // namespace callers
