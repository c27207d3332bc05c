// Who sends a request to this server.
#pragma once

#include "base/text/cxstring.h"

struct IUserInfo;

namespace callers {

struct Caller {
  CXString name;  ///< Empty for a guest.
  bool isValid = false;
  bool isAdministrator = false;
  bool isGuest = false;
};

/// A null user, and one who has been removed, is a guest whom nobody has logged on.
Caller describe(IUserInfo* user);
inline bool isGuest(IUserInfo* user) { return describe(user).isGuest; }

}  // namespace callers
