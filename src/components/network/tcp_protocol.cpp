#include "components/network/tcp_protocol.h"

#include <fcntl.h>
#include <poll.h>

#include <cerrno>

#include "base/error/error.h"
#include "components/network/channel.h"
#include "interfaces/network/target.h"

using namespace network;

namespace {

HRESULT newChannel(Socket socket, IChannel** result) {
  const auto channel = makeObject<CChannel>();
  return FAILED(channel->attach(socket.detach())) ? E_FAIL : channel.handOut(result);
}

/// 0, or the `errno` value that says why not.
int connectBefore(const Socket& socket, const Endpoint& server, Deadline deadline) {
  const sockaddr_in address = toSocketAddress(server);
  if (::connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return 0;
  if (errno != EINPROGRESS) return errno;
  if (!socket.waitFor(POLLOUT, deadline)) return ETIMEDOUT;
  int cause = 0;
  socklen_t size = sizeof cause;
  return ::getsockopt(socket.get(), SOL_SOCKET, SO_ERROR, &cause, &size) == 0 ? cause : errno;
}

}  // namespace

HRESULT CNetworkProtoTCP::connect(const Endpoint& server, Deadline deadline, IChannel** channel) {
  Socket socket = Socket::open(SOCK_STREAM | SOCK_NONBLOCK);
  if (const int cause = socket ? connectBefore(socket, server, deadline) : errno) {
    return fail(NetworkError::kCannotConnect, addressText(dottedText(server.address), server.port), SystemError{cause});
  }
  ::fcntl(socket.get(), F_SETFL, ::fcntl(socket.get(), F_GETFL) & ~O_NONBLOCK);
  return newChannel(std::move(socket), channel);
}

HRESULT CNetworkProtoTCP::listen(uint16_t port) {
  Socket socket = Socket::open(SOCK_STREAM);
  if (!socket || !socket.enable(SOL_SOCKET, SO_REUSEADDR) || !socket.bindToPort(port) ||
      ::listen(socket.get(), SOMAXCONN) != 0) {
    const SystemError cause{errno};
    return fail(NetworkError::kCannotListen, port, cause);
  }
  listener_ = std::move(socket);
  return S_OK;
}

HRESULT CNetworkProtoTCP::accept(IChannel** channel) {
  while (true) {
    Socket client(::accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC));
    if (client) return newChannel(std::move(client), channel);
    if (errno == EINVAL || errno == EBADF) return E_FAIL;
    // Out of descriptors or memory: the client stays in the backlog until some come free.
    if (errno != EINTR && errno != ECONNABORTED) listener_.waitFor(0, Clock::now() + std::chrono::milliseconds(100));
  }
}

HRESULT CNetworkProtoTCP::stopListening() {
  listener_.shutDown();
  return S_OK;
}
