/*
 * Answers what a single role permits in a catalog, and builds the query for those who may see only
 * part of it. The questions about opening and viewing all end in hasPermission(). The rest moves
 * roles into packs and back, one by one or as a list.
 */
#include "access/users/role_permissions.h"

#include "base/values/pack_access.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/users/permission_names.h"

namespace {

constexpr FourCC kRoleID = "RUID"_fcc;
constexpr FourCC kPermissions = "Perm"_fcc;

// The length is given in bytes, so a key of 5 characters counts as 10. Joined by "or", a match
// with either the role or the user is enough.
bool addViewerCondition(IQuery* query, const CXString& key) {
  return SUCCEEDED(query->addFieldCondition(Combination::kOr, pseudo_field::kPermissions, nullptr,
                                            QueryOperator::kContains, pack_type::kUnicode, key.data(),
                                            static_cast<int32_t>(key.length() * sizeof(char16_t))));
}

}  // namespace

bool CRolePermissions::hasPermission(const CXString& permission, const CXString& catalog) const {
  const CXString allCatalogs = permission::kAllCatalogs;
  // If a role permits viewing globally and has only the catalog Photos, the answer is yes for
  // Photos and no for Films.
  return permissions_.findName(permission, &catalog) || permissions_.findName(permission, &allCatalogs) ||
         (permissions_.findName(permission) && permissions_.hasCatalog(catalog));
}

bool CRolePermissions::canOpenCatalog(const CXString& catalog) const {
  return hasPermission(permission::kOpenCatalog, catalog);
}

bool CRolePermissions::canView(const CXString& catalog, LayoutKind kind) const {
  return hasPermission(kind == LayoutKind::kCategories ? permission::kViewCategories : permission::kViewRecords,
                       catalog);
}

// Success with a null query means that nothing is restricted, so callers must look at the result
// before the query.
bool CRolePermissions::getViewRestriction(LayoutKind kind, const CXString& catalog, const CXString& userID,
                                          IQuery** query) const {
  *query = nullptr;
  if (canView(catalog, kind)) return true;
  const auto restriction =
      newQuery(kind == LayoutKind::kCategories ? table_name::kCategories : table_name::kAssetRecords);
  return restriction && addViewerCondition(restriction, roleID_) && addViewerCondition(restriction, userID) &&
         SUCCEEDED(restriction.handOut(query));
}

bool CRolePermissions::readFromPack(IPack* pack) {
  const auto permissions = packs::read(pack, kRoleID, &roleID_) ? packs::getPack(pack, kPermissions) : nullptr;
  return permissions && permissions_.readFromPack(permissions);
}

CInterfacePtr<IPack> CRolePermissions::toPack() const {
  return packs::record(kRoleID, roleID_, kPermissions, permissions_.toPack());
}

// Stops at the first damaged entry; the roles read before it stay in the list.
bool readRolesPermissions(IPack* list, CRolesPermissions* roles) {
  const auto stored = packs::listPacks(list);
  return stored && std::ranges::all_of(*stored, [&](IPack* pack) {
           CRolePermissions role;
           if (!role.readFromPack(pack)) return false;
           roles->push_back(std::move(role));
           return true;
         });
}

// No roles give an empty list, whereas null stands for failure.
CInterfacePtr<IPack> packRolesPermissions(const CRolesPermissions& roles) {
  const auto list = newListPack();
  for (const CRolePermissions& role : roles) {
    const auto pack = role.toPack();
    if (!list || !pack || FAILED(list->listAppendPack(pack))) return nullptr;
  }
  return list;
}
