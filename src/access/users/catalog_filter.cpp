#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/network/user_info.h"

namespace {

/// Both queries, or the one that there is. The first keeps its place as the head of a complex query.
bool combine(CInterfacePtr<IQuery>& filter, Combination combination, IQuery* addition) {
  if (!addition) return true;
  if (!filter) {
    filter = addition;
    return true;
  }
  const auto joined = newComplexQuery();
  const auto link = queryInterface<IQuery2>(addition);
  if (!joined || !link || FAILED(link->setCombination(combination)) || FAILED(joined->appendItem(filter)) ||
      FAILED(joined->appendItem(addition))) {
    return false;
  }
  filter = joined.as<IQuery>();
  return filter != nullptr;
}

/// What one role shows: by its live query, and by the permissions of the records when it may not view them all.
bool addRole(const UserRights& user, const CRolePermissions& role, IDatabase* catalog, const CXString& catalogName,
             LayoutKind kind, CInterfacePtr<IQuery>& filter) {
  CInterfacePtr<IQuery> live;
  CInterfacePtr<IQuery> restriction;
  const CCatalogLiveQueries* queries = user.roles->liveQueries.findCatalog(catalogName);
  const CCatalogLiveQuery* query = queries ? queries->find(role.roleID()) : nullptr;
  return (!query || query->getQuery(catalog, kind, live.out())) &&
         role.getViewRestriction(kind, catalogName, user.userKey, restriction.out()) &&
         combine(live, Combination::kAnd, restriction) && combine(filter, Combination::kOr, live);
}

CInterfacePtr<IQuery> queryForNothing(LayoutKind kind) {
  auto nothing = newQuery(kind == LayoutKind::kCategories ? table_name::kCategories : table_name::kAssetRecords);
  return nothing && SUCCEEDED(nothing->setQueryType(QueryType::kNoRecords)) ? nothing : nullptr;
}

}  // namespace

bool CAuthenticator::getCatalogFilterQuery(IUserInfo* connection, IDatabase* catalog, LayoutKind kind,
                                           IQuery** filter) {
  *filter = nullptr;
  const AsServer server;
  CXString catalogName;
  if (!catalog || FAILED(catalog->getCatalogName(&catalogName))) return false;
  const auto user = rightsOf(connection);
  if (!user) return false;

  CInterfacePtr<IQuery> selected;
  for (const CRolePermissions& role : user->roles->rolesPermissions) {
    if (!role.canOpenCatalog(catalogName)) continue;
    const bool restricted =
        !role.canView(catalogName, kind) || user->roles->liveQueries.isRestricted(&catalogName, kind, &role.roleID());
    if (!restricted) return true;
  }
  for (const CRolePermissions& role : user->roles->rolesPermissions) {
    if (role.canOpenCatalog(catalogName) && !addRole(*user, role, catalog, catalogName, kind, selected)) {
      return false;
    }
  }
  if (!selected) selected = queryForNothing(kind);
  return SUCCEEDED(selected.handOut(filter));
}
