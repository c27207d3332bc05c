#include "tests/support/loopback.h"

#include <netinet/in.h>
#include <unistd.h>

#include "base/com/registry.h"
#include "base/config/config_keys.h"
#include "base/settings/prefs.h"

CXString configureFreePort() {
  const int probe = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{.sin_family = AF_INET};
  socklen_t size = sizeof address;
  if (::bind(probe, reinterpret_cast<sockaddr*>(&address), size) == 0) {
    ::getsockname(probe, reinterpret_cast<sockaddr*>(&address), &size);
  }
  ::close(probe);

  const std::string text = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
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
