// What stands in for a catalog server, in place of `CPictara::g_pIConnectionManager`.
#pragma once

#include <gmock/gmock.h>

#include "interfaces/database/server_databases.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/options_mgr.h"
#include "model/session/pictara.h"
#include "platform/com/com_object.h"

struct MockConnection : ComObject<IServerDatabases, IServerDatabases6, IServerInfo> {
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
  MOCK_METHOD(HRESULT, getIDofDatabaseLocation, (const CXString&, int32_t*), (override));
  MOCK_METHOD(HRESULT, isAlive, (), (override));
  MOCK_METHOD(HRESULT, getServerVersion, (int32_t*, int32_t*), (override));
};

/// Leads every log-on to one connection, and to the local options.
struct MockNetwork : ComObject<IConnectionManager, IConnectionManager3> {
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

  CInterfacePtr<MockConnection> connection = makeObject<testing::NiceMock<MockConnection>>();
  CInterfacePtr<IUserInfo> lastUser;
};
