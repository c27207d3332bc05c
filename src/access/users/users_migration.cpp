#include "access/users/users_migration.h"

#include <algorithm>

#include "access/catalog/record_values.h"
#include "access/database/database_migration.h"
#include "access/server_modules/server_plug_ins.h"
#include "access/users/password_value.h"
#include "access/users/role_tree.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/system_string.h"
#include "base/values/pack_access.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/users_catalog.h"

namespace {

using namespace role_node;
using std::ranges::all_of;

constexpr int32_t kVersionWithProviders = 9;
constexpr int32_t kVersionWithAssetLocationPermissions = 10;
constexpr int32_t kVersionWithViewPermissions = 11;

constexpr const char16_t* kAccessSwitches[] = {
    u"$CanAccessAllAssetHandlingSets", u"$CanAccessAllRecordViewSets", u"$CanAccessAllCategoryViewSets",
    u"$CanAccessAllAssetActions",      u"$CanAccessAllRecordQueries",  u"$CanAccessAllCategoryQueries",
    u"$CanAccessAllMetadataTemplates", u"$CanAccessAllPrintSets",      u"$CanAccessAllPermissionTemplates",
    u"$CanAccessAllCollections",       u"$CanAccessAllSchedulerJobs",
};

// ---- On every open

struct WantedField {
  GUID guid;
  BaseType type;
  DatabaseText name;
};

bool addFields(const FieldTable& table, std::initializer_list<WantedField> fields) {
  return all_of(fields, [&](const WantedField& field) {
    return addFieldIfMissing(table, field.guid, field.type, field.name).has_value();
  });
}

bool ensureUsersCatalogRoots(IDatabase* database) {
  auto tree = RoleTree::load(database);
  if (!tree || !tree->ensure(kTopLevelCategory, kRoles)) return false;
  const auto configuration = tree->ensure(kTopLevelCategory, kConfiguration);
  return configuration && tree->ensure(*configuration, kOpenCatalogClientGroups);
}

/// Names the value in each language in which it has no name yet. `nameIn` answers nothing on failure.
bool translateValue(IStringListTable* values, int32_t id,
                    const std::function<std::optional<CXString>(uint8_t language)>& nameIn) {
  return all_of(nameLanguages(), [&](uint8_t language) {
    CXString present;
    bool named = false;
    if (FAILED(values->getStringByID(id, language, &present, &named))) return false;
    if (named || language == kLanguageNone) return true;
    const auto name = nameIn(language);
    return name && (isUntranslated(*name) || SUCCEEDED(values->setString(id, language, *name)));
  });
}

bool ensureProviderValue(IStringListTable* values, const LogOnProvider& provider, DatabaseText name) {
  return ensureStringListValue(values, provider.valueID, provider.classID.toString()) &&
         translateValue(values, provider.valueID, [&](uint8_t language) {
           return CXString::fromRsrc(GetModuleRsrcFile(), static_cast<uint32_t>(name), language);
         });
}

bool findOrAppendValue(IStringListTable* values, const CXString& text, int32_t* id) {
  int32_t count = 0;
  if (FAILED(values->countStrings(&count))) return false;
  for (int32_t position = 0; position < count; ++position) {
    CXString present;
    if (FAILED(values->getStringAt(position, kLanguageNone, id, &present, nullptr))) return false;
    if (present.equals(text, kCompareIgnoreCase)) return true;
  }
  return SUCCEEDED(values->appendString(kLanguageNone, text, id));
}

bool ensureModuleProviderValue(IStringListTable* values, const tServerModuleDesc& directory) {
  const auto nameIn = [&](uint8_t language) -> std::optional<CXString> {
    char16_t* name = nullptr;
    if (FAILED(directory.module.as<IAuthenticator>()->GetName(language, &name))) return std::nullopt;
    return UStringPtr(name).get();
  };
  int32_t id = 0;
  return findOrAppendValue(values, directory.classID.toString(), &id) && translateValue(values, id, nameIn);
}

bool ensureProviders(const FieldTable& users, const CServerPlugIns& plugIns) {
  const auto field =
      addFieldIfMissing(users, user_field_uid::kProvider, BaseType::kStringList, DatabaseText::kProviderField);
  CInterfacePtr<IStringListTable> values;
  return field && SUCCEEDED(users.database->getStringListTable(field->valueTable, values.out())) &&
         ensureProviderValue(values, kBuiltInProvider, DatabaseText::kBuiltInProvider) &&
         ensureProviderValue(values, kSystemAccountProvider, DatabaseText::kSystemAccountProvider) &&
         all_of(plugIns.getModulesOffering(IAuthenticator::kIID),
                [&](const tServerModuleDesc& directory) { return ensureModuleProviderValue(values, directory); });
}

bool ensureUserFieldsAndProviders(IDatabase* database, const CServerPlugIns& plugIns) {
  using namespace user_field_uid;
  const auto users = FieldTable::open(database, table_name::kAssetRecords);
  if (!users || !addFieldIfMissing(*users, kLoginName, BaseType::kString, DatabaseText::kLoginNameField)) return false;
  {
    const ErrorSilencer logOnsWorkWithoutIt;
    addFieldIfMissing(*users, kExpiryDate, BaseType::kDate, DatabaseText::kExpiryDateField);
  }
  return ensureProviders(*users, plugIns) &&
         addFields(*users, {{kPassword, BaseType::kString, DatabaseText::kPasswordField},
                            {kPasswordOptions, BaseType::kInteger, DatabaseText::kPasswordOptionsField},
                            {kPasswordChanged, BaseType::kDate, DatabaseText::kPasswordChangedField},
                            {kActive, BaseType::kBool, DatabaseText::kActiveField}});
}

bool ensureIndexedUserNameField(IDatabase* database) {
  using user_field_uid::kUserID;
  const auto users = FieldTable::open(database, table_name::kAssetRecords);
  const auto field =
      users ? addFieldIfMissing(*users, kUserID, BaseType::kString, DatabaseText::kUserIDField) : std::nullopt;
  return field && ensureFieldIndexFlags(*users, kUserID, index_bits::kWholeValue, field->created);
}

/// Every log-on looks for a login name, and clients search for parts of that and of the name to show.
bool ensureNameIndexes(IDatabase* database) {
  using namespace user_field_uid;
  constexpr int32_t kWholeAndParts = index_bits::kWholeValue | index_bits::kSuffixes;
  const auto users = FieldTable::open(database, table_name::kAssetRecords);
  const auto ensureIndexes = [&](const GUID& field) {
    return ensureFieldIndexFlags(*users, field, kWholeAndParts, false);
  };
  return users && ensureIndexes(kLoginName) && all_of(kNameParts, ensureIndexes);
}

/// What a role's conversions are made of. The fields are known by their names, of which the second had a shorter form.
bool ensureConversionFields(IDatabase* database) {
  const auto categories = FieldTable::open(database, table_name::kCategories);
  const auto fields = categories ? categories->describeAll() : std::nullopt;
  const auto ensure = [&](const GUID& guid, const char16_t* name, const char16_t* oldName) {
    const auto isThere = [&](const FieldDescription& field) {
      return field.internalName == name || field.internalName == oldName;
    };
    if (std::ranges::any_of(*fields, isThere)) return true;
    const auto id = categories->newFieldID();
    return id && categories->addField(*id, guid, name, {BaseType::kString});
  };
  return fields && ensure(role_field_uid::kConvertModule, u"Convert Module", u"Convert Module") &&
         ensure(role_field_uid::kConvertParameter, u"Convert Parameter", u"Convert Param");
}

bool ensureLiveFilteringFields(IDatabase* database) {
  using namespace role_field_uid;
  const auto categories = FieldTable::open(database, table_name::kCategories);
  return categories &&
         addFields(*categories, {{kCategoryQuery, BaseType::kString, DatabaseText::kCategoryQueryField},
                                 {kRecordQuery, BaseType::kString, DatabaseText::kRecordQueryField},
                                 {kQueryFlags, BaseType::kInteger, DatabaseText::kQueryFlagsField},
                                 {kCategoryQueryFlags, BaseType::kInteger, DatabaseText::kCategoryQueryFlagsField},
                                 {kRecordQueryFlags, BaseType::kInteger, DatabaseText::kRecordQueryFlagsField}});
}

// ---- Roles

bool findField(const FieldTable& table, const GUID& guid, int32_t* id) {
  return SUCCEEDED(table.properties->findFieldByGUID(guid, id, nullptr, nullptr, nullptr, nullptr));
}

bool addServerPermissionNodes(RoleTree& tree) {
  return all_of(tree.roles(), [&](int32_t role) {
    const auto server = tree.ensure(role, kServerPermissions);
    return server && all_of(kAccessSwitches, [&](auto name) { return tree.ensure(*server, name).has_value(); });
  });
}

/// The flag that a value in this field stands for, or 0. Old catalogs know the two query fields by name alone.
int32_t liveFilteringFlagOf(const FieldDescription& field) {
  const auto is = [&](const GUID& guid, const CXString& name) {
    return field.type.type == BaseType::kString &&
           ((field.hasGUID && field.guid == guid) || field.internalName == name);
  };
  if (is(role_field_uid::kRecordQuery, u"Live Filtering Record Query")) return live_filtering_flag::kHasRecordQuery;
  if (is(role_field_uid::kCategoryQuery, u"Live Filtering Category Query")) {
    return live_filtering_flag::kHasCategoryQuery;
  }
  return 0;
}

bool setLiveFilteringFlags(IDatabase* database, const RoleTree& tree) {
  const auto categories = FieldTable::open(database, table_name::kCategories);
  const auto fields = categories ? categories->describeAll() : std::nullopt;
  int32_t flagsField = 0;
  if (!fields || !findField(*categories, role_field_uid::kQueryFlags, &flagsField)) return false;
  const auto reader = categories->table.as<ITableRecordAccess>();
  if (!reader) return fail(DatabaseError::kMissingInterface);

  const auto setFlags = [&](int32_t catalog) {
    CInterfacePtr<IRecord> stored;
    if (FAILED(reader->getRecord(catalog, nullptr, stored.out()))) return false;
    int32_t flags = 0;
    for (const FieldDescription& field : *fields) {
      if (record_values::has(stored, field.id)) flags |= liveFilteringFlagOf(field);
    }
    const auto change = newRecord();
    return change && SUCCEEDED(change->putLong(flagsField, flags)) &&
           SUCCEEDED(categories->table->updateRecord(catalog, change));
  };
  return all_of(tree.roles(), [&](int32_t role) { return all_of(tree.catalogsOf(role), setFlags); });
}

/// Makes a server permission, if the role has it, one of the role's own. It is never there twice afterwards.
bool movePermissionNode(RoleTree& tree, int32_t role, const CXString& name) {
  const auto server = tree.find(role, kServerPermissions);
  const auto node = server ? tree.find(*server, name) : std::nullopt;
  if (!node) return true;
  const auto own = tree.ensure(role, kPermissions);
  return own && (tree.find(*own, name) ? tree.deleteCategoryNode(*node) : tree.moveCategoryNode(*node, *own));
}

/// `owner` is a role, or one of its catalogs.
bool grantAlongWith(RoleTree& tree, int32_t owner, const CXString& held, const CXString& implied) {
  const auto permissions = tree.find(owner, kPermissions);
  return !permissions || !tree.find(*permissions, held) || tree.ensure(*permissions, implied);
}

bool convertServerPermissions(IDatabase* database) {
  auto tree = RoleTree::load(database);
  return tree && addServerPermissionNodes(*tree) && setLiveFilteringFlags(database, *tree) &&
         all_of(tree->roles(), [&](int32_t role) {
           return movePermissionNode(*tree, role, permission::kViewCatalogSettings) &&
                  movePermissionNode(*tree, role, permission::kModifyCatalogSettings);
         });
}

bool addAssetLocationPermissions(IDatabase* database) {
  using namespace permission;
  auto tree = RoleTree::load(database);
  const auto extend = [&](int32_t owner) {
    return grantAlongWith(*tree, owner, kModifyCatalogSettings, kModifyCentralAssetLocation) &&
           grantAlongWith(*tree, owner, kModifyRecords, kModifyRecordAssetReference);
  };
  return tree &&
         all_of(tree->roles(), [&](int32_t role) { return extend(role) && all_of(tree->catalogsOf(role), extend); });
}

bool movePermissionsToRoles(IDatabase* database) {
  using namespace permission;
  auto tree = RoleTree::load(database);
  const auto addViewPermissions = [&](int32_t owner) {
    return tree->ensure(owner, kPermissions) && grantAlongWith(*tree, owner, kOpenCatalog, kViewRecords) &&
           grantAlongWith(*tree, owner, kOpenCatalog, kViewCategories);
  };
  return tree && all_of(tree->roles(), [&](int32_t role) {
           return addViewPermissions(role) &&
                  all_of(kAccessSwitches, [&](auto name) { return movePermissionNode(*tree, role, name); }) &&
                  all_of(tree->catalogsOf(role), addViewPermissions);
         });
}

// ---- Users

/// Stores what `convert` puts into an empty record, given the two fields of each user.
using UserConversion = bool (*)(IRecord* user, int32_t firstField, int32_t secondField, IRecord* change);

bool convertUsers(IDatabase* database, const GUID& first, const GUID& second, UserConversion convert) {
  const auto users = FieldTable::open(database, table_name::kAssetRecords);
  int32_t firstField = 0;
  int32_t secondField = 0;
  if (!users || !findField(*users, first, &firstField) || !findField(*users, second, &secondField)) return false;
  return forEachRecord(users->browse(newQuery(users->name), {firstField, secondField}), [&](IRecord* user) {
    const auto change = newRecord();
    int32_t id = 0;
    int32_t values = 0;
    return change && convert(user, firstField, secondField, change) && SUCCEEDED(change->getValueCount(&values)) &&
           SUCCEEDED(user->getRecordID(&id)) && (values == 0 || SUCCEEDED(users->table->updateRecord(id, change)));
  });
}

bool convertPassword(IRecord* user, int32_t providerField, int32_t passwordField, IRecord* change) {
  CXString password;
  int32_t provider = kBuiltInProvider.valueID;
  if ((record_values::has(user, passwordField) && FAILED(user->getString(passwordField, &password))) ||
      (record_values::has(user, providerField) && FAILED(user->getLong(providerField, &provider)))) {
    return false;
  }
  // A migration that failed later on has been here. Going on would let anybody in, with the empty password.
  if (password.isEmpty() && provider != kBuiltInProvider.valueID) return true;

  if (password == kUseSystemAccount) {
    return SUCCEEDED(change->putLong(providerField, kSystemAccountProvider.valueID)) &&
           SUCCEEDED(change->setUndefined(passwordField));
  }
  return digestPassword(&password) && SUCCEEDED(change->putLong(providerField, kBuiltInProvider.valueID)) &&
         SUCCEEDED(change->putString(passwordField, password));
}

bool convertUserPasswords(IDatabase* database) {
  return convertUsers(database, user_field_uid::kProvider, user_field_uid::kPassword, convertPassword);
}

bool copyUserName(IRecord* user, int32_t nameField, int32_t userIDField, IRecord* change) {
  CXString name;
  return !record_values::has(user, nameField) ||
         (SUCCEEDED(user->getString(nameField, &name)) && SUCCEEDED(change->putString(userIDField, name)));
}

bool copyUserNameField(IDatabase* database) {
  return convertUsers(database, user_field_uid::kLoginName, user_field_uid::kUserID, copyUserName);
}

}  // namespace

bool migrateUsersCatalog(IDatabase* database, const CServerPlugIns& plugIns) {
  const MigrationStep steps[] = {
      {MigrationStep::kEveryOpen, ensureUsersCatalogRoots},
      {MigrationStep::kEveryOpen, [&](IDatabase* users) { return ensureUserFieldsAndProviders(users, plugIns); }},
      {MigrationStep::kEveryOpen, ensureIndexedUserNameField},
      {MigrationStep::kEveryOpen, ensureNameIndexes},
      {MigrationStep::kEveryOpen, ensureLiveFilteringFields},
      {MigrationStep::kEveryOpen, ensureConversionFields},
      {kVersionWithProviders, convertServerPermissions},
      {kVersionWithProviders, convertUserPasswords},
      {kVersionWithAssetLocationPermissions, addAssetLocationPermissions},
      {kVersionWithViewPermissions, movePermissionsToRoles},
      {kVersionWithViewPermissions, copyUserNameField},
  };
  return migrateCatalog(database, {.steps = steps, .repairsFirst = true});
}
