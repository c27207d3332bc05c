// Lets this process log on to a server whose address is the path of the one catalog that it serves.
#pragma once

#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/database/db_commands.h"
#include "tests/support/mock_network.h"

inline constexpr char16_t kSamplePassword[] = u"secret";
inline constexpr char16_t kSampleCatalogName[] = u"Photos";
inline constexpr int32_t kSampleCatalogID = 4;

/// After the application classes have been started.
inline void installSampleServer() {
  constexpr int32_t kVersion = 0x700;
  // It starts the local options, which stand in for the server's.
  CPictara::peekLocalPictaraSession();
  const auto network = makeObject<testing::NiceMock<MockNetwork>>();
  MockConnection& connection = *network->connection.get();
  ON_CALL(connection, getServerVersion).WillByDefault([](int32_t* version, int32_t*) {
    *version = kVersion;
    return S_OK;
  });
  ON_CALL(connection, setUserInfo).WillByDefault([](IUserInfo* user) -> HRESULT {
    CXString password;
    user->getPassword(&password);
    if (password != kSamplePassword) return fail(Error::kBadArgument);
    return S_OK;
  });
  ON_CALL(connection, countDatabases).WillByDefault([](int32_t* count) {
    *count = 1;
    return S_OK;
  });
  ON_CALL(connection, getIndDatabaseInfo).WillByDefault([](int32_t, int32_t* id, bool*, CXString* name, bool*, bool*) {
    *id = kSampleCatalogID;
    *name = kSampleCatalogName;
    return S_OK;
  });
  ON_CALL(connection, getDatabaseByID).WillByDefault([logOns = network.get()](int32_t, IDatabase** database) {
    CXString path;
    logOns->lastUser->getServerName(&path);
    return CPictara::g_pILocalDBMgrCommands->openCatalogFile(newFileRef(path), database);
  });
  CPictara::g_pIConnectionManager->shutdown(0);
  CPictara::g_pIConnectionManager = network;
}
