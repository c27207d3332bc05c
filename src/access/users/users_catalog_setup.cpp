#include "access/users/users_catalog_setup.h"

#include "access/database/database_migration.h"
#include "access/server_modules/server_plug_ins.h"
#include "access/users/role_tree.h"
#include "access/users/set_permissions.h"
#include "access/users/users_migration.h"
#include "base/com/registry.h"
#include "base/file/path.h"
#include "base/values/value_objects.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file_system.h"

using namespace permission;
using std::ranges::all_of;

namespace {

using Names = std::vector<CXString>;

const Names kViewing = {kOpenCatalog, kViewRecords, kViewCategories};
const Names kEditing = {kCreateRecords,    kModifyRecords,    kModifyRecordAssetReference, kDeleteRecords,
                        kCreateCategories, kModifyCategories, kDeleteCategories,           kCheckoutAssets,
                        kTransferAssets,   kDeleteAssets};
const Names kManaging = {kModifyRecordPermissions,
                         kModifyCategoryPermissions,
                         kViewCatalogSettings,
                         kModifyCatalogSettings,
                         kModifyCentralAssetLocation,
                         kTriggerAdmin,
                         kManageCatalogMirroring,
                         kManageCatalogTriggers,
                         kManageRecordTriggers,
                         kManageCategoryTriggers,
                         kBackupAdmin,
                         kMonitorAdmin};
const Names kServing = {kUserAdmin, kBrowseUsers, kBackupAdmin, kMonitorAdmin};
const Names kOwnSettings = {kModifyUserSettingsDisplay, kModifyUserSettingsAssetHandling, kModifyUserSettingsPrint,
                            kModifyUserSettingsGeneral, kModifyUserSettingsSearch};

Names toUseSets() {
  Names names;
  for (const SetPermissions& kind : kSetPermissions) names.push_back(accessAllPermission(kind));
  return names;
}

Names toHaveOwnSets() {
  Names names;
  for (const SetPermissions& kind : kSetPermissions) names.push_back(CXString(u"$ManageUser") + kind.own);
  return names;
}

Names toChangeSharedSets() {
  Names names;
  for (const SetPermissions& kind : kSetPermissions) {
    for (const char16_t* verb : {u"$ViewShared", u"$ModifyShared", u"$CreateShared", u"$DeleteShared"}) {
      names.push_back(CXString(verb) + kind.shared);
    }
    if (kind.hasDefault) names.push_back(CXString(u"$SetDefaultShared") + kind.shared);
  }
  return names;
}

bool grantAll(RoleTree& tree, int32_t role, const char16_t* node, const Names& names) {
  const auto owner = tree.ensure(role, node);
  return owner && all_of(names, [&](const CXString& name) { return tree.ensure(*owner, name).has_value(); });
}

/// What the role grants holds in every catalog.
bool addRole(RoleTree& tree, const CXString& name, std::initializer_list<Names> catalogPermissions,
             std::initializer_list<Names> serverPermissions) {
  const auto roles = tree.find(kTopLevelCategory, role_node::kRoles);
  const auto role = roles ? tree.ensure(*roles, name) : std::nullopt;
  return role && grantAll(tree, *role, role_node::kServerPermissions, {kCanAccessAllCatalogs}) &&
         all_of(serverPermissions,
                [&](const Names& names) { return grantAll(tree, *role, role_node::kServerPermissions, names); }) &&
         all_of(catalogPermissions,
                [&](const Names& names) { return grantAll(tree, *role, role_node::kPermissions, names); });
}

bool addRoles(IDatabase* users) {
  auto tree = RoleTree::load(users);
  // A window shows no pictures, and catalogs nothing, without a set that says how.
  const Names sets = toUseSets();
  const Names ownSets = toHaveOwnSets();
  // Else the window has no tabs for keywords and sources.
  const Names tabs = {accessAllPermission(*permissionsOf(set_kind::kCategoryView))};
  return tree &&
         addRole(*tree, u"Managers", {kViewing, kEditing, kManaging, sets},
                 {kServing, kOwnSettings, sets, ownSets, toChangeSharedSets()}) &&
         addRole(*tree, u"Editors", {kViewing, kEditing, sets}, {kOwnSettings, ownSets, tabs}) &&
         addRole(*tree, u"Viewers", {kViewing, sets}, {kOwnSettings, ownSets, tabs});
}

/// Of what describes assets, users have nothing but a picture.
bool removeAssetFields(IDatabase* users) {
  const auto records = FieldTable::open(users, table_name::kAssetRecords);
  const auto fields = records ? records->describeAll() : std::nullopt;
  return fields && all_of(*fields, [&](const FieldDescription& field) {
           return field.guid == record_field_uid::kThumbnail || SUCCEEDED(records->table->removeField(field.id));
         });
}

bool addNameFields(IDatabase* users) {
  const auto records = FieldTable::open(users, table_name::kAssetRecords);
  constexpr DatabaseText kNames[] = {DatabaseText::kFirstNameField, DatabaseText::kMiddleNameField,
                                     DatabaseText::kLastNameField};
  for (size_t i = 0; records && i < std::size(kNames); ++i) {
    if (!addFieldIfMissing(*records, user_field_uid::kNameParts[i], BaseType::kString, kNames[i])) return false;
  }
  return records.has_value();
}

bool fill(IDatabase* users) {
  return SUCCEEDED(users->setCatalogName(u"$Users")) && removeAssetFields(users) && addNameFields(users) &&
         migrateUsersCatalog(users, CServerPlugIns()) && addRoles(users);
}

}  // namespace

HRESULT CUsersCatalogSetup::createUsersCatalog(const CXString& path) {
  const std::string target = nativePath(path);
  if (!platform::isMissing(target)) return S_OK;
  const std::string unfinished = target + ".new";
  if (platform::exists(unfinished)) platform::removeFile(unfinished);

  const auto file = createInstance<IQorDB>(CLSID_QorDatabase);
  const auto users = file.as<IDatabase>();
  if (!users || FAILED(file->createWithLayout(nullptr, newFileRef(unfinished)))) return E_FAIL;
  const bool filled = fill(users);
  const bool closed = SUCCEEDED(users->closeCatalog());
  if (filled && closed && platform::movePath(unfinished, target, platform::Existing::kKeep) &&
      platform::syncFolder(platform::parentPath(target))) {
    return S_OK;
  }
  platform::removeFile(unfinished);
  return E_FAIL;
}
