#include "tests/support/loopback.h"

#include <netinet/in.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>

#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/settings/prefs.h"

namespace {

/// For as long as this process lives. Its server may start late, or once more, while other tests look for a port too.
bool claim(int port) {
  sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
  // A name that begins with a null is none in the file system.
  std::ranges::copy("folionix-test-port-" + std::to_string(port), address.sun_path + 1);
  const int holder = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (::bind(holder, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return true;
  ::close(holder);
  return false;
}

/// Below those that outgoing connections get, as the server that is to have it may start much later.
int freePort() {
  constexpr int kFirst = 10'000, kCount = 22'000, kPortsOfAProcess = 8;
  static int next = ::getpid() * kPortsOfAProcess % kCount;
  for (int tries = 0; tries < kCount; ++tries) {
    const int port = kFirst + next++ % kCount;
    const sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<uint16_t>(port)), .sin_addr = {}};
    const int probe = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool isFree = ::bind(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    ::close(probe);
    if (isFree && claim(port)) return port;
  }
  return 0;
}

}  // namespace

CXString configureFreePort() {
  const std::string text = "127.0.0.1:" + std::to_string(freePort());
  configurePortOf(text);
  return text;
}

void configurePortOf(const std::string& address) {
  CPrefs().setPrefInteger(config::kPortNumber.preference, std::stoi(address.substr(address.find(':') + 1)));
}

CInterfacePtr<IConnectionManager> startConnectionManager(bool serve) {
  const auto manager = createInstance<IConnectionManager2>(CLSID_ConnectionManager);
  if (!manager || FAILED(manager->start(CLSID_NetworkProtoTCP, serve, true, true, kCurrentProtocolVersion)))
    return nullptr;
  return manager.as<IConnectionManager>();
}

CInterfacePtr<IUserInfo> newUser(const CXString& name, const CXString& password) {
  auto user = createInstance<IUserInfo>(CLSID_UserInfo);
  user->setName(name);
  user->setUserName(name);
  user->setPassword(password);
  return user;
}
