// The owner of a socket, and the forms of an address.
#pragma once

#include <netinet/in.h>

#include <optional>
#include <utility>

#include "components/network/transport.h"

namespace network {

class Socket {
 public:
  explicit Socket(int descriptor = -1) : descriptor_(descriptor) {}
  Socket(Socket&& other) noexcept : descriptor_(other.detach()) {}
  Socket& operator=(Socket other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    return *this;
  }
  ~Socket();

  /// An IPv4 socket that child processes do not inherit.
  static Socket open(int type);

  explicit operator bool() const { return descriptor_ >= 0; }
  int get() const { return descriptor_; }
  int detach() { return std::exchange(descriptor_, -1); }

  bool set(int level, int option, int value) const;
  bool enable(int level, int option) const { return set(level, option, 1); }
  bool bindToPort(uint16_t port) const;

  /// False at the deadline. A socket that has failed or was shut down counts as ready.
  bool waitFor(short pollEvents, Deadline deadline) const;

  /// Wakes every thread that waits on it.
  void shutDown() const;

 private:
  int descriptor_;
};

sockaddr_in toSocketAddress(const Endpoint& endpoint);
Endpoint toEndpoint(const sockaddr_in& address);

bool isLoopback(HostAddress address);
CXString dottedText(HostAddress address);
CXString addressText(const CXString& host, uint16_t port);

/// "host" or "host:port" taken apart.
struct AddressParts {
  explicit AddressParts(const CXString& address);

  /// Nothing when the text after the colon is no port number.
  std::optional<uint16_t> portOr(uint16_t fallback) const;
  /// Another host with the same port, if there was one.
  CXString withHost(const CXString& other) const;

  CXString host;
  std::u16string suffix;  ///< From the last colon on.
};

}  // namespace network
