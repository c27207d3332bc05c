/*
 * Builds the shared grants of a set of roles, either from a pack that is handed in or from
 * properties. The properties are first written to a pack and then read back, so both ways go
 * through read(), and a failure there gives null instead of partial grants.
 */
#include "access/users/role_grants.h"

#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/user_rights.h"
#include "base/values/pack_access.h"

using namespace user_context_key;

bool RoleGrants::read(IPack* userContext) {
  const auto readKind = [&](const grant::Kind& kind) {
    if (!packs::has(userContext, kind.key)) return true;
    const auto stored = packs::getPack(userContext, kind.key);
    return stored && CCachedProperties::readProperties(stored, &kinds[kind.key]);
  };
  // A key that is absent leaves its part empty, while one that is present but unreadable fails the
  // whole pack.
  return std::ranges::all_of(grant::kKinds, readKind) &&
         (!packs::has(userContext, kLiveQueries) ||
          liveQueries.readFromPack(packs::getPack(userContext, kLiveQueries), true)) &&
         (!packs::has(userContext, kRolesPermissions) ||
          readRolesPermissions(packs::getPack(userContext, kRolesPermissions), &rolesPermissions));
}

// One role must meet all three conditions by itself; opening through one role and unfiltered
// viewing through another do not add up.
bool RoleGrants::showAll(const CXString& catalog, LayoutKind kind) const {
  return std::ranges::any_of(rolesPermissions, [&](const CRolePermissions& role) {
    return role.canOpenCatalog(catalog) && role.canView(catalog, kind) &&
           !liveQueries.isRestricted(&catalog, kind, &role.roleID());
  });
}

std::shared_ptr<const RoleGrants> RoleGrants::fromPack(IPack* userContext) {
  const auto grants = std::make_shared<RoleGrants>();
  return grants->read(userContext) ? grants : nullptr;
}

std::shared_ptr<const RoleGrants> RoleGrants::of(const CUserProperties& properties) {
  const auto grants = std::make_shared<RoleGrants>();
  grants->pack = Pack::record();
  return properties.putInto(grants->pack) && grants->read(newPack(grants->pack.bytes())) ? grants : nullptr;
}
