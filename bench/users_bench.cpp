// A server asks for permissions with every message, so that must not depend on the number of users. Each has one of the
// 200 roles, which cover 50 catalogs.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "access/users/remote/users_door.h"
#include "access/users/users_test_support.h"
#include "interfaces/users/permission_names.h"
#include "tests/support/loopback.h"
#include "tests/support/test_runtime.h"

namespace {

constexpr int32_t kRoles = 200;
constexpr int32_t kCatalogs = 50;

class Server : public UsersCatalog {
 public:
  explicit Server(int64_t userCount) {
    auto tree = RoleTree::load(users);
    const int32_t roles = tree->find(kTopLevelCategory, role_node::kRoles).value();
    std::vector<int32_t> ids;
    for (int32_t i = 0; i < kRoles; ++i) {
      ids.push_back(tree->ensure(roles, CXString(u"Role ") + CXString(i)).value());
      tree->ensure(tree->ensure(ids.back(), role_node::kPermissions).value(), permission::kOpenCatalog);
      const int32_t catalogs = tree->ensure(ids.back(), role_node::kCatalogs).value();
      for (int32_t catalog = 0; catalog < kCatalogs; ++catalog) {
        tree->ensure(catalogs, CXString(u"Catalog ") + CXString(catalog));
      }
    }
    for (int32_t i = 0; i < userCount; ++i) {
      addUser(nameOf(i), u"secret", {}, [&](IRecord* user) {
        CAuthenticator::writeRecordCategories(user, {ids[static_cast<size_t>(i) % ids.size()]});
        put(user, user_field_uid::kPasswordChanged, 1);
      });
    }
  }

  static CXString nameOf(int64_t index) { return CXString(u"user ") + CXString::fromNumber(index); }
};

void askForPermission(benchmark::State& state) {
  startTestRuntime();
  const Server server(state.range(0));
  const auto connection = server.connect(Server::nameOf(7));
  for (auto _ : state) benchmark::DoNotOptimize(may(connection, permission::kOpenCatalog, u"Catalog 7"));
}
BENCHMARK(askForPermission)->Arg(10)->Arg(10'000);

/// Each time as if it were the user's first: a server answers the next ones from memory.
void logOn(benchmark::State& state) {
  startTestRuntime();
  const Server server(state.range(0));
  int64_t next = 0;
  // After this the server knows every role.
  for (; next < std::min<int64_t>(kRoles, state.range(0)); ++next) server.logOn(Server::nameOf(next), u"secret");
  for (auto _ : state) {
    const CXString name = Server::nameOf(next++ % state.range(0));
    state.PauseTiming();
    server.authenticator->announceUserUpdated(name);
    state.ResumeTiming();
    server.logOn(name, u"secret");
  }
}
BENCHMARK(logOn)->Arg(kRoles)->Arg(10'000);

/// Compare it with a new TLS 1.3 connection, as `openssl s_time -new -tls1_3` makes them.
void connectAndLogOn(benchmark::State& state) {
  startTestRuntime();
  const Server server(state.range(0));
  const CXString address = configureFreePort();
  const auto network = startConnectionManager(true);
  network->registerServerObject(UsersDoor::kClass, makeObject<UsersDoor>(server.authenticator));
  int64_t next = 0;
  for (; next < kRoles; ++next) server.logOn(Server::nameOf(next), u"secret");
  for (auto _ : state) {
    CInterfacePtr<IUnknown> client;
    const auto user = newUser(Server::nameOf(next++ % state.range(0)), u"secret");
    if (FAILED(network->connect(CLSID_AuthenticationManagerClient, UsersDoor::kClass, address, user, client.out()))) {
      state.SkipWithError("refused");
      break;
    }
  }
  network->shutdown(0);
}
BENCHMARK(connectAndLogOn)->Arg(10'000)->UseRealTime();

}  // namespace
