// What some roles grant together. Never changes, so all users with the same roles share one.
#pragma once

#include <map>
#include <memory>

#include "access/users/live_queries.h"
#include "access/users/role_permissions.h"
#include "base/pack/pack.h"

class CUserProperties;

struct RoleGrants {
  /// Null, with an error, for a damaged pack. It may hold other things too, and is not kept.
  static std::shared_ptr<const RoleGrants> fromPack(IPack* userContext);
  /// Keeps the pack in which they travel.
  static std::shared_ptr<const RoleGrants> of(const CUserProperties& properties);

  /// Whether nothing of the catalog is hidden from who has these roles.
  bool showAll(const CXString& catalog, LayoutKind kind) const;

  Pack pack;
  /// By the keys of `grant::kKinds`.
  std::map<FourCC, CCachedProperties> kinds;
  CLiveQueries liveQueries;
  CRolesPermissions rolesPermissions;

 private:
  bool read(IPack* userContext);
};
