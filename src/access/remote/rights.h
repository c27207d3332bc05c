// What a server lets the user of a connection do. A refusal is reported.
#pragma once

#include "base/text/cxstring.h"

struct IDatabase;
struct IUserInfo;

namespace remote {

/// Also true for the administrator. A user whom nobody vouches for has no permission.
bool hasCatalogPermission(IUserInfo* user, IDatabase* catalog, const CXString& permission);
bool checkCatalogPermission(IUserInfo* user, IDatabase* catalog, const CXString& permission);

}  // namespace remote
