#include "components/network/socket.h"

#include <arpa/inet.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>

#include "base/thread/thread.h"

namespace network {
namespace {

/// How long a thread that is asked to end may go on waiting for a peer.
constexpr int64_t kStopCheckMs = 100;

}  // namespace

Socket::~Socket() {
  if (*this) ::close(descriptor_);
}

Socket Socket::open(int type) { return Socket(::socket(AF_INET, type | SOCK_CLOEXEC, 0)); }

bool Socket::set(int level, int option, int value) const {
  return ::setsockopt(descriptor_, level, option, &value, sizeof value) == 0;
}

bool Socket::bindToPort(uint16_t port) const {
  const sockaddr_in address = toSocketAddress({htonl(INADDR_ANY), port});
  return ::bind(descriptor_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

bool Socket::waitFor(short pollEvents, Deadline deadline) const {
  const std::stop_token stop = CZthThread::currentStopToken();
  const int64_t longest = stop.stop_possible() ? kStopCheckMs : INT_MAX;
  while (true) {
    const int64_t left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
    if (left <= 0 || stop.stop_requested()) return false;
    pollfd watched{descriptor_, pollEvents, 0};
    const int ready = ::poll(&watched, 1, static_cast<int>(std::min(left, longest)));
    if (ready > 0 || (ready < 0 && errno != EINTR)) return true;
  }
}

void Socket::shutDown() const { ::shutdown(descriptor_, SHUT_RDWR); }

sockaddr_in toSocketAddress(const Endpoint& endpoint) {
  return {.sin_family = AF_INET, .sin_port = htons(endpoint.port), .sin_addr = {endpoint.address}};
}

Endpoint toEndpoint(const sockaddr_in& address) { return {address.sin_addr.s_addr, ntohs(address.sin_port)}; }

bool isLoopback(HostAddress address) { return ntohl(address) >> IN_CLASSA_NSHIFT == IN_LOOPBACKNET; }

CXString dottedText(HostAddress address) {
  char text[INET_ADDRSTRLEN] = "";
  ::inet_ntop(AF_INET, &address, text, sizeof text);
  return text;
}

CXString addressText(const CXString& host, uint16_t port) { return host + CXString(":" + std::to_string(port)); }

AddressParts::AddressParts(const CXString& address) {
  const std::u16string_view text = address.view();
  const size_t colon = std::min(text.rfind(u':'), text.size());
  host = text.substr(0, colon);
  suffix = text.substr(colon);
}

std::optional<uint16_t> AddressParts::portOr(uint16_t fallback) const {
  if (suffix.empty()) return fallback;
  uint32_t port = 0;
  for (const char16_t digit : std::u16string_view(suffix).substr(1)) {
    if (digit < u'0' || digit > u'9') return std::nullopt;
    port = port * 10 + (digit - u'0');
    if (port > UINT16_MAX) return std::nullopt;
  }
  if (port == 0) return std::nullopt;
  return port;
}

CXString AddressParts::withHost(const CXString& other) const { return other + CXString(suffix); }

}  // namespace network
