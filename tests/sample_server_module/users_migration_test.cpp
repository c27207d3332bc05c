#include "access/users/users_migration.h"

#include "access/catalog/record_values.h"
#include "access/database/database_migration.h"
#include "access/server_modules/server_plug_ins.h"
#include "base/com/registry.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/users/users_catalog.h"
#include "tests/sample_server_module/sample_server_module.h"
#include "tests/support/printers.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

namespace {

using namespace user_field_uid;
using table_name::kAssetRecords;
using table_name::kCategories;
using testing::ElementsAre;
using Paths = std::multiset<std::string>;

class UsersMigration : public testing::Test {
 protected:
  FieldTable table(const CXString& name = kAssetRecords) { return FieldTable::open(catalog.get(), name).value(); }
  FieldDescription field(const GUID& guid, const CXString& tableName = kAssetRecords) {
    std::optional<FieldDescription> found;
    EXPECT_TRUE(table(tableName).describe(guid, &found));
    return found.value();
  }
  int32_t addTextField(const CXString& tableName, const GUID& guid, const CXString& name) {
    const int32_t id = table(tableName).newFieldID().value();
    EXPECT_TRUE(table(tableName).addField(id, guid, name, {BaseType::kString, {}}));
    return id;
  }
  /// "-" for no value.
  std::string valueOf(int32_t id, const GUID& guid, const CXString& tableName = kAssetRecords) {
    CInterfacePtr<IRecord> record;
    CXString text = u"-";
    EXPECT_OK(catalog.table(tableName).as<ITableRecordAccess>()->getRecord(id, nullptr, record.out()));
    if (const int32_t wanted = field(guid, tableName).id; record_values::has(record, wanted)) {
      EXPECT_OK(record->getString(wanted, &text));
    }
    return text.toUtf8();
  }

  /// Creates what is missing of a path below "$Roles", and answers its last category.
  int32_t grant(const std::string& path) {
    const size_t slash = path.rfind('/');
    if (nodes_.empty()) nodes_[""] = catalog.addCategory(u"$Roles");
    if (!nodes_.contains(path)) {
      const int32_t parent = grant(slash == path.npos ? "" : path.substr(0, slash));
      nodes_[path] = catalog.addCategory(path.substr(slash + 1), parent);
    }
    return nodes_[path];
  }
  /// The stored categories without kids that lie below `prefix`.
  Paths leaves(const std::string& prefix) {
    std::map<int32_t, std::pair<int32_t, std::string>> nodes;
    std::set<int32_t> parents;
    forEachRecord(table(kCategories).browse(newQuery(kCategories), {}), [&](IRecord* category) {
      int32_t id = 0;
      int32_t parent = 0;
      CXString name;
      category->getRecordID(&id);
      EXPECT_OK(catalog.as<IDBCategoriesPrivate>()->getCategoryInfo(id, &parent, nullptr, nullptr, &name));
      nodes[id] = {parent, name.toUtf8()};
      parents.insert(parent);
      return true;
    });
    Paths paths;
    for (const auto& [id, node] : nodes) {
      std::string path = node.second;
      for (int32_t above = node.first; above != 0; above = nodes.at(above).first)
        path = nodes.at(above).second + "/" + path;
      if (!parents.contains(id) && path.starts_with(prefix)) paths.insert(path.substr(prefix.size()));
    }
    return paths;
  }

  std::optional<int32_t> version() {
    CInterfacePtr<IPack> properties;
    EXPECT_OK(catalog->getCatalogProperties(properties.out()));
    return packs::find<int32_t>(properties, catalog_property::kStructureVersion);
  }
  void migrateFrom(int32_t oldVersion) {
    ASSERT_OK(catalog->setCatalogProperties(packs::record(catalog_property::kStructureVersion, oldVersion)));
    ASSERT_TRUE(migrateUsersCatalog(catalog.get(), plugIns)) << "error " << pendingErrorCode();
    EXPECT_EQ(pendingErrorCode(), 0);
    catalog.reopen();
    EXPECT_EQ(version(), kCurrentStructureVersion);
  }

  CInterfacePtr<IStringListTable> providers() {
    CInterfacePtr<IStringListTable> values;
    EXPECT_OK(catalog->getStringListTable(field(kProvider).type.stringListTable, values.out()));
    return values;
  }
  /// Each provider's ID and own name in the language.
  std::vector<std::string> providerNames(uint8_t language) {
    std::vector<std::string> names;
    int32_t count = 0;
    EXPECT_OK(providers()->countStrings(&count));
    for (int32_t position = 0; position < count; ++position) {
      int32_t id = 0;
      CXString name;
      bool own = false;
      EXPECT_OK(providers()->getStringAt(position, language, &id, &name, &own));
      names.push_back(std::to_string(id) + " " + (own ? name.toUtf8() : "-"));
    }
    return names;
  }
  void startModules() {
    ASSERT_TRUE(comregRegisterModule(SAMPLE_SERVER_MODULE));
    plugIns.initialize(nullptr);
  }

  TestCatalog catalog;
  CServerPlugIns plugIns;

 private:
  std::map<std::string, int32_t> nodes_;
};

TEST_F(UsersMigration, EveryOpenAddsWhatALogOnNeedsOnce) {
  migrateFrom(kCurrentStructureVersion);
  const size_t fieldCount = table().describeAll()->size();
  startModules();
  migrateFrom(kCurrentStructureVersion);
  migrateFrom(kCurrentStructureVersion);

  EXPECT_EQ(leaves("$Roles"), Paths{""});
  EXPECT_EQ(leaves("$Configuration/"), Paths{"$OpenCatalogClientGroups"});
  EXPECT_EQ(table().describeAll()->size(), fieldCount);
  EXPECT_EQ(field(kActive).type.type, BaseType::kBool);
  EXPECT_EQ(field(kExpiryDate).internalName, u"Expiry Date");
  EXPECT_EQ(field(kUserID).indexKind, index_bits::kWholeValue);
  EXPECT_EQ(field(role_field_uid::kRecordQueryFlags, kCategories).type.type, BaseType::kInteger);
  EXPECT_THAT(providerNames(kLanguageNone),
              ElementsAre("1 {98CA1422-0171-4D1D-8B84-8CDDA4AB70AE}", "2 {98CA1423-0171-4D1D-8B84-8CDDA4AB70AE}",
                          "4 " + CLSID_SampleDirectory.toString()));
  EXPECT_THAT(providerNames(kLanguageEnglish), ElementsAre("1 Built-in Users", "2 System Accounts", "4 -"));
  EXPECT_EQ(providerNames(kLanguageGerman).back(), "4 Verzeichnis");
}

TEST_F(UsersMigration, KeepsTheProviderValuesAndNamesThatAreThere) {
  migrateFrom(kCurrentStructureVersion);
  ASSERT_OK(providers()->setString(1, kLanguageGerman, u"Eigene"));
  ASSERT_OK(providers()->appendStringWithID(kLanguageNone, u"{3b6e0c84-9a1d-4f57-b2c3-8d40e7a5f604}", 7));
  startModules();
  migrateFrom(kCurrentStructureVersion);
  EXPECT_THAT(providerNames(kLanguageGerman), ElementsAre("1 Eigene", testing::_, "7 Verzeichnis"));
}

// The second round is what follows a migration that failed before it could stamp the version.
TEST_F(UsersMigration, HashesPasswordsAndCopiesNamesAndMayDoSoTwice) {
  const int32_t nameField = addTextField(kAssetRecords, kLoginName, u"Login");
  const int32_t passwordField = addTextField(kAssetRecords, kPassword, u"Password");
  const struct {
    const char16_t* name;
    const char16_t* password;
    std::string converted;
  } users[] = {
      {u"ann", u"abc", "ann 1 900150983cd24fb0d6963f7d28e17f72"},
      {u"bob", u"0123456789ABCDEF0123456789abcdef", "bob 1 0123456789ABCDEF0123456789abcdef"},
      {u"cyd", u"abcdefghijklmnopqrstuvwxyzabcdef", "cyd 1 9527e816584a36b5a7a21cdf2446018c"},
      {u"dan", u"$USE_SYSTEM$", "dan 2 -"},
      {u"eve", nullptr, "eve 1 d41d8cd98f00b204e9800998ecf8427e"},
      {nullptr, u"", "- 1 d41d8cd98f00b204e9800998ecf8427e"},
  };
  std::map<int32_t, std::string> expected;
  for (const auto& user : users) {
    const auto record = newRecord();
    if (user.name) record->putString(nameField, user.name);
    if (user.password) record->putString(passwordField, user.password);
    int32_t id = 0;
    ASSERT_OK(catalog.table()->addRecord(record, &id));
    expected[id] = user.converted;
  }
  for (int round = 0; round < 2; ++round) {
    migrateFrom(8);
    for (const auto& [id, converted] : expected) {
      EXPECT_EQ(valueOf(id, kUserID) + " " + valueOf(id, kProvider) + " " + valueOf(id, kPassword), converted);
    }
  }
}

TEST_F(UsersMigration, ConvertsTheOldestRolesAndMayDoSoTwice) {
  for (const char* path : {"Editor/$ServerPermissions/$ModifyCatalogSettings", "Editor/$ServerPermissions/$BackupAdmin",
                           "Editor/$ServerPermissions/$ViewCatalogSettings", "Guest/$Permissions/$opencatalog",
                           "Editor/$Catalogs/News/$Permissions/$OpenCatalog",
                           "Editor/$Catalogs/News/$Permissions/$ModifyRecords", "Editor/$Catalogs/Old"}) {
    grant(path);
  }
  const auto filter = [&](const std::string& path, int32_t queryField) {
    const auto values = newRecord();
    values->putString(queryField, u"a query");
    EXPECT_OK(catalog.table(kCategories)->updateRecord(grant(path), values));
  };
  const int32_t recordQuery = addTextField(kCategories, GUID::generate(), u"Live Filtering Record Query");
  filter("Editor/$Catalogs/News", recordQuery);
  filter("Guest/$Catalogs/News", recordQuery);
  filter("Guest/$Catalogs/News", addTextField(kCategories, role_field_uid::kCategoryQuery, u"Any name"));

  const auto withAllSwitches = [](Paths paths) {
    for (const char* sets :
         {"AssetHandlingSets", "RecordViewSets", "CategoryViewSets", "AssetActions", "RecordQueries", "CategoryQueries",
          "MetadataTemplates", "PrintSets", "PermissionTemplates", "Collections", "SchedulerJobs"}) {
      paths.insert(std::string("$CanAccessAll") + sets);
    }
    return paths;
  };
  const auto flagsOf = [&](const char* path) { return valueOf(grant(path), role_field_uid::kQueryFlags, kCategories); };
  for (int round = 0; round < 2; ++round) {
    migrateFrom(8);
    EXPECT_EQ(leaves("$Roles/Editor/$ServerPermissions/"), Paths{"$BackupAdmin"});
    EXPECT_EQ(leaves("$Roles/Editor/$Permissions/"),
              withAllSwitches({"$ViewCatalogSettings", "$ModifyCatalogSettings", "$ModifyCentralAssetLocation"}));
    EXPECT_EQ(
        leaves("$Roles/Editor/$Catalogs/News/$Permissions/"),
        (Paths{"$OpenCatalog", "$ViewRecords", "$ViewCategories", "$ModifyRecords", "$ModifyRecordAssetReference"}));
    EXPECT_EQ(leaves("$Roles/Editor/$Catalogs/Old/"), Paths{"$Permissions"});
    EXPECT_EQ(leaves("$Roles/Guest/$ServerPermissions"), Paths{""});
    EXPECT_EQ(leaves("$Roles/Guest/$Permissions/"), withAllSwitches({"$opencatalog"}));
    EXPECT_EQ(flagsOf("Editor/$Catalogs/Old") + flagsOf("Editor/$Catalogs/News") + flagsOf("Guest/$Catalogs/News"),
              "023");
  }
}

TEST_F(UsersMigration, GrantsNothingThatALaterVersionCouldHaveWithheld) {
  grant("Editor/$Permissions/$OpenCatalog");
  grant("Editor/$Permissions/$ModifyRecords");
  grant("Editor/$ServerPermissions/$CanAccessAllPrintSets");
  Paths expected{"$OpenCatalog", "$ModifyRecords"};
  const std::pair<int32_t, Paths> gains[] = {{11, {}},
                                             {10, {"$ViewRecords", "$ViewCategories", "$CanAccessAllPrintSets"}},
                                             {9, {"$ModifyRecordAssetReference"}}};
  for (const auto& [oldVersion, gained] : gains) {
    migrateFrom(oldVersion);
    expected.insert(gained.begin(), gained.end());
    EXPECT_EQ(leaves("$Roles/Editor/$Permissions/"), expected) << oldVersion;
  }
}

TEST_F(UsersMigration, AFailedStepLeavesTheVersion) {
  const int32_t original = grant("Editor/$Permissions");
  int32_t related = 0;
  ASSERT_OK(
      catalog.as<IDBCategories>()->createRelatedCategory(grant("Editor"), original, u"$ServerPermissions", &related));
  ASSERT_OK(catalog->setCatalogProperties(packs::record(catalog_property::kStructureVersion, 8)));
  EXPECT_FALSE(migrateUsersCatalog(catalog.get(), plugIns)) << "a related category takes no kids";
  EXPECT_NE(pendingErrorCode(), 0);
  uerIgnoreError();
  EXPECT_EQ(version(), 8);
}

TEST_F(UsersMigration, RepairsADamagedCatalogFirst) {
  const auto spoiled = newRecord();
  spoiled->putLong(field(category_field_uid::kParentID, kCategories).id, 999);
  ASSERT_OK(catalog.table(kCategories)->updateRecord(catalog.addCategory(u"Orphan"), spoiled));
  ASSERT_OK(catalog->putCategoryCacheRecord(newRecordPack()));
  catalog.reopen();
  bool damaged = false;
  ASSERT_OK(catalog->queryDamaged(&damaged));
  ASSERT_TRUE(damaged);
  ASSERT_TRUE(migrateUsersCatalog(catalog.get(), plugIns));
  EXPECT_EQ(version(), kCurrentStructureVersion);
}

}  // namespace
