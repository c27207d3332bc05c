#include "components/network/network.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <unistd.h>

#include <climits>

#include "base/time/time_value.h"
#include "components/network/socket.h"
#include "platform/system/accounts.h"

HRESULT CNetwork::findAddress(const CXString& host, HostAddress* address) {
  return hostCacheFindAddress(host, address, oiuCurrentTime()) ? S_OK : findPresentAddress(host, address);
}

HRESULT CNetwork::findPresentAddress(const CXString& host, HostAddress* address) {
  const std::string text = host.toUtf8();
  if (::inet_pton(AF_INET, text.c_str(), address) == 1) return S_OK;

  const addrinfo hints{.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
  addrinfo* answers = nullptr;
  if (::getaddrinfo(text.c_str(), nullptr, &hints, &answers) != 0) return E_FAIL;
  *address = reinterpret_cast<const sockaddr_in*>(answers->ai_addr)->sin_addr.s_addr;
  ::freeaddrinfo(answers);
  hostCacheStore(host, *address, HostOrigin::kForward, oiuCurrentTime());
  return S_OK;
}

HRESULT CNetwork::findOwnAddress(HostAddress* address) {
  // The host's name often leads to an address that only this machine understands.
  for (const std::string& text : platform::localAddresses()) {
    HostAddress candidate = 0;
    if (::inet_pton(AF_INET, text.c_str(), &candidate) != 1 || network::isLoopback(candidate)) continue;
    *address = candidate;
    return S_OK;
  }
  return E_FAIL;
}

HRESULT CNetwork::findName(HostAddress address, CXString* name) {
  if (hostCacheFindName(address, name, oiuCurrentTime())) return S_OK;

  const sockaddr_in asked = network::toSocketAddress({address, 0});
  char text[NI_MAXHOST];
  const bool found = ::getnameinfo(reinterpret_cast<const sockaddr*>(&asked), sizeof asked, text, sizeof text, nullptr,
                                   0, NI_NAMEREQD) == 0;
  *name = found ? CXString(text) : network::dottedText(address);
  hostCacheStore(*name, address, found ? HostOrigin::kReverse : HostOrigin::kFailedReverse, oiuCurrentTime());
  return S_OK;
}

CXString network::ownHostName() {
  char name[HOST_NAME_MAX + 1] = "";
  ::gethostname(name, HOST_NAME_MAX);
  return name;
}
