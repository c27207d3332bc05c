#include "access/users/user_rights.h"

#include "access/users/grants.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"

using namespace user_context_key;

namespace {

bool readTexts(PackView texts, std::vector<CXString>* values) {
  for (const PackItem& item : texts) {
    const auto text = item.value.asString();
    if (!text) return fail(Error::kBadArgument);
    values->emplace_back(*text);
  }
  return true;
}

}  // namespace

std::shared_ptr<const UserRights> UserRights::fromPack(IPack* pack, std::shared_ptr<const RoleGrants> roles) {
  const auto rights = std::make_shared<UserRights>();
  rights->roles = roles ? std::move(roles) : RoleGrants::fromPack(pack);
  rights->pack = Pack::fromBytes(packs::LockedBytes(pack).bytes());
  const PackView stored = rights->pack;
  if (!rights->roles || !stored || (stored.has(kFieldDefinitions) && !packs::getPack(pack, kFieldValues)) ||
      !packs::readIfPresent(pack, kFlags, &rights->flags) ||
      !packs::readIfPresent(pack, kLoginName, &rights->loginName)) {
    return nullptr;
  }
  rights->userKey = rights->loginName;
  if (!packs::readIfPresent(pack, kUserKey, &rights->userKey) || !readTexts(stored[kRoleKeys], &rights->roleKeys) ||
      !readTexts(stored[kRoleNames], &rights->roleNames)) {
    return nullptr;
  }
  return rights;
}

Pack UserRights::toPack() const {
  if (!roles->pack) return Pack::copyOf(pack);
  Pack whole = Pack::copyOf(roles->pack);
  for (const PackItem& item : pack.view()) {
    if (!whole.putPack(item.key, item.value)) return {};
  }
  return whole;
}

std::shared_ptr<const UserRights> UserRights::nobody() {
  static const auto rights = std::make_shared<const UserRights>();
  return rights;
}

bool UserRights::isAdministrator() const { return flags & kUserIsAdministrator; }

const CCachedProperties& UserRights::granted(FourCC kind) const {
  static const CCachedProperties kNothing;
  const auto found = roles->kinds.find(kind);
  return found == roles->kinds.end() ? kNothing : found->second;
}

bool UserRights::hasServerPermission(const CXString& permission) const {
  return isAdministrator() || granted(grant::kServerPermissions).containsObjectName(permission);
}

bool UserRights::hasCatalogPermission(const CXString& permission, const CXString& catalog) const {
  const CXString allCatalogs = permission::kAllCatalogs;
  const CCachedProperties& permissions = granted(grant::kPermissions);
  return isAdministrator() || permissions.containsObjectName(permission, &catalog) ||
         permissions.containsObjectName(permission, &allCatalogs);
}
