#include <gtest/gtest.h>

#include "access/manager/db_manager_server.h"
#include "access/manager/file_protocol.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_protocol.h"
#include "access/manager/remote_file_manager_server.h"
#include "base/values/pack_access.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"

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

TEST(ManagerRequests, WithoutUsersNoPasswordIsChanged) {
  EXPECT_FAILS(makeObject<CDBManagerServer>()->changePassword(u"ann", u"old", u"new"), ManagerError::kNoUsersCatalog);
}

}  // namespace
