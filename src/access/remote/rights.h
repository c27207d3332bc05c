// What a server lets the user of a connection do. A refusal is reported.
#pragma once

#include <memory>

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

struct IDatabase;
struct IUserInfo;
struct UserRights;

/// Offered by the user of a connection to a server with a users catalog.
struct IPresentRights : IUnknown {
  static constexpr IID kIID = "6B0E3D57-9C41-4F7A-A2D8-15E7C09B4F36"_guid;

  /// Never null, and another object after each change of what the user may do.
  virtual std::shared_ptr<const UserRights> presentRights() = 0;
};

namespace remote {

/// Also true for the administrator. A user whom nobody vouches for has no permission.
bool hasCatalogPermission(IUserInfo* user, IDatabase* catalog, const CXString& permission);
bool checkCatalogPermission(IUserInfo* user, IDatabase* catalog, const CXString& permission);

/// Null for a user whose rights do not change.
std::shared_ptr<const UserRights> presentRights(IUserInfo* user);

}  // namespace remote
