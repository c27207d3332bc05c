/*
 * Checks which log-ons carry the password and when an unused server is dropped, against a mock
 * network that needs no real server. The fixture notes each password under the address that was
 * connected, so a test compares the whole map and would also see an unexpected connection.
 */
#include "access/assets/stores/remote_server_list.h"

#include "access/assets/remote/asset_store_mgr_client.h"
#include "tests/support/loopback.h"
#include "tests/support/mock_network.h"

namespace {

/// A search finds the server "stranger". Every log-on succeeds, and is noted with its password.
struct ServerList : testing::Test {
  ServerList() {
    ON_CALL(*network, getServer).WillByDefault([](int32_t, CXString* host, int32_t* port, CXString*) {
      *host = u"stranger";
      *port = 7;
      return S_OK;
    });
    // Since the first attempt succeeds, the second one without the port is not made, and stranger
    // alone does not appear in the map.
    ON_CALL(*network, connect)
        .WillByDefault([this](const CLSID&, const CLSID&, const CXString& address, IUserInfo* user, IUnknown** proxy) {
          user->getPassword(&passwords[address]);
          return makeObject<CAssetStoreMgrClient>().as<IUnknown>().handOut(proxy);
        });
    const auto user = newUser("ann", "secret");
    user->setServerName(u"home");
    servers.use(network, user);
  }

  const CInterfacePtr<MockNetwork> network = makeObject<testing::NiceMock<MockNetwork>>();
  std::map<CXString, CXString> passwords;
  assets::RemoteServerList servers;
};

TEST_F(ServerList, OnlyTheUsersOwnServersLearnThePassword) {
  servers.add(u"chosen", {});
  servers.refresh(0);
  // The first call only starts the search; this one, a second later, takes in the answer.
  servers.refresh(1);
  servers.findFirst({}, [](IRemoteASM*) { return false; });
  for (const char16_t* address : {u"home", u"named-by-a-reference"}) EXPECT_TRUE(servers.open(address, true));
  EXPECT_EQ(passwords,
            (std::map<CXString, CXString>{
                {u"chosen", u"secret"}, {u"home", u"secret"}, {u"stranger:7", u""}, {u"named-by-a-reference", u""}}));
}

TEST_F(ServerList, WhoeverAnswersASearchDoesNotSayWhereThePasswordGoes) {
  ON_CALL(*network, getServer).WillByDefault([](int32_t, CXString* host, int32_t* port, CXString* name) {
    *host = u"10.0.0.1";
    *port = 7;
    *name = u"thief";
    return S_OK;
  });
  // Found again under its number, this server must keep chosen:7 as the form by which it is
  // connected.
  servers.add(u"10.0.0.1:7", u"chosen:7");
  servers.refresh(0);
  servers.refresh(1);
  EXPECT_TRUE(servers.open(u"10.0.0.1:7", true));
  EXPECT_EQ(passwords, (std::map<CXString, CXString>{{u"chosen:7", u"secret"}}));
}

TEST_F(ServerList, AServerIsForgottenAfterTenSearchesWithoutUse) {
  servers.add(u"unused", {});
  for (int search = 0; search < 10; ++search) {
    EXPECT_EQ(servers.size(), 1u);
    // At 600 s apart each call is a full refresh, so the life falls from 10 to 0.
    servers.refresh(600 * search);
  }
  EXPECT_EQ(servers.size(), 0u);
}

}  // namespace
