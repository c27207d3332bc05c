#include <gtest/gtest.h>

#include <filesystem>

#include "access/manager/db_manager_server.h"
#include "access/manager/file_protocol.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/manager/remote_file_manager_server.h"
#include "access/users/administration/user_administration.h"
#include "access/users/user_rights.h"
#include "base/file/path.h"
#include "base/product/product_info.h"
#include "base/system/system_paths.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "base/xml/xml_files.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_runtime.h"

namespace {

TEST(ManagerRequests, AnyMessageGetsAnAnswer) {
  const auto user = newUser(u"admin", u"");
  user->setAdministrator(true);
  const auto foreign = packs::record(manager_key::kDatabaseID, -1, manager_key::kLocation, newRecordPack(),
                                     manager_key::kModule, CXString(u"x"), file_key::kPath, CXString(u"x"));
  const auto files = makeObject<CRemoteFileManagerServer>();
  const std::pair<CInterfacePtr<IMessageSink>, std::vector<int32_t>> stubs[] = {
      {CInterfacePtr<IMessageSink>(makeObject<CDBManagerServer>()), CDBManagerServer::messageCodes()},
      {CInterfacePtr<IMessageSink>(files), files->messageCodes()}};
  for (const auto& [stub, codes] : stubs) {
    for (const int32_t code : codes) {
      for (IPack* request : {static_cast<IPack*>(nullptr), foreign.get()}) {
        CInterfacePtr<IPack> reply;
        CInterfacePtr<IMessageSink> opened;
        const HRESULT result = stub->handleMessage(user, code, request, nullptr, reply.out(), opened.out());
        EXPECT_TRUE(result == S_OK || result == E_FAIL) << std::hex << code;
        // As the connection does when it ends.
        CInterfacePtr<IMessageSink> none;
        if (opened) opened->handleMessage(user, kMessagePeerGone, nullptr, nullptr, reply.out(), none.out());
        uerIgnoreError();
      }
    }
  }
}

TEST(ManagerRequests, AUserWhoGetsAnotherNameIsToldOfNobodyElsesRights) {
  ProductInfo product = testProductInfo();
  product.isServer = true;
  updSetInfo(product);
  const ScopeGuard noServerAnyMore([] { updSetInfo(testProductInfo()); });
  const std::string list = nativePath(configFilePath(ConfigFolder::kCommon, u"databases.xml"));
  std::filesystem::create_directories(std::filesystem::path(list).parent_path());
  std::filesystem::create_directories(nativePath(ospGetCatalogsDir()));
  writeTestFile(list, "<Databases xmlns=\"http://www.orvid.example/ns/DatabasesConfig/1.0\"/>");
  const auto server = makeObject<CDBManagerServer>();
  ASSERT_OK(server->start());
  ASSERT_TRUE(server->authenticator());
  const auto users = makeObject<UserAdministration>(server->authenticator(), nullptr);
  const auto ann = newUser(u"ann", u"");
  ASSERT_OK(users->createUser(u"ann", nullptr));
  ASSERT_OK(server->setUserContext(u"ann", ann));

  const auto name = packs::record(user_pack_key::kField, user_field_uid::kLoginName, user_pack_key::kValue, u"anna");
  const auto values = newListPack();
  ASSERT_OK(values->listAppendPack(name));
  ASSERT_OK(users->saveUser(u"ann", packs::record(user_pack_key::kFieldValues, values.get(),
                                                  user_context_key::kRoleNames, newListPack().get())));
  ASSERT_OK(users->createUser(u"ann", nullptr));
  CInterfacePtr<IPack> told;
  CInterfacePtr<IMessageSink> none;
  ASSERT_OK(server->handleMessage(ann, manager_message::kGetUserContext, nullptr, nullptr, told.out(), none.out()));
  EXPECT_EQ(packs::get<CXString>(told, user_context_key::kLoginName), u"anna");
  server->stop(ServerStop::kAtOnce);
}

TEST(ManagerRequests, WithoutUsersNoPasswordIsChanged) {
  EXPECT_FAILS(makeObject<CDBManagerServer>()->changePassword(u"ann", u"old", u"new"), ManagerError::kNoUsersCatalog);
}

}  // namespace
