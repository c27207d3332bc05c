#include "access/remote/rights.h"

#include "access/access_error.h"
#include "interfaces/database/database.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "platform/com/interface_ptr.h"

namespace remote {

bool hasCatalogPermission(IUserInfo* user, IDatabase* catalog, const CXString& permission) {
  bool administrator = false;
  if (user && SUCCEEDED(user->getAdministrator(nullptr, &administrator)) && administrator) return true;
  const auto context = queryInterface<IUserContext>(user);
  CXString name;
  bool granted = false;
  return context && catalog && SUCCEEDED(catalog->getCatalogName(&name)) &&
         SUCCEEDED(context->hasCatalogPermission(permission, name, &granted)) && granted;
}

bool checkCatalogPermission(IUserInfo* user, IDatabase* catalog, const CXString& permission) {
  return hasCatalogPermission(user, catalog, permission) || reportError(AccessError::kNotAllowed, permission);
}

std::shared_ptr<const UserRights> presentRights(IUserInfo* user) {
  const auto context = queryInterface<IPresentRights>(user);
  return context ? context->presentRights() : nullptr;
}

}  // namespace remote
