#include <gtest/gtest.h>

#include <filesystem>

#include "access/database/remote/protocol.h"
#include "access/manager/db_manager_server.h"
#include "access/manager/manager_protocol.h"
#include "access/remote/category_protocol.h"
#include "access/tables/remote/string_list_protocol.h"
#include "access/tables/remote/table_protocol.h"
#include "access/users/authenticator.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "base/values/pack_access.h"
#include "base/xml/xml_files.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/fields/built_in_fields.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_runtime.h"

namespace {

/// A catalog on a server, and its role "Press".
class RenamedByAClient : public testing::Test {
 protected:
  RenamedByAClient() {
    ProductInfo product = testProductInfo();
    product.isServer = true;
    updSetInfo(product);
    const std::string list = nativePath(configFilePath(ConfigFolder::kCommon, u"databases.xml"));
    const std::string folder = nativePath(ospGetCatalogsDir());
    std::filesystem::create_directories(std::filesystem::path(list).parent_path());
    std::filesystem::create_directories(folder);
    writeTestFile(list, "<Databases xmlns=\"http://www.orvid.example/ns/DatabasesConfig/1.0\"/>");
    EXPECT_OK(createTestCatalog(folder + "/Renamed.kcf")->closeCatalog());
    server = makeObject<CDBManagerServer>();
    CXString taken;
    EXPECT_OK(server->addToCatalogList(u"Renamed.kcf", CLSID_DBSelector, &taken));
    EXPECT_OK(server->start());
    admin->setAdministrator(true);
    openCatalog();
    const auto users = server->authenticator()->users();
    auto tree = RoleTree::load(users);
    role_ = tree->find(kTopLevelCategory, role_node::kRoles).value();
    for (const CXString& part : {CXString(u"Press"), CXString(role_node::kCatalogs), name_}) {
      role_ = tree->ensure(role_, part).value();
    }
  }
  ~RenamedByAClient() override {
    server->stop(ServerStop::kAtOnce);
    updSetInfo(testProductInfo());
  }

  /// The reply, and the object that comes with it.
  std::pair<CInterfacePtr<IPack>, CInterfacePtr<IMessageSink>> ask(IMessageSink* sink, int32_t code,
                                                                   const CInterfacePtr<IPack>& request) const {
    std::pair<CInterfacePtr<IPack>, CInterfacePtr<IMessageSink>> answer;
    EXPECT_OK(sink->handleMessage(admin, code, request, nullptr, answer.first.out(), answer.second.out()));
    return answer;
  }

  void setFilter(const char16_t* text) const {
    const CCatalogLiveQuery query{.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = text};
    EXPECT_TRUE(RoleFields::load(server->authenticator()->users())->storeQuery(role_, query));
  }
  CXString filter() const {
    CCatalogLiveQuery query;
    EXPECT_TRUE(RoleFields::load(server->authenticator()->users())->readQuery(role_, &query));
    return query.recordQuery;
  }

  CInterfacePtr<CDBManagerServer> server;
  const CInterfacePtr<IUserInfo> admin = newUser(u"admin", u"");
  int32_t catalogID = 0;
  CInterfacePtr<IMessageSink> catalog;

 private:
  void openCatalog() {
    const auto list = ask(server, manager_message::kListDatabases, nullptr).first;
    const auto served = packs::listPacks(packs::getPack(list, manager_key::kDatabases));
    for (const auto& entry : served.value()) {
      name_ = packs::get<CXString>(entry, manager_key::kName).value();
      if (name_.startsWith("$")) continue;
      catalogID = packs::get<int32_t>(entry, manager_key::kDatabaseID).value();
      catalog = ask(server, manager_message::kOpenDatabase, packs::record(manager_key::kDatabaseID, catalogID)).second;
      break;
    }
    EXPECT_TRUE(catalog);
  }

  CXString name_;
  int32_t role_ = 0;
};

TEST_F(RenamedByAClient, ACategoryIsFollowedByTheFiltersOfRoles) {
  const auto added =
      ask(catalog, category_message::kAdd,
          packs::record(category_key::kParentID, kTopLevelCategory, category_key::kName, CXString(u"Secret")));
  const int32_t secret = packs::get<int32_t>(added.first, category_key::kID).value();
  setFilter(u"ID > 0 && Categories != Secret");
  ask(catalog, category_message::kRename,
      packs::record(category_key::kID, secret, category_key::kName, CXString(u"Confidential")));
  EXPECT_TRUE(filter().contains(u":" + CXString::fromNumber(secret) + u":")) << filter().toUtf8();

  // Its records would be shown.
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> records;
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  const auto record = newRecord();
  int32_t recordID = 0;
  ASSERT_TRUE(CAuthenticator::writeRecordCategories(record, {secret}));
  ASSERT_OK(server->getDatabase(catalogID, database.out()));
  ASSERT_OK(database->getTable(table_name::kAssetRecords, records.out()));
  ASSERT_OK(records->addRecord(record, &recordID));
  const auto remove = packs::record(category_key::kID, secret);
  EXPECT_FAILS(catalog->handleMessage(admin, category_message::kDelete, remove, nullptr, reply.out(), none.out()),
               UserError::kCategoryHidesRecords);
  ASSERT_OK(records->deleteRecord(recordID));
  ask(catalog, category_message::kDelete, remove);
}

TEST_F(RenamedByAClient, AFieldOrLabelIsStillMeantByTheFiltersOfRoles) {
  const auto open = [&](int32_t code, const char16_t* table) {
    return ask(catalog, code, packs::record(database_key::kTable, CXString(table))).second;
  };
  const auto labels = open(database_message::kOpenStringList, table_name::kLabel);
  const auto table = open(database_message::kOpenTable, table_name::kAssetRecords);
  ASSERT_TRUE(labels && table);
  const auto added = ask(labels, string_list_message::kAppend,
                         packs::record(string_list_key::kText, CXString(u"Embargo"), string_list_key::kLanguage, 0));
  const int32_t label = packs::get<int32_t>(added.first, string_list_key::kID).value();
  const CXString field = record_field_uid::kLabel.toString();
  const CXString lasting =
      u"ID > 0 && \"" + field + u":Label\" != Embargo && " + field + u" != " + CXString::fromNumber(label) + u":";
  const auto expectKept = [&](const char16_t* way, IMessageSink* sink, int32_t code,
                              const CInterfacePtr<IPack>& request) {
    setFilter(u"ID > 0 && Label != Embargo");
    ask(sink, code, request);
    EXPECT_EQ(filter().toUtf8(), lasting.toUtf8()) << CXString(way).toUtf8();
  };
  expectKept(u"the name of a field", table, table_message::kSetDisplayName,
             packs::record(field_key::kID, record_field_id::kLabel, field_key::kDisplayName, CXString(u"Label"),
                           field_key::kLanguage, int32_t{kLanguageEnglish}));
  expectKept(u"the settings", catalog, database_message::kSetSettings,
             ask(catalog, database_message::kGetSettings, nullptr).first);
  expectKept(u"the text of a label", labels, string_list_message::kSetText,
             packs::record(string_list_key::kID, label, string_list_key::kText, CXString(u"Embargo"),
                           string_list_key::kLanguage, 0));
  expectKept(u"a deleted label", labels, string_list_message::kRemove, packs::record(string_list_key::kID, label));
}

}  // namespace
