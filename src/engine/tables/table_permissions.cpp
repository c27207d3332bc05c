#include "engine/tables/table_permissions.h"

#include "engine/tables/current_user.h"
#include "engine/tables/table_error.h"
#include "engine/values/record_values.h"
#include "engine/values/stored_lists.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"
#include "services/permissions/permissions.h"

using namespace engine_user;

namespace {

bool isGrantedByRecord(IUserInfo* user, const char16_t* permission, IRecord* record) {
  const auto rights = queryInterface<IUserContext>(user);
  if (!rights || !record_values::has(record, pseudo_field::kPermissions)) return false;
  const auto list = readStoredList(record, pseudo_field::kPermissions);
  return list && CPermissions(list).hasPermission(rights.get(), permission);
}

}  // namespace

const TablePermissions& permissionsOf(const TableContext& table) {
  using namespace permission;
  static constexpr TablePermissions kOfRecords{kModifyRecords, kDeleteRecords, kModifyRecordPermissions,
                                               kManageRecordTriggers};
  static constexpr TablePermissions kOfCategories{kModifyCategories, kDeleteCategories, kModifyCategoryPermissions,
                                                  kManageCategoryTriggers};
  return table.holdsAssets() ? kOfRecords : kOfCategories;
}

bool checkRecordAccess(const TableContext& table, const char16_t* permission, IRecord* record) {
  const auto user = currentUser();
  if (!user) return true;
  if (!mayModify(user)) return fail(TableError::kPermissionDenied, permission);
  return isAdministrator(user) || checkRecordPermission(table, permission, record);
}

bool checkRecordPermission(const TableContext& table, const char16_t* permission, IRecord* record) {
  const auto user = currentUser();
  if (!user) return fail(TableError::kNoCurrentUser);
  return hasCatalogPermission(table, permission) || isGrantedByRecord(user, permission, record) ||
         reportError(TableError::kPermissionDenied, permission);
}

bool hasCatalogPermission(const TableContext& table, const char16_t* permission) {
  const auto rights = currentUser().as<IUserContext>();
  bool granted = false;
  return rights && SUCCEEDED(rights->hasCatalogPermission(permission, table.catalog.nameForPermissions(), &granted)) &&
         granted;
}

bool triggersActive(const TableContext& table) {
  const auto user = currentUser();
  return !user || (table.catalog.acceptsChanges() && mayModify(user));
}
