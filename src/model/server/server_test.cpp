#include "model/server/server.h"

#include <gmock/gmock.h>

#include <future>
#include <latch>

#include "base/settings/prefs.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/user_info.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "tests/support/mock_network.h"
#include "tests/support/started_model.h"

namespace {

using namespace testing;

class Server : public Test, public StartedModel {
 protected:
  Server() {
    CPictara::g_pIConnectionManager->shutdown(0);
    CPictara::g_pIConnectionManager = network;
    ON_CALL(*network->connection, getServerVersion).WillByDefault([this](int32_t* reported, int32_t*) {
      *reported = version;
      return S_OK;
    });
  }

  bool connect() { return CServer::connectToServer("host", "ann", "secret", nullptr, server.out()); }

  const CInterfacePtr<MockNetwork> network = makeObject<NiceMock<MockNetwork>>();
  int32_t version = 0x700;
  CRefPtr<CServer> server;
};

TEST_F(Server, MustNotBeTooOldAndFailsItsCallsOnceDisconnected) {
  version = 0x6FF;
  EXPECT_EQ(errorOfCall(connect()), 3015);
  version = 0x700;
  ASSERT_TRUE(connect());
  int32_t count = 0;
  EXPECT_TRUE(server->countDatabases(&count));
  server->closeServerDBs();
  EXPECT_EQ(errorOfCall(server->countDatabases(&count)), 3003);
}

TEST_F(Server, AHangingCallHoldsUpNoOther) {
  ASSERT_TRUE(connect());
  std::latch asked(1);
  std::latch answer(1);
  ON_CALL(*network->connection, countDatabases).WillByDefault([&](int32_t*) {
    asked.count_down();
    answer.wait();
    return S_OK;
  });
  int32_t count = 0;
  const auto hanging = std::async(std::launch::async, [&] { return server->countDatabases(&count); });
  asked.wait();
  const auto others = std::async(std::launch::async, [&] {
    CXString name;
    return server->getName(&name) && server->isAlive();
  });
  EXPECT_EQ(others.wait_for(std::chrono::minutes(2)), std::future_status::ready);
  answer.count_down();
}

TEST_F(Server, KnowsTheUserByTheNewPasswordAfterAChange) {
  uint8_t scrambled[64];
  int32_t length = sizeof scrambled;
  ASSERT_TRUE(CConnectToServerDialog::EncryptPassword("old", scrambled, &length));
  const CPrefs prefs;
  prefs.setPrefString("LastUsedAddress", "host");
  prefs.setPrefString("LastUsedUser", "ann");
  prefs.setPrefBinary("LastUsedPassword", scrambled, length);
  prefs.setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, true);
  ASSERT_TRUE(CServer::changePassword("host", "ann", "old", "new"));
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("host", "ann"), CXString("new"));
  CXString password;
  network->lastUser->getPassword(&password);
  EXPECT_EQ(password, u"new");
}

TEST_F(Server, LetsOnlyItsAdministratorRemoveACatalog) {
  CRefPtr<CServerCatalogs> catalogs;
  CRefPtr<CServerCatalog> catalog;
  ASSERT_TRUE(connect() && server->getServerCatalogs(catalogs.out()));
  EXPECT_CALL(*network->connection, getDatabaseByID).Times(0);
  EXPECT_EQ(errorOfCall(catalogs->removeServerCatalogByID(1)), 45223);
  EXPECT_EQ(errorOfCall(catalogs->getServerCatalog("Missing", catalog.out())), 45246);
}

}  // namespace
