// A server with one shared catalog, and its administrator, for tests.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "access/manager/db_manager_server.h"
#include "access/manager/manager_protocol.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "base/values/pack_access.h"
#include "base/xml/xml_files.h"
#include "interfaces/database/remote_classes.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_runtime.h"

class ServerWithCatalog : public testing::Test {
 protected:
  ServerWithCatalog() {
    ProductInfo product = testProductInfo();
    product.isServer = true;
    updSetInfo(product);
    const std::string listed = nativePath(configFilePath(ConfigFolder::kCommon, u"databases.xml"));
    const std::string folder = nativePath(ospGetCatalogsDir());
    std::filesystem::create_directories(std::filesystem::path(listed).parent_path());
    std::filesystem::create_directories(folder);
    writeTestFile(listed, "<Databases xmlns=\"http://www.orvid.example/ns/DatabasesConfig/1.0\"/>");
    EXPECT_OK(createTestCatalog(folder + "/Served.kcf")->closeCatalog());
    server = makeObject<CDBManagerServer>();
    CXString taken;
    EXPECT_OK(server->addToCatalogList(u"Served.kcf", CLSID_DBSelector, &taken));
    EXPECT_OK(server->start());
    admin->setAdministrator(true);
    const auto list = ask(admin, server, manager_message::kListDatabases).first;
    const auto served = packs::listPacks(packs::getPack(list, manager_key::kDatabases));
    for (const auto& entry : served.value()) {
      const auto name = packs::get<CXString>(entry, manager_key::kName).value();
      if (name.startsWith("$")) continue;
      catalogName = name;
      catalogID = packs::get<int32_t>(entry, manager_key::kDatabaseID).value();
    }
  }
  ~ServerWithCatalog() override {
    server->stop(ServerStop::kAtOnce);
    updSetInfo(testProductInfo());
  }

  using Answer = std::pair<CInterfacePtr<IPack>, CInterfacePtr<IMessageSink>>;

  /// The reply, and the object that comes with it.
  static Answer ask(IUserInfo* user, IMessageSink* sink, int32_t code, const CInterfacePtr<IPack>& request = nullptr) {
    Answer answer;
    EXPECT_OK(sink->handleMessage(user, code, request, nullptr, answer.first.out(), answer.second.out()));
    return answer;
  }

  CInterfacePtr<IMessageSink> openCatalog(IUserInfo* user) const {
    return ask(user, server, manager_message::kOpenDatabase, packs::record(manager_key::kDatabaseID, catalogID)).second;
  }

  CInterfacePtr<CDBManagerServer> server;
  const CInterfacePtr<IUserInfo> admin = newUser(u"admin", u"");
  int32_t catalogID = 0;
  CXString catalogName;
};
