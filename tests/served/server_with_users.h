// A server whose users are logged on in the test itself.
#pragma once

#include "model/server/server.h"
#include "tests/served/server_fixture.h"

class ServerWithUsers : public ServerFixture {
 protected:
  /// With the password "pw".
  void createUser(const std::string& name, const std::string& role) const {
    Program adding({CATALOG_SERVER, "--folder", serverFolder_, "--port", port(), "--user", name, role},
                   std::string(kPassword) + "\npw\n");
    EXPECT_EQ(adding.waitForEnd(), 0) << testing::PrintToString(adding.lines());
  }

  CRefPtr<CServer> logOn(const std::string& name = kAdministrator, const std::string& password = kPassword) const {
    CRefPtr<CServer> server;
    EXPECT_TRUE(CServer::connectToServer(address_, name, password, nullptr, server.out())) << pendingErrorCode();
    return server;
  }

  /// The same, logged on.
  CRefPtr<CServer> addUser(const std::string& name, const std::string& role = "Editors") const {
    createUser(name, role);
    return logOn(name, "pw");
  }
};
