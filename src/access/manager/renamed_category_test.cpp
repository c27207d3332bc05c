#include <gtest/gtest.h>

#include <filesystem>

#include "access/manager/db_manager_server.h"
#include "access/manager/manager_protocol.h"
#include "access/remote/category_protocol.h"
#include "access/users/authenticator.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/xml/xml_files.h"
#include "interfaces/database/remote_classes.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_runtime.h"

namespace {

TEST(RenamedCategory, TheFiltersOfRolesFollowWhatAClientRenames) {
  ProductInfo product = testProductInfo();
  product.isServer = true;
  updSetInfo(product);
  const ScopeGuard noServerAnyMore([] { updSetInfo(testProductInfo()); });
  const std::string list = nativePath(configFilePath(ConfigFolder::kCommon, u"databases.xml"));
  const std::string folder = nativePath(ospGetCatalogsDir());
  std::filesystem::create_directories(std::filesystem::path(list).parent_path());
  std::filesystem::create_directories(folder);
  writeTestFile(list, "<Databases xmlns=\"http://www.orvid.example/ns/DatabasesConfig/1.0\"/>");
  ASSERT_OK(createTestCatalog(folder + "/Renamed.kcf")->closeCatalog());
  const auto server = makeObject<CDBManagerServer>();
  CXString taken;
  ASSERT_OK(server->addToCatalogList(u"Renamed.kcf", CLSID_DBSelector, &taken));
  ASSERT_OK(server->start());
  const ScopeGuard stop([&] { server->stop(ServerStop::kAtOnce); });

  const auto admin = newUser(u"admin", u"");
  admin->setAdministrator(true);
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> catalog;
  ASSERT_OK(
      server->handleMessage(admin, manager_message::kListDatabases, nullptr, nullptr, reply.out(), catalog.out()));
  CXString name;
  int32_t catalogID = 0;
  const auto served = packs::listPacks(packs::getPack(reply, manager_key::kDatabases));
  for (const auto& entry : *served) {
    name = packs::get<CXString>(entry, manager_key::kName).value();
    if (name.startsWith("$")) continue;
    catalogID = packs::get<int32_t>(entry, manager_key::kDatabaseID).value();
    ASSERT_OK(server->handleMessage(admin, manager_message::kOpenDatabase,
                                    packs::record(manager_key::kDatabaseID, catalogID), nullptr, reply.out(),
                                    catalog.out()));
    break;
  }
  ASSERT_TRUE(catalog);
  const auto change = [&](int32_t code, const CInterfacePtr<IPack>& request) {
    CInterfacePtr<IMessageSink> none;
    ASSERT_OK(catalog->handleMessage(admin, code, request, nullptr, reply.out(), none.out()));
  };
  change(category_message::kAdd,
         packs::record(category_key::kParentID, kTopLevelCategory, category_key::kName, CXString(u"Secret")));
  const int32_t secret = packs::get<int32_t>(reply, category_key::kID).value();

  const auto users = server->authenticator()->users();
  auto tree = RoleTree::load(users);
  int32_t node = tree->find(kTopLevelCategory, role_node::kRoles).value();
  for (const CXString& part : {CXString(u"Press"), CXString(role_node::kCatalogs), name}) {
    node = tree->ensure(node, part).value();
  }
  const auto fields = RoleFields::load(users);
  CCatalogLiveQuery query{.flags = live_filtering_flag::kHasRecordQuery,
                          .recordQuery = u"ID > 0 && Categories != Secret"};
  ASSERT_TRUE(fields->storeQuery(node, query));
  change(category_message::kRename,
         packs::record(category_key::kID, secret, category_key::kName, CXString(u"Confidential")));
  ASSERT_TRUE(fields->readQuery(node, &query));
  EXPECT_TRUE(query.recordQuery.contains(u":" + CXString::fromNumber(secret) + u":")) << query.recordQuery.toUtf8();

  // Its records would be shown.
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> records;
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
  change(category_message::kDelete, remove);
}

}  // namespace
