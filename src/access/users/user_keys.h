// The keys that name users and roles in options, permission lists and clients, whatever their names to show. No state.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

/// `provider` is who checks the user's password; for users of the users catalog, always `kBuiltInProvider`. `id` is the
/// value of the user ID field there, and stays when the login name changes.
CXString makeUserKey(const CLSID& provider, const CXString& id);
/// `name` is the one that the role was created with.
CXString makeRoleKey(const CXString& name);

struct PrincipalKey {
  bool isRole;
  CLSID provider;
  CXString id;  ///< Of a role, the name that it was created with.
};

/// Nothing, with an error, for a malformed key.
std::optional<PrincipalKey> parsePrincipalKey(const CXString& key);
