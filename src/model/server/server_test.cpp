#include "model/server/server.h"

#include <gmock/gmock.h>

#include "interfaces/database/server_databases.h"
#include "interfaces/network/user_info.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "tests/support/started_model.h"

namespace {

using namespace testing;

struct Connection : ComObject<IServerDatabases, IServerInfo> {
  MOCK_METHOD(HRESULT, countDatabases, (int32_t*), (override));
  MOCK_METHOD(HRESULT, getIndDatabaseInfo, (int32_t, int32_t*, bool*, CXString*, bool*, bool*), (override));
  MOCK_METHOD(HRESULT, addNew, (int32_t*), (override));
  MOCK_METHOD(HRESULT, addExisting, (int32_t*), (override));
  MOCK_METHOD(HRESULT, addFromBackup, (int32_t*), (override));
  MOCK_METHOD(HRESULT, addCopy, (int32_t, int32_t*), (override));
  MOCK_METHOD(HRESULT, copyDatabase, (int32_t, IProgress*), (override));
  MOCK_METHOD(HRESULT, addNew_silent, (const CXString&, const CXString&, const CXString&, int32_t*), (override));
  MOCK_METHOD(HRESULT, addExisting_silent, (const CXString&, const CXString&, int32_t*), (override));
  MOCK_METHOD(HRESULT, addFromBackup_silent, (const CXString&, const CXString&, const CXString&, int32_t*), (override));
  MOCK_METHOD(HRESULT, addCopy_silent, (int32_t, const CXString&, const CXString&, int32_t*), (override));
  MOCK_METHOD(HRESULT, copyDatabase_silent, (int32_t, const CXString&, const CXString&), (override));
  MOCK_METHOD(HRESULT, countEngines, (int32_t*), (override));
  MOCK_METHOD(HRESULT, getEngineAt, (int32_t, CXString*, CLSID*), (override));
  MOCK_METHOD(HRESULT, getDatabaseByID, (int32_t, IDatabase**), (override));
  MOCK_METHOD(HRESULT, closeServerDBs, (), (override));
  MOCK_METHOD(HRESULT, connectedAsAdmin, (bool*), (override));
  MOCK_METHOD(HRESULT, getSharing, (int32_t, bool*), (override));
  MOCK_METHOD(HRESULT, setSharing, (int32_t, bool), (override));
  MOCK_METHOD(HRESULT, getWebSharing, (int32_t, bool*), (override));
  MOCK_METHOD(HRESULT, setWebSharing, (int32_t, bool), (override));
  MOCK_METHOD(HRESULT, setUserInfo, (IUserInfo*), (override));
  MOCK_METHOD(HRESULT, connectAgain, (IServerDatabases**), (override));
  MOCK_METHOD(HRESULT, getServerVersion, (int32_t*, int32_t*), (override));
};

/// Leads every log-on to one connection, and to the local options.
struct Network : ComObject<IConnectionManager, IConnectionManager3> {
  MOCK_METHOD(HRESULT, start, (const CLSID&, bool, bool, bool), (override));
  MOCK_METHOD(HRESULT, shutdown, (uint32_t), (override));
  MOCK_METHOD(HRESULT, registerServerObject, (const CLSID&, IMessageSink*), (override));
  MOCK_METHOD(HRESULT, connect, (const CLSID&, const CLSID&, const CXString&, IUserInfo*, IUnknown**), (override));
  MOCK_METHOD(HRESULT, searchServers, (const CLSID&, int32_t*), (override));
  MOCK_METHOD(HRESULT, getServer, (int32_t, CXString*, int32_t*, CXString*), (override));
  MOCK_METHOD(HRESULT, service, (uint32_t), (override));
  MOCK_METHOD(HRESULT, showProtocolSetup, (), (override));

  HRESULT createRemoteObject(const CLSID& client, const CLSID&, const CXString&, IUserInfo* user,
                             IUnknown** object) override {
    if (client == CLSID_OptionsMgrClient) return CPictara::g_pIOptionsMgr.handOut(object);
    lastUser = user;
    return connection.as<IUnknown>().handOut(object);
  }

  const CInterfacePtr<Connection> connection = makeObject<NiceMock<Connection>>();
  CInterfacePtr<IUserInfo> lastUser;
};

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

  const CInterfacePtr<Network> network = makeObject<NiceMock<Network>>();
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

TEST_F(Server, KnowsTheUserByTheNewPasswordAfterAChange) {
  ASSERT_TRUE(CServer::changePassword("host", "ann", "old", "new"));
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
